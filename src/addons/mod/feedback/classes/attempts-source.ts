/*
 * Pages through the responses to a feedback and puts the two kinds that arrive side by side into
 * one list, named ones first. Anonymous responses that come too early wait in a private buffer
 * from page to page, so pages have to be loaded in order, starting at 0. The feedback and its
 * groups are fetched by the first page load if nobody has set them before.
 */
import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { allPromises } from '@core/utils/promises';
import { AddonModFeedback } from '../services/feedback';
import { AddonModFeedbackHelper } from '../services/feedback-helper';
import type { FeedbackAttempt, FeedbackRecord } from '../services/types';

/** The responses to a feedback form, of one group. The list and the pages of its responses share it. */
export class AddonModFeedbackAttemptsSource extends CoreRoutedItemsManagerSource<FeedbackAttempt> {
    feedback?: FeedbackRecord;
    groupInfo?: ActivityGroupInfo;

    /** 0 for all participants. */
    selectedGroup = 0;
    identifiableTotal = 0;
    anonymousTotal = 0;

    /** Anonymous responses that were loaded, and follow once all with names are in the list. */
    private laterItems: FeedbackAttempt[] = [];

    constructor(
        readonly COURSE_ID: number,
        readonly CM_ID: number,
    ) {
        super();
    }

    static override getSourceId(courseId: number, cmId: number): string {
        return `feedback-attempts-${courseId}-${cmId}`;
    }

    override getItemPath({ id }: FeedbackAttempt): string {
        return String(id);
    }

    override getItemQueryParams(): Params {
        return { group: this.selectedGroup };
    }

    /**
     * The group is checked last because that takes the group info. A group chosen earlier may be
     * replaced here.
     */
    async loadFeedback(): Promise<void> {
        this.feedback = await AddonModFeedback.getFeedback(this.COURSE_ID, this.CM_ID);
        this.groupInfo = await CoreGroups.getActivityGroupInfo(this.CM_ID);
        this.selectedGroup = CoreGroups.validateGroupId(this.selectedGroup, this.groupInfo);
    }

    /**
     * Without a loaded feedback there is no id to find the analysis by, so just the group info is
     * dropped then.
     */
    async invalidateCache(): Promise<void> {
        await allPromises([
            CoreGroups.invalidateActivityGroupInfo(this.CM_ID),
            this.feedback && AddonModFeedback.invalidateResponsesAnalysisData(this.feedback.id),
        ]);
    }

    protected override async loadPageItems(
        page: number,
        before: FeedbackAttempt[],
    ): Promise<LoadedItemsPage<FeedbackAttempt>> {
        if (!this.feedback) {
            await this.loadFeedback();
        }

        const answer = await AddonModFeedbackHelper.getResponsesAnalysis(this.feedback!.id, {
            groupId: this.selectedGroup,
            page,
            cmId: this.CM_ID,
        });
        // Each page has the next responses of both kinds.
        const { attempts, totalattempts } = answer;
        // Page 0 ignores what is still waiting, as that belongs to an earlier run through the
        // list.
        const anonymous = [...(page ? this.laterItems : []), ...answer.anonattempts];
        const countNamed = before.filter(({ userid }) => userid).length + attempts.length;
        // An empty page of named responses ends the waiting even if the total promises more, or
        // the anonymous ones would never show. With 5 named in pages of two, the counts are 2, 4
        // and 5: the third page lets go of all anonymous ones gathered so far.
        const hasMoreNamed = attempts.length > 0 && countNamed < totalattempts;
        const items = hasMoreNamed ? attempts : [...attempts, ...anonymous];

        this.laterItems = hasMoreNamed ? anonymous : [];
        this.identifiableTotal = totalattempts;
        this.anonymousTotal = answer.totalanonattempts;

        // A page without items ends the list, so totals that are too high can't keep it loading
        // forever.
        return {
            items,
            hasMoreItems: items.length > 0 && before.length + items.length < totalattempts + answer.totalanonattempts,
        };
    }
}
