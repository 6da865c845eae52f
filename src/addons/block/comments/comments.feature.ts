import { provideTitleBlock } from '@core/features/block/block-type';

export const AddonBlockCommentsModule = provideTitleBlock({
    name: 'AddonBlockComments',
    blockName: 'comments',
    title: 'addon.block_comments.pluginname',
    class: 'addon-block-comments',
    getLink: (contextLevel, instanceId) => ({
        link: `comments/${contextLevel}/${instanceId}/block_comments/0`,
        linkParams: { area: 'page_comments' },
    }),
});
