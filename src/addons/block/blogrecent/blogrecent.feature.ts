/*
 * Registers the block of recent blog entries, found by blog_recent, as pre-rendered content.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockBlogRecentModule = providePreRenderedBlock({
    name: 'AddonBlockBlogRecent',
    blockName: 'blog_recent',
    title: 'addon.block_blogrecent.pluginname',
    class: 'addon-block-blog-recent',
});
