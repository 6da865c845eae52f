/*
 * Describes two outboxes, one for new discussions and one for replies, and the provider that sends
 * what waits in them. An outbox is a set of callbacks around a stored row: they describe it, send
 * it, look for a copy that has already reached the site, change or delete what was sent, and read
 * the affected pages again. The files of a row go up before its text, as the post names them by
 * the id of their upload area. The provider turns the rows of a forum into sync ids, runs these
 * together with the ratings and merges the results.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { Outbox, OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { renewPages } from '@core/classes/outbox/renew-pages';
import { findSent, readBackTo } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreRatingOffline } from '@core/features/rating/services/rating-offline';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { FORUM_RATINGS } from '@core/site-protocol/forum';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { FORUM_COMPONENT } from '../component';
import {
    DISCUSSIONS_TABLE,
    type ForumOfflineDiscussionRow,
    type ForumOfflineReplyRow,
    REPLIES_TABLE,
} from './database/offline';
import { AddonModForum, type PostOptions } from './forum';
import { AddonModForumOffline, getFilesFolder, readOptions } from './forum-offline';
import type { ForumPostRecord } from './types';

/**
 * A discussion is changed and deleted through its first post, so both outboxes can share these two
 * functions.
 */
const UPDATE_POST = 'mod_forum_update_discussion_post';
const DELETE_POST = 'mod_forum_delete_post';

/** Tells the drafts of different discussions apart. @param timecreated Of one that waits. */
export const getFormName = (timecreated = 0): string => `message_new_${timecreated}`;

/**
 * The `newId` from `send` is the id of the discussion, not of its first post. So `change` and
 * `takeBack` must read the discussion before they know which post to touch.
 */
export const NEW_DISCUSSIONS: Outbox<ForumOfflineDiscussionRow> = {
    table: DISCUSSIONS_TABLE,
    // The shared helper leaves out `syncId`, so each outbox adds its own. What user 3 starts in
    // forum 12 has the one sync id `forum#12#3`, whatever the group.
    getItem: row => ({
        ...getItem(row),
        syncId: AddonModForumSync.getForumSyncId(row.forumid, row.userid),
        page: `new/${row.timecreated}`,
        // A discussion for all groups has one row for each group.
        whole: readOptions(row).allGroups,
        event: { forumId: row.forumid, userId: row.userid },
    }),

    // Files go first: if their upload fails, this rejects before a discussion exists on the site.
    async send(row, siteId) {
        const { forumid, subject, message, groupid } = row;
        const options = await uploadFiles(row, siteId);

        return {
            newId: await AddonModForum.addNewDiscussionOnline(forumid, subject, message, options, groupid, siteId),
        };
    },

    // Asks the network only, since a stored list can't show what has arrived after it was read. No
    // `sortOrder` is given, so the lists come with the newest posts first, and `readBackTo` gets
    // `timemodified` to compare with `since`.
    async isOnSite(row, siteId, lastId, since) {
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const discussions = await readBackTo(
            since,
            async page => (await AddonModForum.getDiscussions(row.forumid, { ...options, page })).discussions,
            ({ timemodified }) => timemodified,
        );

        // The group must match as well as the author. A discussion for several groups has rows
        // with the same subject and message, and without this check the copy in one group would
        // pass for that in another. Subject and message are joined in the same way on both sides,
        // or equal texts would differ.
        return findSent(
            discussions
                .filter(({ userid, groupid }) => userid === row.userid && groupid === row.groupid)
                .map(({ discussion, subject, message = '', created, timemodified }) => ({
                    id: discussion,
                    html: subject + message,
                    time: created ?? timemodified,
                })),
            { html: row.subject + row.message, time: since },
            lastId,
        );
    },

    // The rows of a discussion for several groups share `timecreated`, so the group has to tell
    // them apart.
    isVersionOf: (row, { timecreated, groupid }) => row.timecreated === timecreated && row.groupid === groupid,
    changeFunction: UPDATE_POST,
    takeBackFunction: DELETE_POST,

    // `id` is that of the discussion. Without its first post there is no post id to write to, so
    // this stops before any file is uploaded.
    async change(row, siteId, id) {
        const first = (await readPosts(id, siteId)).find(isFirst);
        if (!first) {
            throw new CoreError(Translate.instant('core.errorunreadableanswer'));
        }

        await changePost(row, first, siteId);
    },

    takeBack: (_row, siteId, id) => takeBack(id, isFirst, siteId),

    /** What was changed since it was sent can be sent as a discussion of its own. */
    passDraftOn: ({ timecreated }, siteId) =>
        CoreEditorOffline.renameForm(getFormName(timecreated), getFormName(), siteId),

    async whenSent(row, siteId, discussionId) {
        CoreEvents.trigger('addon_mod_forum_discussion_sent', { row, discussionId }, siteId);
    },

    // The sort order is the one the user has selected: the cache key of a list contains it, so
    // reading another order would leave the list on the screen as it was.
    async renew({ forumid, groupid }, options, newId) {
        const { value: sortOrder } = await AddonModForum.getSelectedSortOrder();

        // The list of all groups is read in any case, and that of the row's group if it has one:
        // group 5 gives 0 and 5, while 0 or a negative group gives just 0. The posts are read only
        // when there is a `newId`.
        await Promise.all([
            ...[...new Set([0, Math.max(groupid, 0)])].map(groupId =>
                renewPages(async (page, readingStrategy) => {
                    // The named values come after the spread, so they win over a strategy, page or
                    // group in `options`.
                    const place = { ...options, readingStrategy, groupId, page, sortOrder };

                    return (await AddonModForum.getDiscussions(forumid, place)).canLoadMore;
                }),
            ),
            newId && AddonModForum.getDiscussionPosts(newId, { siteId: options.siteId }),
        ]);
    },
};

