/*
 * Describes to the general outbox sync how waiting comments and deletions are sent, and how to
 * find out whether a comment has arrived already. Rows are grouped by the sync id made from the
 * five parts of their item, so one item is synced apart from the others. The two outboxes call the
 * online functions of CoreComments, and the provider hands both of them to its base class.
 */
import { Injectable } from '@angular/core';
import type { Outbox, OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { findSent, readBackTo } from '@core/classes/outbox/same-text';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { isGoneFromSite } from '@core/utils/site-refusals';
import { CoreComments } from './comments';
import {
    COMMENTS_DELETED_TABLE,
    COMMENTS_TABLE,
    type DeletedOfflineCommentRow,
    type OfflineCommentRow,
} from './database/comments';
import type { CommentEntry, CommentItem, CommentsSyncedEventData } from './types';

interface CommentsSyncResult extends SyncResult {
    /** The site's record of the comment that was sent last. */
    comment?: CommentEntry;
}

export const NEW_COMMENTS: Outbox<OfflineCommentRow, CommentsSyncResult> = {
    table: COMMENTS_TABLE,
    isOrdered: true,
    hasDraft: true,
    // The row holds plain text, and this text is used as HTML, so "<thing>" has to become
    // "&lt;thing&gt;".
    getItem: row => ({
        ...getItem(row),
        text: CoreTextUtils.escapeHTML(row.content),
        page: getPage(row),
    }),

    // The row has all parts of an item, so it also serves as the item of the call. The new id lets
    // the comment be recognised on the site later.
    async send(row, siteId) {
        const comment = await CoreComments.addCommentOnline(row.content, row, siteId);

        return { comment, newId: comment.id };
    },

    // Used when it is unclear whether an earlier attempt got through. It reads pages back to the
    // time of that attempt and looks for the same text among the user's own comments; without the
    // filter, an equal "Yes" from somebody else would pass for this one. The row's text is
    // escaped, since the site's content is HTML.
    async isOnSite(row, siteId, lastId, since) {
        const userId = (await CoreSites.getSite(siteId)).getUserId();
        const comments = await readBackTo(
            since,
            page => CoreComments.getPageOnSite(row, page, siteId),
            ({ timecreated }) => timecreated,
        );

        return findSent(
            comments
                .filter(({ userid }) => userid === userId)
                .map(({ id, content, timecreated }) => ({ id, html: content, time: timecreated })),
            { html: CoreTextUtils.escapeHTML(row.content), time: since },
            lastId,
        );
    },

    takeBackFunction: 'core_comment_delete_comments',
    takeBack: (row, siteId, id) => CoreComments.deleteCommentsOnline([id], row, siteId),
    whenSent: (row, siteId) => CoreComments.invalidateItem(row, siteId),
    renew: (row, { siteId }) => CoreComments.renew(row, siteId),
};

export const DELETED_COMMENTS: Outbox<DeletedOfflineCommentRow, CommentsSyncResult> = {
    table: COMMENTS_DELETED_TABLE,
    isTrivial: true,
    getItem: row => ({ ...getItem(row), name: Translate.instant('core.delete') }),
    renew: (row, { siteId }) => CoreComments.renew(row, siteId),

    async send(row, siteId) {
        try {
            await CoreComments.deleteCommentsOnline([row.commentid], row, siteId);
        } catch (error) {
            // A comment that is gone already is what the user wanted, so this counts as sent.
            // Other errors go on to the sync.
            if (!isGoneFromSite(error)) {
                throw error;
            }
        }
    },
};

/** Sends comments, and deletes those that the user has deleted without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsSyncProvider extends CoreOutboxSyncProvider<CommentsSyncResult> {
    static readonly AUTO_SYNCED = 'core_comments_autom_synced';

    override readonly syncedEvent = CoreCommentsSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'core.comments.comments';
    protected override readonly outboxes = [NEW_COMMENTS, DELETED_COMMENTS];

    constructor() {
        super('CoreCommentsSync');
    }

    /**
     * An entry's comments get "module#12#mod_data#5#entry", for example. Events and pages are
     * matched by this text, so all of them have to build it here.
     */
    getSyncId({ contextlevel, instanceid, component, itemid, area }: CommentItem): string {
        return [contextlevel, instanceid, component, itemid, area].join('#');
    }

    syncComments(item: CommentItem, siteId?: string): Promise<SyncResult> {
        return this.syncItem(this.getSyncId(item), siteId);
    }
}

export const CoreCommentsSync = makeSingleton(CoreCommentsSyncProvider);

function getItem(row: CommentItem): OutboxItem {
    // Warnings are left out, as they come from a sync and can't be told from a row.
    const event: Omit<CommentsSyncedEventData, 'warnings'> = {
        contextLevel: row.contextlevel,
        instanceId: row.instanceid,
        componentName: row.component,
        itemId: row.itemid,
        area: row.area,
    };

    return { syncId: CoreCommentsSync.getSyncId(row), event };
}

function getPage({ contextlevel, instanceid, component, itemid, area }: CommentItem): string {
    // Gives "comments/module/12/mod_data/5?area=entry", for example. The area is encoded, so that
    // a character such as "&" in it can't end the parameter.
    return `comments/${contextlevel}/${instanceid}/${component}/${itemid}?area=${encodeURIComponent(area)}`;
}
