/*
 * Compares showing a list of database entries with showing a text page made of the very same HTML,
 * so that the ratio tells what the list costs beyond its markup. Both screens are mounted by one
 * host component and count as open when a certain title appears in their text. The list is opened
 * once beforehand to obtain its HTML, which is then put in place of the text page's own content.
 * Only after that can the two be timed against each other.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, Input, type Type } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourses } from '@core/features/courses/services/courses';
import { signIn } from './kit/account';
import { type Benchmark, compare } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** The demo site's collection of 2,000 books, of which a page has 25. */
const BOOKS = { courseId: 10, cmId: 6002 };
/**
 * Both screens are awaited by this text, so it has to occur in the list's HTML.
 */
const LAST = 'Volume 1976';

/** Any page of text. */
const PAGE = { courseId: 3, cmId: 16011 };

/**
 * Hosts whichever screen it is given and hands the inputs on. The fixed height gives the content
 * an area to fill.
 */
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

/** Resolves with the HTML of the list, once its last entry is on the screen. */
async function open(screen: Type<unknown>, inputs: Record<string, unknown>): Promise<string> {
    const { element, remove } = show(PageComponent, { screen, inputs });
    while (!element.textContent?.includes(LAST)) {
        await nextFrame();
    }

    // Read before the removal, while the element is still mounted. The text page has no such
    // template and yields an empty string, which nobody uses.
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
            // The enrolment comes before the course's module is asked for.
            await CoreCourses.selfEnrol(BOOKS.courseId);
            const { AddonModDataIndexComponent } = await import('@addons/mod/data/components/index/index');
            const { AddonModPageIndexComponent } = await import('@addons/mod/page/components/index/index');
            const { AddonModPageHelper } = await import('@addons/mod/page/services/page-helper');
            // Promise.all keeps the order of its input, so the first result belongs to the books
            // and the second to the text page.
            const [list, page] = await Promise.all(
                [BOOKS, PAGE].map(async ({ courseId, cmId }) => ({
                    courseId,
                    module: await CoreCourse.getModule(cmId, courseId),
                })),
            );
            const html = await open(AddonModDataIndexComponent, list);

            // From here on the text page gets the list's HTML whatever page is asked for. Without
            // this its text would have to contain the awaited title by itself, or opening it would
            // never end. The replacement is not undone afterwards.
            AddonModPageHelper.instance.getPageHtml = () => Promise.resolve(html);

            return compare(
                () => open(AddonModDataIndexComponent, list),
                () => open(AddonModPageIndexComponent, page),
            );
        },
    },
];

export default benchmarks;
