/*
 * Registers the comments block as a title that leads to the comments of the place it is in, unless
 * the site disables comments. In course 5 the link is comments/course/5/block_comments/0.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { CoreSites } from '@core/services/sites';
import { COMMENTS_FEATURE } from '@core/site-protocol/comments';

export const AddonBlockCommentsModule = provideTitleBlock({
    name: 'AddonBlockComments',
    blockName: 'comments',
    title: 'addon.block_comments.pluginname',
    class: 'addon-block-comments',
    isEnabled: () => !CoreSites.getCurrentSite()?.isFeatureDisabled(COMMENTS_FEATURE),
    getLink: (contextLevel, instanceId) => ({
        link: `comments/${contextLevel}/${instanceId}/block_comments/0`,
        linkParams: { area: 'page_comments' },
    }),
});
