import { NgComponentOutlet } from '@angular/common';
import { Component, Input, type Type } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { signIn } from './kit/account';
import { type Benchmark, compare } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** The demo site's collection of 2,000 books, of which a page has 25. */
const BOOKS = { courseId: 10, cmId: 6002 };
const LAST = 'Volume 1976';

const INPUTS = {
    courseId: BOOKS.courseId,
    module: { id: BOOKS.cmId, instance: 2, modname: 'data', name: 'Books' } as CourseModuleRecord,
};

@Component({
    selector: 'bench-page',
    imports: [IonContent, NgComponentOutlet],
    template: '<ion-content><ng-container *ngComponentOutlet="screen; inputs: inputs" /></ion-content>',
    styles: ':host { position: relative; display: block; height: 800px; }',
})
class PageComponent {
    @Input({ required: true }) screen!: Type<unknown>;
    @Input({ required: true }) inputs!: Record<string, unknown>;
}

/** What the list has become, as an activity that only shows a text. */
@Component({
    selector: 'bench-text',
    imports: [CoreCourseModuleInfoComponent, CoreFormatTextDirective],
    template: `
        <core-course-module-info [module]="module" [courseId]="courseId" />
        <core-format-text contextLevel="module" [contextInstanceId]="module.id" [courseId]="courseId" [text]="text" />
    `,
})
class TextComponent {
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input({ required: true }) courseId!: number;
    @Input({ required: true }) text!: string;
}

/** Resolves with the HTML of the list, once its last entry is on the screen. */
async function open(screen: Type<unknown>, inputs: Record<string, unknown> = {}): Promise<string> {
    const { element, remove } = show(PageComponent, { screen, inputs: { ...INPUTS, ...inputs } });
    while (!element.textContent?.includes(LAST)) {
        await nextFrame();
    }

    const html = element.querySelector('addon-mod-data-template core-format-text')?.innerHTML ?? '';
    remove();

    return html;
}

const benchmarks: Benchmark[] = [
    {
        name: 'A stored list of 25 database entries is shown / the same HTML as a page of text',
        limit: 3,
        async measure() {
            await signIn();
            await CoreCourses.selfEnrol(BOOKS.courseId);
            const { AddonModDataIndexComponent } = await import('@addons/mod/data/components/index/index');
            const text = await open(AddonModDataIndexComponent);

            return compare(
                () => open(AddonModDataIndexComponent),
                () => open(TextComponent, { text }),
            );
        },
    },
];

export default benchmarks;
