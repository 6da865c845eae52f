/*
 * Provides the block of recently opened courses under the block name that the site uses.
 */
import { provideBlockType } from '@core/features/block/block-type';

export const AddonBlockRecentlyAccessedCoursesModule = provideBlockType({
    name: 'AddonBlockRecentlyAccessedCourses',
    blockName: 'recentlyaccessedcourses',
    title: 'addon.block_recentlyaccessedcourses.pluginname',
    class: 'addon-block-recentlyaccessedcourses',
    // The import waits until the component is asked for, which keeps it out of the code loaded at
    // start.
    loadComponent: async () =>
        (await import('./components/recentlyaccessedcourses/recentlyaccessedcourses'))
            .AddonBlockRecentlyAccessedCoursesComponent,
});
