/*
 * Describes the timeline block for the app's block types; a dynamic import fetches its component
 * only when `loadComponent` runs.
 */
import { provideBlockType } from '@core/features/block/block-type';

export const AddonBlockTimelineModule = provideBlockType({
    name: 'AddonBlockTimeline',
    blockName: 'timeline',
    title: 'addon.block_timeline.pluginname',
    class: 'addon-block-timeline',
    loadComponent: async () => (await import('./components/timeline/timeline')).AddonBlockTimelineComponent,
});
