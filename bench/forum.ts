/*
 * Holds two measurements of the forum: how opening a long discussion compares with opening a short
 * one, and how smoothly the complete list of discussions scrolls. For the first, the posts of both
 * discussions are requested beforehand, then the discussion page is mounted repeatedly and timed
 * until two posts are in it. The second hands the forum's screen to the shared scrolling helper,
 * which loads the list to its end before it measures.
 */
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { scrollThroughList } from './kit/activity';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** The cloud diary of the demo site, and two of its two thousand discussions: with 500 posts, and with 20. */
const FORUM = { courseId: 3, cmId: 9012 };
/**
 * The discussions are found by these exact subjects.
 */
const [LONG, SHORT] = ['The longest cloud', 'The second longest'];
/**
 * The scrolling helper waits until this many items exist, so the forum must not have fewer.
 */
const DISCUSSIONS = 2_000;

/** Puts both discussions on the device. Resolves with their ids. */
async function store(): Promise<number[]> {
    await signIn();
    const { AddonModForum } = await import('@addons/mod/forum/services/forum');
    const { id } = await AddonModForum.getForum(FORUM.courseId, FORUM.cmId);
    // Both subjects have to be on the first two pages. Otherwise the search below finds nothing
    // and taking the discussion from it throws.
    const { discussions } = await AddonModForum.getDiscussionsInPages(id, { numPages: 2 });

    // The ids come back in the order of the subjects, whichever request ends first; the caller
    // relies on the long one being first.
    return Promise.all(
        [LONG, SHORT].map(async subject => {
            const { discussion } = discussions.find(candidate => candidate.subject === subject)!;
            // The result is dropped: the call is made for what it leaves on the device.
            await AddonModForum.getDiscussionPosts(discussion);

            return discussion;
        }),
    );
}

/** Resolves with the time until the first posts show, in milliseconds. */
async function open(discussionId: number): Promise<number> {
    // The page reads it from its address.
    await CoreNavigator.navigate('/reload', { params: { ...FORUM, discussionId } });

    const { AddonModForumDiscussionPage } = await import('@addons/mod/forum/pages/discussion/discussion');

    // Navigation and the import of the page are over by now, so only mounting and rendering count.
    const start = performance.now();
    const { element, remove } = show(AddonModForumDiscussionPage);
    while (element.querySelectorAll('addon-mod-forum-post').length < 2) {
        await nextFrame();
    }
    const time = performance.now() - start;
    remove();

    return time;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored discussion until its first posts show: 500 posts / 20',
        limit: 1.5,
        async measure() {
            const [long, short] = await store();

            // Each round opens both, the long one first. 90 ms against 60 ms gives 1.5, just the
            // limit.
            return findMedian(async () => (await open(long)) / (await open(short)));
        },
    },
    {
        name: 'A forum of 2,000 discussions is scrolled from end to end: longest frame / 50 ms',
        limit: 1,
        async measure() {
            await signIn();
            const { AddonModForumIndexComponent } = await import('@addons/mod/forum/components/index/index');

            // The screen gets a module record built by hand with the few fields given here, hence
            // the cast.
            return scrollThroughList(
                {
                    screen: AddonModForumIndexComponent,
                    courseId: FORUM.courseId,
                    module: {
                        id: FORUM.cmId,
                        instance: 12,
                        modname: 'forum',
                        name: 'Cloud diary',
                    } as CourseModuleRecord,
                },
                'li',
                DISCUSSIONS,
            );
        },
    },
];

export default benchmarks;
