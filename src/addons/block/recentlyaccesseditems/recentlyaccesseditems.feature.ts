import { provideBlockType } from '@core/features/block/block-type';

export const AddonBlockRecentlyAccessedItemsModule = provideBlockType({
    name: 'AddonBlockRecentlyAccessedItems',
    blockName: 'recentlyaccesseditems',
    title: 'addon.block_recentlyaccesseditems.pluginname',
    class: 'addon-block-recentlyaccesseditems',
    loadComponent: async () =>
        (await import('./components/recentlyaccesseditems/recentlyaccesseditems'))
            .AddonBlockRecentlyAccessedItemsComponent,
});
