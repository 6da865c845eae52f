/*
 * Registers the block of blog tags, found by blog_tags, as pre-rendered content.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockBlogTagsModule = providePreRenderedBlock({
    name: 'AddonBlockBlogTags',
    blockName: 'blog_tags',
    title: 'addon.block_blogtags.pluginname',
    class: 'addon-block-blog-tags',
});
