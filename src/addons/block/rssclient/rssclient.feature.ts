/*
 * Registers the rss_client block as a pre-rendered one, titled from its contents or else by the
 * plugin's name.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockRssClientModule = providePreRenderedBlock({
    name: 'AddonBlockRssClient',
    blockName: 'rss_client',
    // An empty title counts as none.
    title: block => block.contents?.title || 'addon.block_rssclient.pluginname',
    class: 'addon-block-rss-client',
});
