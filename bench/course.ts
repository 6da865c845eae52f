import { ApplicationRef, createComponent, EnvironmentInjector } from '@angular/core';
import { CoreCourseContentsPage } from '@core/features/course/pages/contents/contents';
import { CoreCourseProvider } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { makeSingleton } from '@core/singletons/singletons';
import { signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';

/** Courses of the demo site with 16 and with 500 activities. */
const SMALL_COURSE = 2;
const LARGE_COURSE = 6;

const app = makeSingleton(ApplicationRef);
const injector = makeSingleton(EnvironmentInjector);

/** Shows a course with all its sections, until the name of its first activity can be read. */
async function open(id: number): Promise<void> {
    const hostElement = document.body.appendChild(document.createElement('div'));
    // Any path will do: only what the page is opened with counts.
    await CoreNavigator.navigate('/reload', {
        params: { course: { id }, sectionId: CoreCourseProvider.ALL_SECTIONS_ID, isGuest: false },
    });

    const page = NgZone.run(() => {
        const page = createComponent(CoreCourseContentsPage, { hostElement, environmentInjector: injector.instance });
        app.attachView(page.hostView);

        return page;
    });
    while (!hostElement.querySelector('core-course-module core-format-text:not(.core-loading)')) {
        await new Promise(requestAnimationFrame);
    }

    page.destroy();
    hostElement.remove();
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored course until its first activities show: 500 activities / 16',
        limit: 1.5,
        async measure() {
            await signIn();

            return compare(
                () => open(LARGE_COURSE),
                () => open(SMALL_COURSE),
            );
        },
    },
];

export default benchmarks;
