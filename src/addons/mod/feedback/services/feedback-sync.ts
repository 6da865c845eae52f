import { Injectable } from '@angular/core';
import { CoreOutdatedWorkError, type Outbox, type OutboxItem, type SyncResult } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { FEEDBACK_COMPONENT } from '../component';
import { FEEDBACK_TABLE_NAME, type FeedbackPageRow } from './database/offline';
import { AddonModFeedback } from './feedback';
import { AddonModFeedbackOffline } from './feedback-offline';
import { describeAnswers, isSameAnswer, readAnswers } from './describe-answers';
import { findNewerAnswers } from './newer-answers';
import type { FeedbackItem, FeedbackPageResponses, FeedbackProcessPageResult, FeedbackValue } from './types';

export interface FeedbackSyncResult extends SyncResult {
    /** What the site has said to the page that was sent last. */
    answer?: FeedbackProcessPageResult;
}

/** Seconds by which the device may be wrong about the site's time. */
const CLOCK_TOLERANCE = 5;

/** Pages that their writer has just left backwards. Only the site's copy of the moment follows; later they are handed in. */
const leftBackwards = new Set<string>();

export const FEEDBACK_PAGES: Outbox<FeedbackPageRow, FeedbackSyncResult> = {
    table: FEEDBACK_TABLE_NAME,
    isOrdered: true,
    order: 'page',
    getItem: ({ feedbackid: feedbackId, courseid: courseId, page }) => ({
        syncId: feedbackId,
        blockId: `${feedbackId}#${page}`,
        instanceId: feedbackId,
        name: async siteId =>
            (await AddonModFeedback.getFeedbackDataByKey(courseId, 'id', feedbackId, { siteId })).name,
        text: siteId => describeFrom(feedbackId, page, siteId),
        page: `form?page=${page}`,
        event: { feedbackId },
        courseId,
    }),

    async send(row, siteId) {
        const { feedbackid, islast, page, responses, timemodified } = row;
        const answer = await AddonModFeedback.processPageOnline(
            feedbackid,
            page,
            JSON.parse(responses) as FeedbackPageResponses,
            leftBackwards.has(getKey(row)),
            siteId,
        );
        if (answer.completed) {
            await ignoreErrors(AddonModFeedbackOffline.deleteDrafts(feedbackid, timemodified, siteId));
        } else if (islast && !CoreSync.isBlocked(FEEDBACK_COMPONENT, feedbackid, siteId)) {
            // The teacher has added a page since. Somebody who is still in the form sees it next.
            throw new CoreOutdatedWorkError(Translate.instant('addon.mod_feedback.newquestions'));
        }

        return { answer };
    },

    /** Only the last page matters: it makes a response, and a second one would count as well. */
    async isOnSite({ feedbackid, timemodified, responses }, siteId) {
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const completed = await AddonModFeedback.getLastCompleted(feedbackid, options);

        return (
            completed.timemodified >= timemodified - CLOCK_TOLERANCE &&
            !(await AddonModFeedback.getCurrentCompletedTimeModified(feedbackid, options)) &&
            // It may be another response, from another device.
            hasAnswers(
                await AddonModFeedback.getFinishedValues(feedbackid, options),
                await readAnswers(feedbackid, JSON.parse(responses) as FeedbackPageResponses, siteId),
            )
        );
    },

    versions: {
        column: 'seen',

        async read(row, siteId) {
            // The last page ends the form, so none goes without those before it.
            if (await AddonModFeedbackOffline.isHeldBack(row, siteId)) {
                throw AddonModFeedbackSync.createBlockedError();
            }

            return findNewerAnswers(row, siteId);
        },
    },
};

/** Sends the pages of feedback forms. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackSyncProvider extends CoreCourseActivitySyncBaseProvider<FeedbackSyncResult> {
    static readonly AUTO_SYNCED = 'addon_mod_feedback_autom_synced';

    protected override readonly componentTranslatableString = 'feedback';
    override readonly syncedEvent = AddonModFeedbackSyncProvider.AUTO_SYNCED;
    protected override readonly blockedComponent = FEEDBACK_COMPONENT;
    protected override readonly outboxes = [FEEDBACK_PAGES];

    constructor() {
        super('AddonModFeedbackSyncProvider');
    }

    syncFeedback(feedbackId: number, siteId?: string): Promise<FeedbackSyncResult> {
        return this.syncItem(feedbackId, siteId);
    }

    /**
     * Sends a page whose writer waits for it.
     *
     * @returns The site's answer, or nothing when it gets the page later.
     */
    async deliverPage(
        row: FeedbackPageRow,
        goPrevious: boolean,
        siteId?: string,
    ): Promise<FeedbackProcessPageResult | undefined> {
        if (goPrevious) {
            leftBackwards.add(getKey(row));
        }

        try {
            const result = await this.deliverForAnswer(FEEDBACK_PAGES, row, siteId);

            // Without an answer, the site had taken the whole form before.
            const answer = result && (result.answer ?? { jumpto: row.page, completed: true });
            if (answer?.completed) {
                void this.followResponse(FEEDBACK_PAGES.getItem(row), siteId);
            }

            return answer;
        } finally {
            leftBackwards.delete(getKey(row));
        }
    }

    /** The pages that wait behind a refused page are deleted with it: on their own they would finish an incomplete response. */
    override async discard(table: string, row: object, siteId: string): Promise<void> {
        await AddonModFeedbackOffline.deleteLaterPages(row as FeedbackPageRow, siteId);
        await super.discard(table, row, siteId);
    }

    protected override async afterSync(item: OutboxItem, siteId: string): Promise<void> {
        // While somebody fills it in, all that follows at the end.
        if (!CoreSync.isBlocked(FEEDBACK_COMPONENT, item.syncId, siteId)) {
            await this.followResponse(item, siteId);
        }
    }

    /** The site tells other things of a form, and of its course, to who has answered. */
    private async followResponse(item: OutboxItem, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const feedbackId = Number(item.syncId);

        await ignoreErrors(AddonModFeedback.invalidateAllFeedbackData(feedbackId, siteId));
        await super.afterSync(item, siteId);
        // Whoever opens the form again doesn't wait for it.
        void ignoreErrors(this.updateDownload(feedbackId, siteId));
    }
}

export const AddonModFeedbackSync = makeSingleton(AddonModFeedbackSyncProvider);

const getKey = ({ feedbackid, page }: FeedbackPageRow): string => `${feedbackid}#${page}`;

/** The answers of a page and of the later pages, which wait behind it and are sent or deleted with it. */
async function describeFrom(feedbackId: number, firstPage: number, siteId: string): Promise<string> {
    const pages = await AddonModFeedbackOffline.getFeedbackResponses(feedbackId, siteId);
    const texts = pages
        .filter(({ page }) => page >= firstPage)
        .map(({ responses }) => describeAnswers(feedbackId, responses, siteId));

    return (await Promise.all(texts)).join('');
}

/** Whether a response on the site says what was answered here. */
function hasAnswers(values: FeedbackValue[], items: FeedbackItem[]): boolean {
    return items
        .filter(({ typ }) => typ !== 'info')
        .every(item => isSameAnswer(item, item.rawValue, values.find(value => value.item === item.id)?.value));
}
