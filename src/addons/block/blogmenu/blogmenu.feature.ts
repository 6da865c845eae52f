/*
 * Registers the blog menu block, found by blog_menu, as one with pre-rendered content.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockBlogMenuModule = providePreRenderedBlock({
    name: 'AddonBlockBlogMenu',
    blockName: 'blog_menu',
    title: 'addon.block_blogmenu.pluginname',
    class: 'addon-block-blog-menu',
});
