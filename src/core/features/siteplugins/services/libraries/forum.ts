/*
 * Maps the forum calls of plug-ins, with their long argument lists, onto the app's forum, offline
 * and synchronisation services. Where plug-ins name just a post, its record is looked up first.
 * Writing offline goes to the offline service, but reading goes straight to the outbox tables, and
 * the stored options text is turned into an object on the way. Deletions go through the
 * synchronisation service, row by row. The helpers at the end are shared by the offline and the
 * sync part, and fill in the account's own user when a plug-in names none.
 */
import { AddonModForum, type PostOptions } from '@addons/mod/forum/services/forum';
import {
    AddonModForumOffline,
    getFilesFolder,
    type OfflinePostOptions,
    readOptions,
} from '@addons/mod/forum/services/forum-offline';
import { AddonModForumSync, NEW_DISCUSSIONS, REPLIES } from '@addons/mod/forum/services/forum-sync';
import type { ForumPostRecord } from '@addons/mod/forum/services/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { FORUM_ALL_PARTICIPANTS, FORUM_RATINGS } from '@core/site-protocol/forum';
import { uniqueArray } from '@core/utils/lists';
import { ignoreErrors } from '@core/utils/promises';
import { adapt } from './adapt';
import { discardRows, getOwner, readRows, syncAll } from './stored-work';

/** What belongs to somebody in a forum or discussion, as plug-ins ask for it. */
type Work = [id: number, siteId?: string, userId?: number];
/**
 * The user comes before the site here, the other way round from Work, so one tuple can't be spread
 * where the other is expected.
 */
type WorkToSync = [id: number, userId?: number, siteId?: string];

export const FORUM = adapt(AddonModForum, {
    getForumById: (forums, courseId: number, forumId: number, options?: ActivityWsOptions) =>
        forums.getActivityByField(courseId, 'id', forumId, options),
    canAddDiscussionToAll: (forums, forumId: number, options?: ActivityWsOptions) =>
        forums.canAddDiscussion(forumId, FORUM_ALL_PARTICIPANTS, options),
    // The forum and the discussion are accepted to keep the post in its place; its id alone goes
    // on.
    getDiscussionPost: (forums, _forumId: number, _discussionId: number, postId: number, options?: ActivityWsOptions) =>
        forums.getDiscussionPost(postId, options),
    // Also false when there is no current site to ask.
    isGetDiscussionPostAvailable: () => !!CoreSites.getCurrentSite()?.wsAvailable('mod_forum_get_discussion_post'),
    invalidateDiscussionPosts: (forums, discussionId: number, _forumId?: number, siteId?: string) =>
        forums.invalidateDiscussionPosts(discussionId, siteId),
    // Sorts the given array itself and returns nothing. Times 5 and 3 give 2 with 'ASC', so the 3
    // goes first; any other direction turns the sign round. A post with neither time counts as 0.
    sortDiscussionPosts(_, posts: { created?: number; timecreated?: number }[], direction: string) {
        const getTime = ({ created, timecreated }: (typeof posts)[number]): number => created ?? timecreated ?? 0;
        posts.sort((a, b) => (getTime(a) - getTime(b)) * (direction === 'ASC' ? 1 : -1));
    },

    async replyPost(
        forums,
        postid: number,
        discussionid: number,
        forumid: number,
        name: string,
        courseid: number,
        subject: string,
        message: string,
        options: PostOptions & OfflinePostOptions = {},
        siteId?: string,
        allowOffline = false,
    ) {
        // Files that are on the site already can't wait on the device.
        if (allowOffline && forumid && typeof options.attachmentsid !== 'number') {
            return forums.replyPost(
                { postid, discussionid, forumid, name, courseid, subject, message, options },
                siteId,
            );
        }

        // Reached when offline work isn't allowed, when forumid is 0, or when attachmentsid is a
        // number. The answer of the site isn't passed on: a plug-in gets true, or a rejection.
        await forums.replyPostOnline(postid, discussionid, subject, message, options, siteId);

        return true;
    },
    async replyPostOnline(
        forums,
        postId: number,
        subject: string,
        message: string,
        options: PostOptions = {},
        siteId?: string,
    ) {
        // The app's method needs the discussion, which plug-ins don't give here. When the post
        // can't be read this is 0, and the reply is sent all the same.
        const { discussionid } = await findPost(postId, siteId);

        return forums.replyPostOnline(postId, discussionid, subject, message, options, siteId);
    },
    async updatePost(
        forums,
        postId: number,
        subject: string,
        message: string,
        options: PostOptions = {},
        siteId?: string,
    ) {
        // An unreadable post doesn't stop the change: the record then holds the id, discussion 0
        // and an empty message.
        await forums.updatePost(await findPost(postId, siteId), subject, message, options, siteId);

        return true;
    },
    async deletePost(forums, postId: number, siteId?: string) {
        await forums.deletePost(await findPost(postId, siteId), siteId);

        return { status: true };
    },
    // Only the new state comes from the app's method; the id is the one that the plug-in gave.
    setLockState: async (forums, forumId: number, discussionId: number, locked: boolean, siteId?: string) => ({
        id: discussionId,
        locked: await forums.setLockState(forumId, discussionId, locked, siteId),
    }),
});

