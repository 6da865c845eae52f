import { Injectable } from '@angular/core';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import type { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { WorkOfScreen } from '@core/features/course/classes/main-activity-component';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { FEEDBACK_COMPONENT } from '../component';
import { FEEDBACK_TABLE_NAME, type FeedbackPageRow } from './database/offline';
import { AddonModFeedback } from './feedback';
import { describeAnswers } from './describe-answers';
import type { FeedbackPageResponses, FeedbackProcessPageResult } from './types';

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
    getItem: ({ feedbackid: feedbackId, courseid: courseId, page, responses }) => ({
        syncId: feedbackId,
        instanceId: feedbackId,
        name: async siteId =>
            (await AddonModFeedback.getFeedbackDataByKey(courseId, 'id', feedbackId, { siteId })).name,
        text: siteId => describeAnswers(feedbackId, JSON.parse(responses) as FeedbackPageResponses, siteId),
        page: `form?page=${page}`,
        event: { feedbackId },
        courseId,
    }),

    async send(row, siteId) {
        const { feedbackid, page, responses } = row;
        const answer = await AddonModFeedback.processPageOnline(
            feedbackid,
            page,
            JSON.parse(responses) as FeedbackPageResponses,
            leftBackwards.has(getKey(row)),
            siteId,
        );
        await rememberSave(await CoreSites.getSite(siteId), feedbackid);

        return { answer };
    },

    /** Only the last page matters: it makes a response, and a second one would count as well. */
    async isOnSite({ feedbackid, timemodified }, siteId) {
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const completed = await AddonModFeedback.getLastCompleted(feedbackid, options);

        return (
            completed.timemodified >= timemodified - CLOCK_TOLERANCE &&
            !(await AddonModFeedback.getCurrentCompletedTimeModified(feedbackid, options))
        );
    },

    async findNewer({ feedbackid, timemodified }, siteId) {
        const site = await CoreSites.getSite(siteId);
        const [onSite, own] = await Promise.all([getTimeOnSite(feedbackid, siteId), getLastSave(site, feedbackid)]);

        return onSite > Math.max(timemodified, own) ? Translate.instant('addon.mod_feedback.neweranswers') : undefined;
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

    override getOwnWork({ instance = 0 }: CourseModuleRecord): WorkOfScreen<FeedbackSyncResult> {
        return { service: this, syncId: instance };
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
            return result && (result.answer ?? { jumpto: row.page, completed: true });
        } finally {
            leftBackwards.delete(getKey(row));
        }
    }
}

export const AddonModFeedbackSync = makeSingleton(AddonModFeedbackSyncProvider);

const getKey = ({ feedbackid, page }: FeedbackPageRow): string => `${feedbackid}#${page}`;

/** The site notes a time for the answers that this device sends, too. They make no stored page outdated. */
async function rememberSave(site: CoreSite, feedbackId: number): Promise<void> {
    const time = await getTimeOnSite(feedbackId, site.getId());
    await site.setLocalSiteConfig(getSaveName(feedbackId), time);
}

const getLastSave = (site: CoreSite, feedbackId: number): Promise<number> =>
    site.getLocalSiteConfig(getSaveName(feedbackId), 0);

const getSaveName = (feedbackId: number): string => `AddonModFeedbackSaved${feedbackId}`;

function getTimeOnSite(feedbackId: number, siteId: string): Promise<number> {
    return AddonModFeedback.getCurrentCompletedTimeModified(feedbackId, {
        readingStrategy: ReadingStrategy.ONLY_NETWORK,
        siteId,
    });
}
