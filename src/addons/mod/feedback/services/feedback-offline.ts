import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { DRAFTS_TABLE, FEEDBACK_TABLE_NAME, type FeedbackPageRow } from './database/offline';
import type { FeedbackPageResponses } from './types';

export type FeedbackResponsesRow = Omit<FeedbackPageRow, 'responses'> & { responses: FeedbackPageResponses };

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
    ): Promise<FeedbackPageRow> {
        const row = await this.store(FEEDBACK_TABLE_NAME, feedbackId, page, responses, courseId, siteId);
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
    ): Promise<void> {
        await this.store(DRAFTS_TABLE, feedbackId, page, responses, courseId, siteId);
    }

    /** Pages that wait to be sent, lower ones first. Not those that the site has refused. */
    async getWaitingPages(feedbackId: number, siteId?: string): Promise<FeedbackPageRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<FeedbackPageRow>(FEEDBACK_TABLE_NAME, { feedbackid: feedbackId }, 'page');

        return (await sortOut(db, FEEDBACK_TABLE_NAME, rows)).waiting;
    }

    getFeedbackResponses(feedbackId: number, siteId?: string): Promise<FeedbackResponsesRow[]> {
        return this.read(FEEDBACK_TABLE_NAME, { feedbackid: feedbackId }, siteId);
    }

    getAllFeedbackResponses(siteId?: string): Promise<FeedbackResponsesRow[]> {
        return this.read(FEEDBACK_TABLE_NAME, {}, siteId);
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

    async deleteDraft(feedbackId: number, page: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.deleteRecords(DRAFTS_TABLE, { feedbackid: feedbackId, page });
    }

    async hasFeedbackOfflineData(feedbackId: number, siteId?: string): Promise<boolean> {
        return (await this.getWaitingPages(feedbackId, siteId)).length > 0;
    }

    private async store(
        table: string,
        feedbackid: number,
        page: number,
        responses: FeedbackPageResponses,
        courseid: number,
        siteId?: string,
    ): Promise<FeedbackPageRow> {
        const site = await CoreSites.getSite(siteId);
        const row = {
            ...{ feedbackid, page, courseid },
            responses: JSON.stringify(responses),
            timemodified: Math.floor(site.clock.now() / 1000),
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
