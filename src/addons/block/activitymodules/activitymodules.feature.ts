/*
 * Registers the block of activity types under the name activity_modules, and imports its component
 * when loadComponent is called, not at startup.
 */
import { provideBlockType } from '@core/features/block/block-type';

export const AddonBlockActivityModulesModule = provideBlockType({
    name: 'AddonBlockActivityModules',
    blockName: 'activity_modules',
    title: 'addon.block_activitymodules.pluginname',
    class: 'addon-block-activitymodules',
    loadComponent: async () =>
        (await import('./components/activitymodules/activitymodules')).AddonBlockActivityModulesComponent,
});
