/*
 * Registers the activity results block as one whose content comes already rendered, so it needs no
 * component here.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockActivityResultsModule = providePreRenderedBlock({
    name: 'AddonBlockActivityResults',
    blockName: 'activity_results',
    title: 'addon.block_activityresults.pluginname',
    class: 'addon-block-activity-results',
});
