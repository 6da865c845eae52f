/*
 * Registers the random glossary entry block as pre-rendered content under its own title.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockGlossaryRandomModule = providePreRenderedBlock({
    name: 'AddonBlockGlossaryRandom',
    blockName: 'glossary_random',
    // An empty title falls back to the language key too, not just a missing one.
    title: block => block.contents?.title || 'addon.block_glossaryrandom.pluginname',
    class: 'addon-block-glossary-random',
});
