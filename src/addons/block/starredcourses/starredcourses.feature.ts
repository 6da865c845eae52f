/*
 * Registers the starred courses block and, from the start of the app, keeps its cached list up to
 * date. The listener works while no block is on the screen too, since it goes to the service and
 * not to a component. Both the component and the service are imported only when they are needed.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideBlockType } from '@core/features/block/block-type';
import type { ListedCourseRecord } from '@core/features/courses/services/types';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';

export const AddonBlockStarredCoursesModule = makeEnvironmentProviders([
    provideBlockType({
        name: 'AddonBlockStarredCourses',
        blockName: 'starredcourses',
        title: 'addon.starredcourses.pluginname',
        class: 'addon-block-starredcourses',
        loadComponent: async () =>
            (await import('./components/starredcourses/starredcourses')).AddonBlockStarredCoursesComponent,
    }),
    onAppStart(() => {
        CoreEvents.on('courses_my_courses_updated', async ({ course, state, value, siteId }) => {
            // Events without the course itself are skipped, since its whole record goes into the
            // cached list.
            if (course && state === 'favourite') {
                const { AddonBlockStarredCourses } = await import('./services/starredcourses');
                // A missing value counts as a removed star. Errors are dropped here.
                await ignoreErrors(AddonBlockStarredCourses.storeStar(course as ListedCourseRecord, !!value, siteId));
            }
        });
    }),
]);
