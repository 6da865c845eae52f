import type { Params } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { AddonModAssignGradingStates, AddonModAssignSubmissionStatusValues } from '@core/site-protocol/assign';
import { CoreEvents } from '@core/singletons/events';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonModAssign } from '../services/assign';
import { AddonModAssignHelper } from '../services/assign-helper';
import { AddonModAssignOffline } from '../services/assign-offline';
import { AddonModAssignSync, AddonModAssignSyncProvider } from '../services/assign-sync';
import type { AssignGivenGrade, AssignParticipantSubmission, AssignRecord, AssignSubmissions } from '../services/types';

/** Which submissions a list shows. */
export enum AddonModAssignListFilterName {
    ALL = '',
    NEED_GRADING = 'needgrading',
    DRAFT = 'draft',
    SUBMITTED = 'submitted',
}

export interface AssignListedSubmission extends AssignParticipantSubmission {
    needsGrading: boolean;

    /** Its grade waits on the device. */
    hasOfflineGrade: boolean;
}

/** Names the screen that has sent work itself, so that it doesn't follow its own news. */
export const SUBMISSION_LIST_CONTEXT = 'submission-list';

/** The submissions of an assignment, of one group and status. The list and the pages of its submissions share it. */
export class AddonModAssignSubmissionsSource extends CoreRoutedItemsManagerSource<AssignListedSubmission> {
    assign?: AssignRecord;

    /** 0 for all participants. */
    groupId = 0;
    groupInfo: ActivityGroupInfo = {
        groups: [],
        separateGroups: false,
        visibleGroups: false,
        defaultGroupId: 0,
        canAccessAllGroups: false,
    };
    submissionsData: AssignSubmissions = { canviewsubmissions: false };

    /** The submission that is open. It stays in the list, whatever becomes of it, so that one gets on to the next. */
    openSubmitId?: number;

    constructor(
        readonly COURSE_ID: number,
        readonly MODULE_ID: number,
        readonly SELECTED_STATUS?: string,
    ) {
        super();
    }

    static override getSourceId(courseId: number, moduleId: number, selectedStatus?: string): string {
        return `submissions-${courseId}-${moduleId}-${selectedStatus ?? '__empty__'}`;
    }

    override getItemPath({ submitid }: AssignListedSubmission): string {
        return String(submitid);
    }

    override getItemQueryParams({ blindid }: AssignListedSubmission): Params {
        return { blindId: blindid, groupId: this.groupId, selectedStatus: this.SELECTED_STATUS };
    }

    /** Reads the assignment and its submissions. Rejects for people who may not see all of them. */
    async loadAssignment(sync = false): Promise<void> {
        this.assign = await AddonModAssign.getAssignment(this.COURSE_ID, this.MODULE_ID);
        const { id, cmid } = this.assign;

        if (sync) {
            await this.sync(id);
        }

        this.submissionsData = await AddonModAssign.getSubmissions(id, { cmId: cmid });
        if (!this.submissionsData.canviewsubmissions) {
            throw new CoreError('Cannot view submissions.');
        }

        this.groupInfo = await ignoreErrors(CoreGroups.getActivityGroupInfo(cmid, false), this.groupInfo);
        this.groupId = CoreGroups.validateGroupId(this.groupId, this.groupInfo);
        await this.reload();
    }

    async invalidateCache(): Promise<void> {
        const id = this.assign?.id;

        await allPromises([
            AddonModAssign.invalidateAssignmentData(this.COURSE_ID),
            id && AddonModAssign.invalidateAllSubmissionData(id),
            id && AddonModAssign.invalidateAssignmentUserMappingsData(id),
            id && AddonModAssign.invalidateAssignmentGradesData(id),
            id && AddonModAssign.invalidateListParticipantsData(id),
        ]);
    }

