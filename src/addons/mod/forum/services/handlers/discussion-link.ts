/*
 * Turns links to the forum's web pages into navigation inside the app. Two handlers match the URLs
 * and return one action each; the work starts when that action runs, with the site id it receives.
 * A link to a post is first resolved to its discussion and then follows the same path as a
 * discussion link, while a link for a new discussion goes straight to the last step. That step
 * looks up the course module of the forum and builds the path of the page from it.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModForumModuleHandlerService } from './module';

export const FEATURE_NAME = 'CoreCourseModuleDelegate_AddonModForum';

/** Opens links to discussions, and to single posts in them. */
@Injectable({ providedIn: 'root' })
export class AddonModForumDiscussionLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonModForumDiscussionLinkHandler';
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/forum\/discuss\.php.*([&?]d=\d+)/;

    override getActions(_siteIds: string[], url: string, params: Record<string, string>): ContentLinkAction[] {
        // The post comes from the fragment, so it is read from the URL itself: "#p42" gives 42.
        // Without a fragment Number(undefined) is NaN, which becomes undefined here, as 0 does.
        const postId = Number(/#p(\d+)/.exec(url)?.[1]) || undefined;
        const parent = Number(params.parent) || undefined;

        return [{ action: siteId => tryToOpen(() => openDiscussion(Number(params.d), { postId, parent }, siteId)) }];
    }
}

export const AddonModForumDiscussionLinkHandler = makeSingleton(AddonModForumDiscussionLinkHandlerService);

/** Opens links to the site's form for posts: the post that it is about, or the form for a new discussion. */
@Injectable({ providedIn: 'root' })
export class AddonModForumPostLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonModForumPostLinkHandler';
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/forum\/post\.php.*([&?](forum|reply|edit|delete)=\d+)/;

    /**
     * A forum id is enough to find the module, so those links skip the check. The others start
     * from a post id and need the web service that tells which discussion it belongs to.
     */
    override async isEnabled(siteId: string, _url: string, { forum }: Record<string, string>): Promise<boolean> {
        return !!forum || (await CoreSites.getSite(siteId)).wsAvailable('mod_forum_get_discussion_post');
    }

    override getActions(
        _siteIds: string[],
        _url: string,
        { forum, reply, edit, delete: deleted }: Record<string, string>,
    ): ContentLinkAction[] {
        // The forum id wins if several parameters are present, then reply, edit and delete in that
        // order. These last three all carry a post id and just open that post in its discussion.
        const open = (siteId?: string): Promise<void> =>
            forum ? openForm(Number(forum), siteId) : openPost(Number(reply ?? edit ?? deleted), siteId);

        return [{ action: siteId => tryToOpen(() => open(siteId)) }];
    }
}

export const AddonModForumPostLinkHandler = makeSingleton(AddonModForumPostLinkHandlerService);

/**
 * Both handlers run their action through here, so a rejection in any of the steps below reaches
 * the same helper, with the same error message key.
 */
const tryToOpen = (open: () => Promise<void>): Promise<void> =>
    CoreDomUtils.tryWhileLoading(open, 'addon.mod_forum.errorgetforum');

async function openDiscussion(
    discussionId: number,
    params: { postId?: number; parent?: number },
    siteId?: string,
): Promise<void> {
    const { AddonModForum } = await import('../forum');
    const { posts, forumid } = await AddonModForum.getDiscussionPosts(discussionId, { siteId });

    if (!forumid) {
        // Older sites don't tell the app where the discussion is.
        const site = await CoreSites.getSite(siteId);
        await site.openInBrowserWithAutoLogin(
            site.createSiteUrl('/mod/forum/discuss.php', { d: discussionId, parent: params.parent }),
        );

        return;
    }
    // This must be done before navigating, so that the page doesn't start from the list that lacks
    // the post.
    if (params.postId && !posts.some(({ id }) => id === params.postId)) {
        // It is newer than what the device has.
        await AddonModForum.invalidateDiscussionPosts(discussionId, siteId);
    }
    await openPage(forumid, String(discussionId), params, siteId);
}

async function openPost(postId: number, siteId?: string): Promise<void> {
    const { AddonModForum } = await import('../forum');
    const { discussionid } = await AddonModForum.getDiscussionPost(postId, { siteId });

    await openDiscussion(discussionid, { postId }, siteId);
}

const openForm = (forumId: number, siteId?: string): Promise<void> => openPage(forumId, 'new/0', {}, siteId);

/**
 * For instance, forum 7 with module 52 in course 3 gives "mod_forum/3/52/new/0" for a new
 * discussion, and "mod_forum/3/52/15" for discussion 15.
 */
async function openPage(forumId: number, page: string, params: object, siteId?: string): Promise<void> {
    const { course, id } = await CoreCourse.getModuleBasicInfoByInstance(forumId, 'forum', { siteId });

    await CoreNavigator.navigateToSitePath([AddonModForumModuleHandlerService.PAGE_NAME, course, id, page].join('/'), {
        siteId,
        params,
    });
}
