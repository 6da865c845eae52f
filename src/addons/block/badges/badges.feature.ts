/*
 * Registers the badges block as pre-rendered, with its title taken from a language key.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockBadgesModule = providePreRenderedBlock({
    name: 'AddonBlockBadges',
    blockName: 'badges',
    title: 'addon.block_badges.pluginname',
    class: 'addon-block-badges',
});
