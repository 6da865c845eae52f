/*
 * Registers the learning plans block, which goes by lp, as a title that leads to the competency
 * pages while competencies are enabled.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { areCompetenciesEnabled } from '@addons/competency/enabled';

export const AddonBlockLearningPlansModule = provideTitleBlock({
    name: 'AddonBlockLearningPlans',
    blockName: 'lp',
    title: 'addon.block_learningplans.pluginname',
    class: 'addon-block-learning-plans',
    isEnabled: () => areCompetenciesEnabled(),
    getLink: () => ({ link: 'competency' }),
});
