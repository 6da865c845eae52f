/*
 * Stores new comments and wishes to delete in two tables of the site's database, where the sync
 * finds them. The two are kept apart: a new comment is known by its local row id, a wish to delete
 * by the id that the comment has on the site. Reading takes a whole item as the filter, while
 * removing needs just the id.
 */
import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import {
    COMMENTS_DELETED_TABLE,
    COMMENTS_TABLE,
    type DeletedOfflineCommentRow,
    type OfflineCommentRow,
} from './database/comments';
import type { CommentItem } from './types';

/** Keeps comments, and the wish to delete some, until the site has them. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsOfflineProvider {
    async saveComment(content: string, item: CommentItem, siteId?: string): Promise<OfflineCommentRow> {
        const db = await CoreSites.getSiteDb(siteId);
        const { contextlevel, instanceid, component, itemid, area } = item;
        const comment = {
            contextlevel,
            instanceid,
            component,
            itemid,
            area,
            content,
            lastmodified: CoreTimeUtils.timestamp(),
        };

        // The database gives the id, and the rest is what was just written, so the row needn't be
        // read again.
        return { id: await db.insertRecord(COMMENTS_TABLE, comment), ...comment };
    }

    async removeComment(id: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(COMMENTS_TABLE, { id });
    }

    /** Whether it waits, or was refused. */
    async hasComment(id: number, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        // Counts the rows without sorting out refused ones, unlike getComments, so a refused
        // comment is found too.
        return (await db.countRecords(COMMENTS_TABLE, { id })) > 0;
    }

    /** The comments on a thing that wait, the oldest first. Those that the site has refused are no part of them. */
    async getComments(item: CommentItem, siteId?: string): Promise<OfflineCommentRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        // The item itself is the condition. An object with further fields would narrow the search,
        // so callers should pass just the five parts. Sorting by id gives the order of writing.
        const rows = await db.getRecords<OfflineCommentRow>(COMMENTS_TABLE, item, 'id');

        return (await sortOut(db, COMMENTS_TABLE, rows)).waiting;
    }

    async deleteComment(commentId: number, item: CommentItem, siteId?: string): Promise<DeletedOfflineCommentRow> {
        const db = await CoreSites.getSiteDb(siteId);
        // The time is that of the wish, not that of the comment.
        const row = { commentid: commentId, ...item, deleted: CoreTimeUtils.timestamp() };
        await db.insertRecord(COMMENTS_DELETED_TABLE, row);

        return row;
    }

    async undoDeleteComment(commentId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // The comment's id on the site is enough here, no item is needed.
        await db.deleteRecords(COMMENTS_DELETED_TABLE, { commentid: commentId });
    }

    /** The comments of an item that wait to be deleted. */
    async getDeletedComments(item: CommentItem, siteId?: string): Promise<DeletedOfflineCommentRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords(COMMENTS_DELETED_TABLE, item);
    }
}

export const CoreCommentsOffline = makeSingleton(CoreCommentsOfflineProvider);
