import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModForumModuleHandlerService } from './module';

/** Opens links to discussions, and to single posts in them. */
@Injectable({ providedIn: 'root' })
export class AddonModForumDiscussionLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonModForumDiscussionLinkHandler';
    override featureName = 'CoreCourseModuleDelegate_AddonModForum';
    override pattern = /\/mod\/forum\/discuss\.php.*([&?]d=\d+)/;

    override getActions(_siteIds: string[], url: string, params: Record<string, string>): ContentLinkAction[] {
        const postId = /#p(\d+)/.exec(url)?.[1];

        return [
            {
                action: siteId => openDiscussion(Number(params.d), { postId, parent: params.parent }, siteId),
            },
        ];
    }
}

export const AddonModForumDiscussionLinkHandler = makeSingleton(AddonModForumDiscussionLinkHandlerService);

async function openDiscussion(discussionId: number, params: object, siteId?: string): Promise<void> {
    const modal = await CoreDomUtils.showModalLoading();

    try {
        const { AddonModForum } = await import('../forum');
        const { forumid, courseid } = await AddonModForum.getDiscussionPosts(discussionId, { siteId });
        const module = await CoreCourse.getModuleBasicInfoByInstance(forumid ?? 0, 'forum', { siteId });
        const path = [AddonModForumModuleHandlerService.PAGE_NAME, courseid ?? module.course, module.id, discussionId];

        await CoreNavigator.navigateToSitePath(path.join('/'), { siteId, params });
    } catch (error) {
        await CoreDomUtils.showErrorModalDefault(error, 'addon.mod_forum.errorgetforum', true);
    } finally {
        await modal.dismiss();
    }
}
