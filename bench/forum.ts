import { NgComponentOutlet } from '@angular/common';
import { Component, Input, type Type } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** The cloud diary of the demo site, and two of its two thousand discussions: with 500 posts, and with 20. */
const FORUM = { courseId: 3, cmId: 9012 };
const [LONG, SHORT] = ['The longest cloud', 'The second longest'];
const DISCUSSIONS = 2_000;
const FRAME = 50;

@Component({
    selector: 'bench-forum',
    imports: [IonContent, NgComponentOutlet],
    template: '<ion-content><ng-container *ngComponentOutlet="screen; inputs: inputs" /></ion-content>',
    styles: ':host { position: relative; display: block; height: 800px; }',
})
class ForumComponent {
    @Input({ required: true }) screen!: Type<unknown>;

    readonly inputs = {
        courseId: FORUM.courseId,
        module: { id: FORUM.cmId, instance: 12, modname: 'forum', name: 'Cloud diary' } as CourseModuleRecord,
    };
}

/** Puts both discussions on the device. Resolves with their ids. */
async function store(): Promise<number[]> {
    await signIn();
    const { AddonModForum } = await import('@addons/mod/forum/services/forum');
    const { id } = await AddonModForum.getForum(FORUM.courseId, FORUM.cmId);
    const { discussions } = await AddonModForum.getDiscussionsInPages(id, { numPages: 2 });

    return Promise.all(
        [LONG, SHORT].map(async subject => {
            const { discussion } = discussions.find(candidate => candidate.subject === subject)!;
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

    const start = performance.now();
    const { element, remove } = show(AddonModForumDiscussionPage);
    while (element.querySelectorAll('addon-mod-forum-post').length < 2) {
        await nextFrame();
    }
    const time = performance.now() - start;
    remove();

    return time;
}

/** Resolves with the longest frame on the way through all discussions, in milliseconds. */
async function scroll(view: HTMLElement): Promise<number> {
    let longest = 0;

    view.scrollTop = 0;
    await nextFrame();
    for (let last = await nextFrame(); view.scrollTop < view.scrollHeight - view.clientHeight - 1;) {
        view.scrollTop += 1_000;
        const now = await nextFrame();
        longest = Math.max(longest, now - last);
        last = now;
    }

    return longest;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored discussion until its first posts show: 500 posts / 20',
        limit: 1.5,
        async measure() {
            const [long, short] = await store();

            return findMedian(async () => (await open(long)) / (await open(short)));
        },
    },
    {
        name: 'A forum of 2,000 discussions is scrolled from end to end: longest frame / 50 ms',
        limit: 1,
        async measure() {
            await signIn();
            const { AddonModForumIndexComponent } = await import('@addons/mod/forum/components/index/index');
            const { element, remove } = show(ForumComponent, { screen: AddonModForumIndexComponent });
            while (!element.querySelector('ion-content.menu')) {
                await nextFrame();
            }
            // The list has a frame of its own.
            const view = await element.querySelector<HTMLIonContentElement>('ion-content.menu')!.getScrollElement();
            // Each time that somebody comes to the end, the next ones are loaded.
            while (element.querySelectorAll('li').length < DISCUSSIONS) {
                view.scrollTop = view.scrollHeight;
                await nextFrame();
            }
            const longest = await findMedian(() => scroll(view));
            remove();

            return longest / FRAME;
        },
    },
];

export default benchmarks;
