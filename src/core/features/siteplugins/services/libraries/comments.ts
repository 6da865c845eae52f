/*
 * Translates between the positional address that plug-ins use for a commented item and the single
 * item object that the comment services take. Each export is a proxy by adapt around one service,
 * and toItem builds the item for the calls that get an address. Unsent comments and deletions are
 * read or discarded as rows in the tables NEW_COMMENTS and DELETED_COMMENTS.
 */
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreCommentsOffline } from '@core/features/comments/services/comments-offline';
import { CoreCommentsSync, DELETED_COMMENTS, NEW_COMMENTS } from '@core/features/comments/services/comments-sync';
import type { CommentEntry, CommentItem } from '@core/features/comments/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { adapt } from './adapt';
import { discardRows, readRows, syncAll } from './stored-work';

/** What is commented on, as plug-ins name it. */
type Address = [
    contextLevel: string,
    instanceId: number,
    component: string,
    itemId: number,
    area?: string,
    siteId?: string,
];

/**
 * Skips the siteId, which callers take from address[5]. To name a site without an area, plug-ins
 * must pass undefined for the area, which becomes an empty text here.
 */
const toItem = ([contextlevel, instanceid, component, itemid, area = '']: Address): CommentItem => ({
    contextlevel,
    instanceid,
    component,
    itemid,
    area,
});

export const COMMENTS = adapt(CoreComments, {
    // Escaping has to come before the line breaks are replaced, or the inserted break tags would
    // be escaped and shown as text. The one comment is sent as a list, and the first entry of the
    // answer is returned.
    async addCommentOnline(_, content: string, ...address: Address) {
        const html = CoreTextUtils.replaceNewLines(CoreTextUtils.escapeHTML(content), '<br>');
        const [comment] = await addCommentsOnline([{ ...toItem(address), content: html }], address[5]);

        return comment;
    },
    // The contents go to the site as given: the escaping in addCommentOnline isn't done here.
    addCommentsOnline: (_, comments: (CommentItem & { content: string })[], siteId?: string) =>
        addCommentsOnline(comments, siteId),
    deleteCommentsOnline: (comments, ids: number[], ...address: Address) =>
        comments.deleteCommentsOnline(ids, toItem(address), address[5]),
});

export const COMMENTS_OFFLINE = adapt(CoreCommentsOffline, {
    saveComment: (offline, content: string, ...address: Address) =>
        offline.saveComment(content, toItem(address), address[5]),
    deleteComment: (offline, id: number, ...address: Address) => offline.deleteComment(id, toItem(address), address[5]),
    removeComment: (_, ...address: Address) => discardRows(CoreCommentsSync, NEW_COMMENTS, toItem(address), address[5]),
    removeDeletedComments: (_, ...address: Address) =>
        discardRows(CoreCommentsSync, DELETED_COMMENTS, toItem(address), address[5]),
    // Gives the last entry of the item's list, or undefined if nothing waits.
    getComment: async (offline, ...address: Address) => (await offline.getComments(toItem(address), address[5])).at(-1),
    getDeletedComments: (offline, ...address: Address) => offline.getDeletedComments(toItem(address), address[5]),
    // New comments come first and deletions after them, in one flat list, so the entries differ in
    // shape.
    getComments: async (offline, ...address: Address) =>
        joinLists(
            offline.getComments(toItem(address), address[5]),
            offline.getDeletedComments(toItem(address), address[5]),
        ),
    getAllComments: (_, siteId?: string) =>
        joinLists(readRows(NEW_COMMENTS, {}, siteId), readRows(DELETED_COMMENTS, {}, siteId)),
    getAllDeletedComments: (_, siteId?: string) => readRows(DELETED_COMMENTS, {}, siteId),
});

export const COMMENTS_SYNC = adapt(CoreCommentsSync, {
    getSyncId: (sync, ...address: Address) => sync.getSyncId(toItem(address)),
    syncComments: (sync, ...address: Address) => sync.syncComments(toItem(address), address[5]),
    // The general sync function knows items by their sync id, so the address is turned into that
    // id first.
    syncCommentsIfNeeded: (sync, ...address: Address) =>
        sync.syncItemIfNeeded(sync.getSyncId(toItem(address)), address[5]),
    syncAllComments: syncAll,
});

async function addCommentsOnline(
    comments: (CommentItem & { content: string })[],
    siteId?: string,
): Promise<CommentEntry[]> {
    // With nothing to add, the site isn't asked.
    if (!comments.length) {
        return [];
    }

    const site = await CoreSites.getSite(siteId);
    const added = await site.write<CommentEntry[]>('core_comment_add_comments', { comments });
    // The comments are on the site by now. allSettled keeps a failed invalidation from rejecting,
    // which would look like a failed send and could make a plug-in add them twice.
    await Promise.allSettled(comments.map(comment => CoreComments.invalidateItem(comment, site.getId())));

    return added;
}

/**
 * Reads the lists side by side but joins them in the order given. If one read fails, the whole
 * result is rejected.
 */
async function joinLists(...lists: Promise<object[]>[]): Promise<object[]> {
    return (await Promise.all(lists)).flat();
}
