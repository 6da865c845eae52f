import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import type { SqlStatement } from '@core/native/database';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { DRAFTS_TABLE, FEEDBACK_TABLE_NAME, type FeedbackPageRow } from './database/offline';
import type { FeedbackPageResponses } from './types';

export type FeedbackResponsesRow = Omit<FeedbackPageRow, 'responses'> & { responses: FeedbackPageResponses };

/** In place of the time of a page that no way through the form leads to now. */
const SET_ASIDE = 0;

/** Keeps the answers to feedback forms page by page until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackOfflineProvider {
    /** A page that is complete, and waits to be sent. */
    async saveResponses(
        feedbackId: number,
        page: number,
        responses: FeedbackPageResponses,
        courseId: number,
        siteId?: string,
        seen: string | null = null,
        isLast = false,
    ): Promise<FeedbackPageRow> {
        const row = await this.store(FEEDBACK_TABLE_NAME, feedbackId, page, responses, courseId, seen, siteId, isLast);
        await this.deleteDraft(feedbackId, page, siteId);

        return row;
    }

    /** A page that somebody is still writing. It is shown again, but not sent. */
    async saveDraft(
        feedbackId: number,
        page: number,
        responses: FeedbackPageResponses,
        courseId: number,
        siteId?: string,
        seen: string | null = null,
    ): Promise<void> {
        await this.store(DRAFTS_TABLE, feedbackId, page, responses, courseId, seen, siteId);
    }

    /** Pages that the site doesn't have, lower ones first, also those that it has refused. */
    async getPages(feedbackId: number, siteId?: string): Promise<FeedbackPageRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords<FeedbackPageRow>(FEEDBACK_TABLE_NAME, { feedbackid: feedbackId }, 'page');
    }

    /** Why the site has refused a page, as HTML. Nothing when it hasn't. */
    async getRefusal(feedbackId: number, page: number, siteId: string): Promise<string | undefined> {
        const row = (await this.getPages(feedbackId, siteId)).find(stored => stored.page === page);

        return row && CoreRefusedWork.getReason(FEEDBACK_TABLE_NAME, row, siteId);
    }

    /** Whether the site has refused a page before this one. */
    async isHeldBack({ feedbackid, page }: FeedbackPageRow, siteId?: string): Promise<boolean> {
        return (await this.getSortedPages(feedbackid, siteId)).refused.some(earlier => earlier.page < page);
    }

    /** The last page that waits to be sent. Nothing when the site has refused one. */
    async getLastWaitingPage(feedbackId: number, siteId?: string): Promise<number | undefined> {
        const { refused, waiting } = await this.getSortedPages(feedbackId, siteId);

        return refused.length ? undefined : waiting.at(-1)?.page;
    }

    getFeedbackResponses(feedbackId: number, siteId?: string): Promise<FeedbackResponsesRow[]> {
        return this.read(FEEDBACK_TABLE_NAME, { feedbackid: feedbackId }, siteId);
    }

    /** All that the device knows better than the site: of a page that is being written, what was written last. */
    async getAnswers(feedbackId: number, siteId?: string): Promise<FeedbackResponsesRow[]> {
        const [pages, drafts] = await Promise.all([
            this.getFeedbackResponses(feedbackId, siteId),
            this.read(DRAFTS_TABLE, { feedbackid: feedbackId }, siteId),
        ]);

        return [...pages.filter(({ page }) => !drafts.some(draft => draft.page === page)), ...drafts];
    }

    async deleteFeedbackPageResponses(feedbackId: number, page: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecords(FEEDBACK_TABLE_NAME, { feedbackid: feedbackId, page });
    }

    /**
     * Deletes the stored pages after this one. Drafts are kept, but the form doesn't resume at them: that would skip the
     * deleted pages.
     */
    async deleteLaterPages({ feedbackid, page }: FeedbackPageRow, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const later = 'WHERE feedbackid = ? AND page > ?';

        await db.executeBatch([
            [`DELETE FROM ${FEEDBACK_TABLE_NAME} ${later}`, [feedbackid, page]],
            [`UPDATE ${DRAFTS_TABLE} SET timemodified = ${SET_ASIDE} ${later}`, [feedbackid, page]],
        ]);
    }

    async hasDraft(feedbackId: number, page: number, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.countRecords(DRAFTS_TABLE, { feedbackid: feedbackId, page })) > 0;
    }

    async deleteDraft(feedbackId: number, page: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecords(DRAFTS_TABLE, { feedbackid: feedbackId, page });
    }

    /** A page that can't be sent later. Its answers wait in the form. */
    async keepAsDraft(
        { feedbackid, page, responses, courseid, seen }: FeedbackPageRow,
        siteId?: string,
    ): Promise<void> {
        await this.saveDraft(feedbackid, page, JSON.parse(responses) as FeedbackPageResponses, courseid, siteId, seen);
        await this.deleteFeedbackPageResponses(feedbackid, page, siteId);
    }

    /**
     * Keeps pages from being sent that the user hasn't come through this time: an earlier answer has hidden them. They are
     * there again for whoever changes that answer back. What comes after a page that nobody has answered waits for it, too:
     * the last page would end the form.
     *
     * @param from The page that was left, and `to` the one that is shown now, if there is one.
     */
    async setAside(feedbackId: number, from: number, to?: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const later = (await this.getPages(feedbackId, siteId)).filter(({ page }) => page > from);
        const isAnswered = later.some(({ page }) => page === to);
        const pages = later.filter(({ page }) => !isAnswered || page < to!);

        await db.executeBatch(
            pages.flatMap(({ page }): SqlStatement[] => [
                [
                    `INSERT OR IGNORE INTO ${DRAFTS_TABLE} (feedbackid, page, courseid, responses, timemodified, seen)
                    SELECT feedbackid, page, courseid, responses, ${SET_ASIDE}, seen FROM ${FEEDBACK_TABLE_NAME}
                    WHERE feedbackid = ? AND page = ?`,
                    [feedbackId, page],
                ],
                [`DELETE FROM ${FEEDBACK_TABLE_NAME} WHERE feedbackid = ? AND page = ?`, [feedbackId, page]],
            ]),
        );
    }

    /** Forgets what was half-written until then: the form is finished. */
    async deleteDrafts(feedbackId: number, time: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecordsSelect(DRAFTS_TABLE, 'feedbackid = ? AND timemodified <= ?', [feedbackId, time]);
    }

    /** The page at which the user was last, if the device knows it. */
    async getLastPage(feedbackId: number, siteId?: string): Promise<number | undefined> {
        const pages = (await this.getAnswers(feedbackId, siteId)).filter(
            ({ timemodified }) => timemodified !== SET_ASIDE,
        );

        return pages.sort((a, b) => b.timemodified - a.timemodified || b.page - a.page)[0]?.page;
    }

    private async getSortedPages(
        feedbackId: number,
        siteId?: string,
    ): Promise<{ waiting: FeedbackPageRow[]; refused: FeedbackPageRow[] }> {
        const db = await CoreSites.getSiteDb(siteId);

        return sortOut(db, FEEDBACK_TABLE_NAME, await this.getPages(feedbackId, siteId));
    }

    private async store(
        table: string,
        feedbackid: number,
        page: number,
        responses: FeedbackPageResponses,
        courseid: number,
        seen: string | null,
        siteId?: string,
        isLast = false,
    ): Promise<FeedbackPageRow> {
        const site = await CoreSites.getSite(siteId);
        const row = {
            feedbackid,
            page,
            courseid,
            responses: JSON.stringify(responses),
            timemodified: Math.floor(site.clock.now() / 1000),
            seen,
            islast: Number(isLast),
        };
        await site.getDb().insertRecord(table, row);

        return row;
    }

    private async read(
        table: string,
        conditions: Partial<FeedbackPageRow>,
        siteId?: string,
    ): Promise<FeedbackResponsesRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<FeedbackPageRow>(table, conditions, 'page');

        return rows.map(row => ({ ...row, responses: CoreTextUtils.parseJSON(row.responses, {}) }));
    }
}

export const AddonModFeedbackOffline = makeSingleton(AddonModFeedbackOfflineProvider);
