/*
 * Registers the site_main_menu block. Its component is imported only when the block asks for it,
 * not along with this registration.
 */
import { provideBlockType } from '@core/features/block/block-type';

export const AddonBlockSiteMainMenuModule = provideBlockType({
    name: 'AddonBlockSiteMainMenu',
    blockName: 'site_main_menu',
    title: 'addon.block_sitemainmenu.pluginname',
    class: 'addon-block-sitemainmenu',
    loadComponent: async () => (await import('./components/sitemainmenu/sitemainmenu')).AddonBlockSiteMainMenuComponent,
});