/**
 * Here the id from `send` is that of the post itself, so a reply can be changed without reading
 * the discussion first.
 */
export const REPLIES: Outbox<ForumOfflineReplyRow> = {
    table: REPLIES_TABLE,
    // Replies of one user in one discussion share a sync id, and `syncForum` handles them as one
    // item.
    getItem: row => ({
        ...getItem(row),
        syncId: AddonModForumSync.getDiscussionSyncId(row.discussionid, row.userid),
        page: String(row.discussionid),
        event: { forumId: row.forumid, discussionId: row.discussionid, userId: row.userid },
    }),

    async send(row, siteId) {
        const { postid, discussionid, subject, message } = row;
        const options = await uploadFiles(row, siteId);

        return { newId: await AddonModForum.replyPostOnline(postid, discussionid, subject, message, options, siteId) };
    },

    // The site gives all posts of a discussion in one answer, so there are no pages to go through
    // as with new discussions.
    async isOnSite(row, siteId, lastId, since, isGone) {
        const { posts } = await AddonModForum.getDiscussionPosts(row.discussionid, {
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
            siteId,
        });

        // Only answers of the same author to the same post are compared. Files count too, unless
        // `isGone` is set: then the stored ones aren't read and `findSent` gets `undefined` for
        // them.
        return findSent(
            posts
                .filter(({ parentid, author }) => parentid === row.postid && author.id === row.userid)
                .map(({ id, attachments = [], message, timecreated }) => ({
                    id,
                    html: message,
                    time: Number(timecreated),
                    files: attachments,
                })),
            {
                html: row.message,
                time: since,
                files: isGone ? undefined : await AddonModForumOffline.getFiles(row, siteId),
            },
            lastId,
        );
    },

    // Somebody has one reply to a post that waits.
    isVersionOf: (row, { postid }) => row.postid === postid,

    changeFunction: UPDATE_POST,
    takeBackFunction: DELETE_POST,
    // The row lends `discussionid` and `message`. That message is the new text, so `updatePost`
    // looks for pictures in the very text it sends.
    change: (row, siteId, id) => changePost(row, { id, ...row }, siteId),
    // The default list is ordered by the last post, so a reply makes the stored lists stale.
    whenSent: ({ forumid }, siteId) => AddonModForum.invalidateDiscussionsList(forumid, siteId),
    takeBack: ({ discussionid }, siteId, id) => takeBack(discussionid, post => post.id === id, siteId),
    renew: ({ discussionid }, options) => AddonModForum.getDiscussionPosts(discussionid, options),
};

/** Sends what people have written in forums. */
@Injectable({ providedIn: 'root' })
export class AddonModForumSyncProvider extends CoreCourseActivitySyncBaseProvider {
    /** Something has reached the site, or was refused. Has the `forumId`, the `userId` and, for replies, the `discussionId`. */
    static readonly AUTO_SYNCED = 'addon_mod_forum_autom_synced';

    override readonly syncedEvent = AddonModForumSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'forum';
    protected override readonly blockedComponent = FORUM_COMPONENT;
    protected override readonly outboxes = [NEW_DISCUSSIONS, REPLIES];

    constructor() {
        super('AddonModForumSyncProvider');
    }

    /** Of the discussions that somebody starts in a forum. */
    getForumSyncId(forumId: number, userId = CoreSites.getCurrentSiteUserId()): string {
        // The prefix keeps forum 5 and discussion 5 of the same user apart, as both ids are plain
        // numbers.
        return `forum#${forumId}#${userId}`;
    }

    /** Of somebody's replies in a discussion. */
    getDiscussionSyncId(discussionId: number, userId = CoreSites.getCurrentSiteUserId()): string {
        return `discussion#${discussionId}#${userId}`;
    }

    /** Whether replies or ratings wait in a forum. */
    async hasAnswers(forumId: number, cmId: number, siteId?: string): Promise<boolean> {
        const { COMPONENT, AREA } = FORUM_RATINGS;
        // Replies are found by the forum's id, ratings by that of the course module. Replies that
        // can't be read count as none, whereas a failure with the ratings reaches the caller.
        // Discussions that wait aren't looked at.
        const [replies, hasRatings] = await Promise.all([
            ignoreErrors(AddonModForumOffline.getForumReplies(forumId, siteId), []),
            CoreRatingOffline.hasRatings(COMPONENT, AREA, 'module', cmId, undefined, siteId),
        ]);

        return hasRatings || replies.length > 0;
    }

