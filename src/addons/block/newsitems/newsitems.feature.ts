/*
 * Declares the news block as pre-rendered, so names and a title key suffice.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockNewsItemsModule = providePreRenderedBlock({
    name: 'AddonBlockNewsItems',
    blockName: 'news_items',
    title: 'addon.block_newsitems.pluginname',
    class: 'addon-block-news-items',
});
