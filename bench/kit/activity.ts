import { NgComponentOutlet } from '@angular/common';
import { Component, Input, type Type } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { findMedian } from './benchmark';
import { nextFrame, show } from './screen';

const FRAME = 50;

/** The page around the screen of an activity. */
@Component({
    selector: 'bench-activity',
    imports: [IonContent, NgComponentOutlet],
    template: '<ion-content><ng-container *ngComponentOutlet="screen; inputs: { courseId, module }" /></ion-content>',
    styles: ':host { position: relative; display: block; height: 800px; }',
})
export class ActivityComponent {
    @Input({ required: true }) screen!: Type<unknown>;
    @Input({ required: true }) courseId!: number;
    @Input({ required: true }) module!: CourseModuleRecord;
}

/**
 * Loads all of an activity's list, which has a frame of its own, and scrolls through it.
 *
 * @param item Selector of the items.
 * @returns The longest frame on the way / 50 ms.
 */
export async function scrollThroughList(activity: ActivityComponent, item: string, count: number): Promise<number> {
    const { element, remove } = show(ActivityComponent, activity);
    while (!element.querySelector('ion-content.menu')) {
        await nextFrame();
    }
    const view = await element.querySelector<HTMLIonContentElement>('ion-content.menu')!.getScrollElement();
    // Each time that somebody comes to the end, the next ones are loaded.
    while (element.querySelectorAll(item).length < count) {
        view.scrollTop = view.scrollHeight;
        await nextFrame();
    }
    const longest = await findMedian(() => scroll(view));
    remove();

    return longest / FRAME;
}

/** Resolves with the longest frame on the way from one end to the other, in milliseconds. */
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