export const FORUM_OFFLINE = adapt(AddonModForumOffline, {
    // The app's method takes a list of groups, so the one group is wrapped: 4 becomes [4]. When
    // the group is undefined, the discussion is for all participants.
    addNewDiscussion: (
        offline,
        forumid: number,
        name: string,
        courseid: number,
        subject: string,
        message: string,
        options?: OfflinePostOptions,
        groupId = FORUM_ALL_PARTICIPANTS,
        timecreated?: number,
        siteId?: string,
        userid?: number,
    ) =>
        offline.addNewDiscussion(
            { forumid, name, courseid, subject, message, options, timecreated, userid },
            [groupId],
            siteId,
        ),
    replyPost: (
        offline,
        postid: number,
        discussionid: number,
        forumid: number,
        name: string,
        courseid: number,
        subject: string,
        message: string,
        options?: OfflinePostOptions,
        siteId?: string,
        userid?: number,
    ) =>
        offline.replyPost({ postid, discussionid, forumid, name, courseid, subject, message, options, userid }, siteId),

    // Reads the user's waiting discussions of the forum and picks the one with exactly this time.
    // It rejects when there is none, so callers must catch that rather than test for an empty
    // answer.
    async getNewDiscussion(_, forumid: number, timecreated: number, siteId?: string, userId?: number) {
        const discussions = await readDiscussions([forumid, siteId, userId]);
        const discussion = discussions.find(row => row.timecreated === timecreated);

        return discussion ?? Promise.reject(new Error('No records found.'));
    },
    getNewDiscussions: (_, ...work: Work) => readDiscussions(work),
    hasNewDiscussions: async (_, ...work: Work) => (await readDiscussions(work)).length > 0,
    // The conditions are empty, so the rows of all users in this site's database come back, unlike
    // in getNewDiscussions.
    getAllNewDiscussions: async (_, siteId?: string) => (await readRows(NEW_DISCUSSIONS, {}, siteId)).map(parse),
    // What follows the id in Work is the site and then the user, just the order that readReplies
    // takes.
    getForumReplies: (_, ...[forumid, ...owner]: Work) => readReplies({ forumid }, ...owner),
    hasForumReplies: async (_, ...[forumid, ...owner]: Work) => (await readReplies({ forumid }, ...owner)).length > 0,
    getDiscussionReplies: (_, ...[discussionid, ...owner]: Work) => readReplies({ discussionid }, ...owner),
    hasDiscussionReplies: async (_, ...[discussionid, ...owner]: Work) =>
        (await readReplies({ discussionid }, ...owner)).length > 0,
    getAllReplies: async (_, siteId?: string) => (await readRows(REPLIES, {}, siteId)).map(parse),

    // The owner has to be known before the match, or rows of other users with the same forum and
    // time would be deleted as well.
    deleteNewDiscussion: async (_, forumid: number, timecreated: number, siteId?: string, userId?: number) =>
        discardRows(
            AddonModForumSync,
            NEW_DISCUSSIONS,
            { forumid, timecreated, userid: await getOwner(userId, siteId) },
            siteId,
        ),
    deleteReply: async (_, postid: number, siteId?: string, userId?: number) =>
        discardRows(AddonModForumSync, REPLIES, { postid, userid: await getOwner(userId, siteId) }, siteId),

    getForumFolder: (_, forumId: number, siteId?: string) => `${getUnsentFolder(siteId)}/offlineforum/${forumId}`,
    // The cast lets a part of a row through. If getFilesFolder comes to read more fields, the
    // compiler won't tell, and they have to be added here.
    getNewDiscussionFolder: (_, forumid: number, timecreated: number, siteId?: string) =>
        `${getUnsentFolder(siteId)}/${getFilesFolder({ forumid, timecreated } as Parameters<typeof getFilesFolder>[0])}`,
    // Asynchronous, unlike the two above, because the owner may have to be asked from the site.
    getReplyFolder: async (_, forumid: number, postid: number, siteId?: string, userId?: number) => {
        const reply = { forumid, postid, userid: await getOwner(userId, siteId) };

        return `${getUnsentFolder(siteId)}/${getFilesFolder(reply as Parameters<typeof getFilesFolder>[0])}`;
    },
});

