/*
 * Registers the tags block as a pre-rendered one, titled by the plugin's name.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockTagsModule = providePreRenderedBlock({
    name: 'AddonBlockTags',
    blockName: 'tags',
    title: 'addon.block_tags.pluginname',
    class: 'addon-block-tags',
});
