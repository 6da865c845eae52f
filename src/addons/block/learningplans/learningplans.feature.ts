import { provideTitleBlock } from '@core/features/block/block-type';

export const AddonBlockLearningPlansModule = provideTitleBlock({
    name: 'AddonBlockLearningPlans',
    blockName: 'lp',
    title: 'addon.block_learningplans.pluginname',
    class: 'addon-block-learning-plans',
    getLink: () => ({ link: 'competency' }),
});
