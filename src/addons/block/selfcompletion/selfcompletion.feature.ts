import { provideTitleBlock } from '@core/features/block/block-type';

export const AddonBlockSelfCompletionModule = provideTitleBlock({
    name: 'AddonBlockSelfCompletion',
    blockName: 'selfcompletion',
    title: 'addon.block_selfcompletion.pluginname',
    class: 'addon-block-self-completion',
    getLink: (_contextLevel, courseId) => ({ link: 'coursecompletion', linkParams: { courseId } }),
});
