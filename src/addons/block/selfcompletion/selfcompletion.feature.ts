/*
 * Registers the selfcompletion block, whose title links to the completion page of the course,
 * where course completion is enabled.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { isCourseCompletionEnabled } from '@addons/coursecompletion/enabled';

export const AddonBlockSelfCompletionModule = provideTitleBlock({
    name: 'AddonBlockSelfCompletion',
    blockName: 'selfcompletion',
    title: 'addon.block_selfcompletion.pluginname',
    class: 'addon-block-self-completion',
    isEnabled: () => isCourseCompletionEnabled(),
    // The link depends on the course alone, so the context level goes unused.
    getLink: (_contextLevel, courseId) => ({ link: 'coursecompletion', linkParams: { courseId } }),
});
