/*
 * Registers the completion status block as a title that leads to course completion, with the
 * instance id of the block's context handed on as the course id.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { isCourseCompletionEnabled } from '@addons/coursecompletion/enabled';

export const AddonBlockCompletionStatusModule = provideTitleBlock({
    name: 'AddonBlockCompletionStatus',
    blockName: 'completionstatus',
    title: 'addon.block_completionstatus.pluginname',
    class: 'addon-block-completion-status',
    isEnabled: () => isCourseCompletionEnabled(),
    getLink: (_contextLevel, courseId) => ({ link: 'coursecompletion', linkParams: { courseId } }),
});
