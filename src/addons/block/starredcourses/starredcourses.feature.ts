import { provideBlockType } from '@core/features/block/block-type';

export const AddonBlockStarredCoursesModule = provideBlockType({
    name: 'AddonBlockStarredCourses',
    blockName: 'starredcourses',
    title: 'addon.starredcourses.pluginname',
    class: 'addon-block-starredcourses',
    loadComponent: async () =>
        (await import('./components/starredcourses/starredcourses')).AddonBlockStarredCoursesComponent,
});