    /** Sends all that waits of a forum: discussions, replies and ratings. */
    async syncForum(forumId: number, cmId: number, siteId = CoreSites.getCurrentSiteId()): Promise<SyncResult> {
        const { COMPONENT, AREA } = FORUM_RATINGS;
        // Taken from the site that is synced. The default of `getForumSyncId` is the user of the
        // current site, which may be another one.
        const userId = (await CoreSites.getSite(siteId)).getUserId();
        const replies = await AddonModForumOffline.getForumReplies(forumId, siteId);
        // Replies in discussions 4, 4 and 7 give two items to sync, not three.
        const discussionIds = new Set(replies.map(({ discussionid }) => discussionid));
        const results: SyncResult[] = [];
        // Collects a result once it is there, so the order is that in which the items finish.
        const add = async (sync: Promise<SyncResult>): Promise<unknown> => results.push(await sync);

        // The forum's own item is synced even when no discussion waits. Ratings run alongside, but
        // their outcome goes into neither `updated` nor `warnings`.
        await allPromises([
            add(this.syncItem(this.getForumSyncId(forumId, userId), siteId)),
            ...[...discussionIds].map(id => add(this.syncItem(this.getDiscussionSyncId(id, userId), siteId))),
            CoreRatingSync.syncRatings(COMPONENT, AREA, 'module', cmId, undefined, true, siteId),
        ]);

        return {
            updated: results.some(({ updated }) => updated),
            warnings: results.flatMap(({ warnings }) => warnings),
        };
    }
}

/**
 * This module and `forum.ts` import each other. That works because both use the other's exports
 * only inside functions, which run after loading. Using one at the top level could find it not yet
 * set.
 */
export const AddonModForumSync = makeSingleton(AddonModForumSyncProvider);

/**
 * The subject is plain text and must be escaped, while the message is HTML already: a subject `a <
 * b` would otherwise break the heading.
 */
function getItem(row: ForumOfflineDiscussionRow | ForumOfflineReplyRow): Omit<OutboxItem, 'syncId'> {
    return {
        name: row.name,
        text: `<h3>${CoreTextUtils.escapeHTML(row.subject)}</h3>${row.message}`,
        folder: getFilesFolder(row),
        // While somebody changes it, the others go.
        blockId: getFilesFolder(row),
        instanceId: row.forumid,
        courseId: row.courseid,
        userId: row.userid,
    };
}

/**
 * Reads past the cache, because `takeBack` decides by these posts whether somebody has answered.
 */
async function readPosts(discussionId: number, siteId: string): Promise<ForumPostRecord[]> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };

    return (await AddonModForum.getDiscussionPosts(discussionId, options)).posts;
}

/**
 * A first post has no parent; a missing parent, `null` and 0 all count as that.
 */
const isFirst = ({ parentid }: ForumPostRecord): boolean => !parentid;

/** Deletes a post that nobody has answered yet: the answers would go with it. */
async function takeBack(
    discussionId: number,
    isWanted: (post: ForumPostRecord) => boolean,
    siteId: string,
): Promise<void> {
    const posts = await readPosts(discussionId, siteId);
    const post = posts.find(isWanted);

    // Resolves without deleting when the post isn't there or has an answer. With post 1 and post 2
    // that answers it, 1 stays, but 2 could go.
    if (post && !posts.some(({ parentid }) => parentid === post.id)) {
        await AddonModForum.deletePost(post, siteId);
    }
}

async function changePost(
    row: ForumOfflineDiscussionRow | ForumOfflineReplyRow,
    post: Pick<ForumPostRecord, 'id' | 'discussionid' | 'message'>,
    siteId: string,
): Promise<void> {
    // An empty area takes away the last file.
    const attachmentsid = await sendFiles(row, siteId);

    await AddonModForum.updatePost(post, row.subject, row.message, { attachmentsid }, siteId);
}

/** Sends a row's files ahead, and gives its options the form in which the site takes them. */
async function uploadFiles(
    row: ForumOfflineDiscussionRow | ForumOfflineReplyRow,
    siteId: string,
): Promise<PostOptions> {
    // In a row, `attachmentsid` describes the stored files. The site wants the number of an upload
    // area, which takes its place below.
    const { attachmentsid, ...others } = readOptions(row);
    // `allGroups` is a note for the device. Set to `undefined`, it is dropped by `toOptionList`
    // and doesn't reach the site.
    const options = { ...others, allGroups: undefined };

    // A new post without files needs no area, so the option is left out. `changePost` does it
    // differently and sends an area each time.
    return attachmentsid ? { ...options, attachmentsid: await sendFiles(row, siteId) } : options;
}

/**
 * With no files in the row, an empty description is passed on, so that `changePost` gets an area
 * id in that case too.
 */
function sendFiles(row: ForumOfflineDiscussionRow | ForumOfflineReplyRow, siteId: string): Promise<number> {
    return CoreFileUploader.uploadStoredFiles(
        readOptions(row).attachmentsid ?? {},
        getFilesFolder(row),
        FORUM_COMPONENT,
        row.forumid,
        siteId,
    );
}
