import { Injectable } from '@angular/core';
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
    /** Takes the place of the item's comment that still waits, if any. */
    async saveComment(content: string, item: CommentItem, siteId?: string): Promise<OfflineCommentRow> {
        const db = await CoreSites.getSiteDb(siteId);
        const row = { ...item, content, lastmodified: CoreTimeUtils.timestamp() };
        await db.insertRecord(COMMENTS_TABLE, row);

        return row;
    }

    async removeComment(item: CommentItem, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(COMMENTS_TABLE, item);
    }

    /** The comment that waits. */
    async getComment(item: CommentItem, siteId?: string): Promise<OfflineCommentRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.getRecords<OfflineCommentRow>(COMMENTS_TABLE, item))[0];
    }

    async deleteComment(commentId: number, item: CommentItem, siteId?: string): Promise<DeletedOfflineCommentRow> {
        const db = await CoreSites.getSiteDb(siteId);
        const row = { commentid: commentId, ...item, deleted: CoreTimeUtils.timestamp() };
        await db.insertRecord(COMMENTS_DELETED_TABLE, row);

        return row;
    }

    async undoDeleteComment(commentId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(COMMENTS_DELETED_TABLE, { commentid: commentId });
    }

    /** The comments of an item that wait to be deleted. */
    async getDeletedComments(item: CommentItem, siteId?: string): Promise<DeletedOfflineCommentRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords(COMMENTS_DELETED_TABLE, item);
    }
}

export const CoreCommentsOffline = makeSingleton(CoreCommentsOfflineProvider);
