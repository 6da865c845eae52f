import { AddonModForumDiscussionPage } from '@addons/mod/forum/pages/discussion/discussion';
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** In the cloud diary of the demo site: discussions with 20 and with 500 posts. */
const SHORT_DISCUSSION = 2007;
const LONG_DISCUSSION = 8;

/** Shows a discussion until its first posts can be read. */
async function open(discussionId: number): Promise<void> {
    // Any path will do: only what the page is opened with counts.
    await CoreNavigator.navigate('/reload', { params: { courseId: 3, cmId: 9012, discussionId } });

    const page = show(AddonModForumDiscussionPage);
    while (page.element.querySelectorAll('addon-mod-forum-post').length < 10) {
        await nextFrame();
    }
    page.remove();
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored discussion until its first posts show: 500 posts / 20',
        limit: 1.5,
        async measure() {
            await signIn();

            return compare(
                () => open(LONG_DISCUSSION),
                () => open(SHORT_DISCUSSION),
            );
        },
    },
];

export default benchmarks;