    /** Has the list tell at once what a teacher has given. The site's own word on it follows. */
    showGrade({ applytoall, grade, isOnSite, userid, workflowstate }: AssignGivenGrade): void {
        const items = this.getItems() ?? [];
        const graded = items.find(({ submitid }) => submitid === userid);
        const { GRADED, NOT_GRADED } = AddonModAssignGradingStates;

        for (const item of items) {
            if (item !== graded && !(applytoall && item.groupid === graded?.groupid)) {
                continue;
            }
            item.hasOfflineGrade = !isOnSite;
            if (isOnSite) {
                item.gradingstatus = workflowstate || (grade < 0 ? NOT_GRADED : GRADED);
                item.needsGrading = item.status === AddonModAssignSubmissionStatusValues.SUBMITTED && !isGraded(item);
            }
        }
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<AssignListedSubmission>> {
        const { assign } = this;
        if (!assign) {
            return { items: [] };
        }

        const [submissions, grades, offlineGrades] = await Promise.all([
            AddonModAssignHelper.getSubmissionsUserData(assign, this.submissionsData.submissions, this.groupId, {
                cmId: assign.cmid,
            }),
            // One question for all: the status of each submission would tell as well.
            ignoreErrors(AddonModAssign.getAssignmentGrades(assign.id, { cmId: assign.cmid }), []),
            ignoreErrors(AddonModAssignOffline.getAssignSubmissionsGrade(assign.id), []),
        ]);
        const gradedTimes = new Map<number, number>();
        grades.forEach(({ userid, timemodified }) =>
            gradedTimes.set(userid, Math.max(timemodified, gradedTimes.get(userid) ?? 0)),
        );
        const waiting = new Set(offlineGrades.map(({ userid }) => userid));

        const items = await Promise.all(
            submissions.map(async submission => ({
                ...submission,
                needsGrading: await this.needsGrading(submission, gradedTimes, assign.id),
                hasOfflineGrade: waiting.has(submission.submitid),
            })),
        );

        return { items: items.filter(item => item.submitid === this.openSubmitId || this.isSelected(item)) };
    }

    private isSelected({ status, needsGrading }: AssignListedSubmission): boolean {
        switch (this.SELECTED_STATUS) {
            case undefined:
            case AddonModAssignListFilterName.ALL:
                return true;
            case AddonModAssignListFilterName.NEED_GRADING:
                return needsGrading;
            default:
                return status === this.SELECTED_STATUS;
        }
    }

    /** Also what was changed after it had been graded. */
    private async needsGrading(
        submission: AssignParticipantSubmission,
        gradedTimes: Map<number, number>,
        assignId: number,
    ): Promise<boolean> {
        const { status, userid, timemodified } = submission;

        if (status !== AddonModAssignSubmissionStatusValues.SUBMITTED) {
            return false;
        }
        if (!isGraded(submission)) {
            return true;
        }

        const gradedTime = userid && gradedTimes.get(userid);

        return gradedTime
            ? gradedTime < timemodified
            : ignoreErrors(AddonModAssign.needsSubmissionToBeGraded(submission, assignId), false);
    }

    /** A dead network doesn't hold up the list. */
    private async sync(assignId: number): Promise<void> {
        const result = await ignoreErrors(
            waitBriefly(AddonModAssignSync.syncAssign(assignId), CoreSites.getCurrentSite()),
        );

        if (result?.updated) {
            const { warnings, gradesBlocked } = result;

            CoreEvents.trigger(
                AddonModAssignSyncProvider.MANUAL_SYNCED,
                { assignId, warnings, gradesBlocked, context: SUBMISSION_LIST_CONTEXT },
                CoreSites.getCurrentSiteId(),
            );
        }
    }
}

/** Whether it has a grade that the student may know. It may have changed since. */
function isGraded({ gradingstatus }: AssignParticipantSubmission): boolean {
    const { GRADED, MARKING_WORKFLOW_STATE_RELEASED } = AddonModAssignGradingStates;

    return gradingstatus === GRADED || gradingstatus === MARKING_WORKFLOW_STATE_RELEASED;
}

/** Leads from one submission of the list to the next. */
export class AddonModAssignSubmissionSwipeItemsManager extends CoreSwipeNavigationItemsManager<
    AssignListedSubmission,
    AddonModAssignSubmissionsSource
> {}
