import { provideTitleBlock } from '@core/features/block/block-type';

export const AddonBlockCompletionStatusModule = provideTitleBlock({
    name: 'AddonBlockCompletionStatus',
    blockName: 'completionstatus',
    title: 'addon.block_completionstatus.pluginname',
    class: 'addon-block-completion-status',
    getLink: (_contextLevel, courseId) => ({ link: 'coursecompletion', linkParams: { courseId } }),
});