export const FORUM_SYNC = adapt(AddonModForumSync, {
    syncAllForums: syncAll,
    // The synchronisation knows its items by an id made of the forum and the user. The user goes
    // on as given, also when undefined.
    syncForumDiscussions: (sync, ...[id, userId, siteId]: WorkToSync) =>
        sync.syncItem(sync.getForumSyncId(id, userId), siteId),
    syncForumDiscussionsIfNeeded: (sync, ...[id, userId, siteId]: WorkToSync) =>
        sync.syncItemIfNeeded(sync.getForumSyncId(id, userId), siteId),
    syncDiscussionReplies: (sync, ...[id, userId, siteId]: WorkToSync) =>
        sync.syncItem(sync.getDiscussionSyncId(id, userId), siteId),
    syncDiscussionRepliesIfNeeded: (sync, ...[id, userId, siteId]: WorkToSync) =>
        sync.syncItemIfNeeded(sync.getDiscussionSyncId(id, userId), siteId),
    // Replies are sent by discussion, so the stored rows tell which ones to synchronise: replies
    // in discussions 7, 7 and 9 give two items, 7 and 9, that run side by side. Without rows the
    // answer is not updated and has no warnings. If one item rejects, the whole call does. Note
    // that readReplies takes the site before the user.
    async syncForumReplies(sync, ...[forumid, userId, siteId]: WorkToSync) {
        const replies = await readReplies({ forumid }, siteId, userId);
        const ids = uniqueArray(replies.map(({ discussionid }) => discussionid));

        return joinResults(
            await Promise.all(ids.map(id => sync.syncItem(sync.getDiscussionSyncId(id, userId), siteId))),
        );
    },
    async syncRatings(_, cmId?: number, discussionId?: number, force?: boolean, siteId?: string) {
        const { COMPONENT, AREA } = FORUM_RATINGS;

        return joinResults(
            await CoreRatingSync.syncRatings(COMPONENT, AREA, 'module', cmId, discussionId, force, siteId),
        );
    },
    deleteNewDiscussion: async (sync, forumid: number, timecreated: number, siteId?: string, userId?: number) =>
        discardRows(sync, NEW_DISCUSSIONS, { forumid, timecreated, userid: await getOwner(userId, siteId) }, siteId),
    // The forum comes first here but not in FORUM_OFFLINE.deleteReply, so the two can't share one
    // function.
    deleteReply: async (sync, _forumId: number, postid: number, siteId?: string, userId?: number) =>
        discardRows(sync, REPLIES, { postid, userid: await getOwner(userId, siteId) }, siteId),
});

/**
 * A stored row after parse, with the options as an object instead of text.
 */
type Parsed<Row> = Omit<Row, 'options'> & { options: OfflinePostOptions };
type Reply = Awaited<ReturnType<typeof AddonModForumOffline.replyPost>>;
/**
 * Adding a discussion resolves with a list, hence the type of one of its elements.
 */
type Discussion = Awaited<ReturnType<typeof AddonModForumOffline.addNewDiscussion>>[number];

/**
 * Makes one answer of many. A list of ids counts as updated when it isn't empty, so [] is no and
 * [4] is yes, and one updated result is enough. Warnings keep the order of the results.
 */
const joinResults = (
    results: { updated: boolean | number[]; warnings: string[] }[],
): { updated: boolean; warnings: string[] } => ({
    updated: results.some(({ updated }) => (Array.isArray(updated) ? updated.length : updated)),
    warnings: results.flatMap(({ warnings }) => warnings),
});

/**
 * Answers with a copy; the row that was read keeps its text.
 */
const parse = <Row extends { options: string }>(row: Row): Parsed<Row> => ({ ...row, options: readOptions(row) });

const getUnsentFolder = (siteId = CoreSites.getCurrentSiteId()): string => CoreFile.getUnsentFolder(siteId);

/**
 * A user of 0 is treated like none: getOwner then gives the account's own.
 */
async function readDiscussions([forumid, siteId, userId]: Work): Promise<Parsed<Discussion>[]> {
    const userid = await getOwner(userId, siteId);

    return (await readRows(NEW_DISCUSSIONS, { forumid, userid }, siteId)).map(parse);
}

/**
 * The owner is added to the place, so { forumid: 3 } for user 8 looks for { forumid: 3, userid: 8
 * }.
 */
async function readReplies(place: Partial<Reply>, siteId?: string, userId?: number): Promise<Parsed<Reply>[]> {
    const userid = await getOwner(userId, siteId);

    return (await readRows(REPLIES, { ...place, userid }, siteId)).map(parse);
}

/** The app also keeps the stored discussion of a post up to date, if the site tells which one it is. */
function findPost(postId: number, siteId?: string): Promise<Pick<ForumPostRecord, 'id' | 'discussionid' | 'message'>> {
    return ignoreErrors(AddonModForum.getDiscussionPost(postId, { siteId }), {
        id: postId,
        discussionid: 0,
        message: '',
    });
}
