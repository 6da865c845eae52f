/*
 * Declares the recent activity block as pre-rendered, giving only its names, title key and class.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockRecentActivityModule = providePreRenderedBlock({
    name: 'AddonBlockRecentActivity',
    blockName: 'recent_activity',
    title: 'addon.block_recentactivity.pluginname',
    class: 'addon-block-recent-activity',
});
