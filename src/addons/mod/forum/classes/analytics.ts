import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { ForumPostRecord, ForumRecord } from '../services/types';

export function logDiscussionOpened(
    forum: ForumRecord | undefined,
    discussionId: number,
    name: string,
    postId?: number,
): void {
    const url = `/mod/forum/discuss.php?d=${discussionId}${postId ? `#p${postId}` : ''}`;

    log(forum, 'mod_forum_view_forum_discussion', discussionId, name, url);
}

/**
 * Tells that the user has begun something with a post.
 *
 * @param ws The function of the site that will do it.
 * @param action How the address of the site's form names it.
 */
export function logPostAction(
    forum: ForumRecord | undefined,
    { id, subject }: ForumPostRecord,
    ws: string,
    action: 'reply' | 'edit' | 'delete',
): void {
    // What waits to be sent has no address.
    if (id > 0) {
        log(forum, ws, id, subject, `/mod/forum/post.php?${action}=${id}`);
    }
}

function log(forum: ForumRecord | undefined, ws: string, id: number, name: string, url: string): void {
    void CoreAnalytics.logEvent({
        type: CoreAnalyticsEventType.VIEW_ITEM,
        ws,
        name,
        data: { id, forumid: forum?.id, category: 'forum' },
        url,
    });
}
