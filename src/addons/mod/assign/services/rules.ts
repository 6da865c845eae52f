/*
 * Answers questions about an assignment from records that the caller passes in: which submission
 * counts, whether it can still be changed or handed in offline, and how states are coloured and
 * named. Nothing is fetched or kept here, but the answer of `isSubmissionOpen`, on which
 * `canSubmitOffline` builds, also depends on the clock.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { AddonModAssignGradingStates, AddonModAssignSubmissionStatusValues } from '@core/site-protocol/assign';
import type { AssignAttemptRecord, AssignRecord, AssignSubmissionRecord, AssignSubmissionStatusRecord } from './types';

type AssignRules = Pick<
    AssignRecord,
    | 'allowsubmissionsfromdate'
    | 'cutoffdate'
    | 'submissiondrafts'
    | 'teamsubmission'
    | 'preventsubmissionnotingroup'
    | 'blindmarking'
    | 'revealidentities'
>;

const { SUBMITTED, DRAFT, NEW, NO_ATTEMPT, NO_ONLINE_SUBMISSIONS, NO_SUBMISSION, GRADED_FOLLOWUP_SUBMIT } =
    AddonModAssignSubmissionStatusValues;
const { GRADED, NOT_GRADED, MARKING_WORKFLOW_STATE_RELEASED } = AddonModAssignGradingStates;

/** The submission that counts: with teams, that of the team. */
export function getSubmissionObjectFromAttempt(
    { teamsubmission }: Pick<AssignRules, 'teamsubmission'>,
    attempt?: Pick<AssignAttemptRecord, 'submission' | 'teamsubmission'>,
): AssignSubmissionRecord | undefined {
    return teamsubmission ? attempt?.teamsubmission : attempt?.submission;
}

/** Whether graders see ids in place of names. */
export function isBlindMarking({ blindmarking, revealidentities }: AssignRules): boolean {
    return !!blindmarking && !revealidentities;
}

export function isSubmissionOpen(assign?: AssignRules, status?: AssignSubmissionStatusRecord): boolean {
    if (!assign || !status || status.lastattempt?.locked) {
        return false;
    }

    const now = CoreTimeUtils.timestamp();
    // A cut-off date of 0 or none means no end, even with an extension. An extension can only
    // lengthen the time: with a cut-off of 1000 and an extension to 1500, 1500 is still open and
    // 1501 is not; an extension to 900 leaves 1000.
    const lastDate = assign.cutoffdate && Math.max(assign.cutoffdate, status.lastattempt?.extensionduedate ?? 0);
    if (now < (assign.allowsubmissionsfromdate ?? 0) || (lastDate && now > lastDate)) {
        return false;
    }

    // Without drafts, work that is already submitted stays open to changes.
    return !assign.submissiondrafts || getSubmissionObjectFromAttempt(assign, status.lastattempt)?.status !== SUBMITTED;
}

export function canSubmitOffline(assign: AssignRules, status: AssignSubmissionStatusRecord): boolean {
    const { submission, teamsubmission, submissiongroup } = status.lastattempt ?? {};

    if (!isSubmissionOpen(assign, status) || !(submission ?? teamsubmission)) {
        return false;
    }
    // Either record is enough to refuse here, whereas `isSubmissionOpen` looks only at the one
    // that counts.
    if (submission?.status === SUBMITTED || teamsubmission?.status === SUBMITTED) {
        return false;
    }
    if (teamsubmission && assign.preventsubmissionnotingroup && !submissiongroup) {
        return false;
    }

    return !!assign.submissiondrafts;
}

export function getSubmissionStatusColor(status: string): string {
    switch (status) {
        case SUBMITTED:
            return 'success';
        case DRAFT:
            return 'info';
        case NEW:
        case NO_ATTEMPT:
        case NO_ONLINE_SUBMISSIONS:
        case NO_SUBMISSION:
        case GRADED_FOLLOWUP_SUBMIT:
            return 'danger';
        default:
            return 'light';
    }
}

export function getSubmissionGradingStatusColor(status?: string): string {
    if (!status) {
        return '';
    }

    // Workflow states before the release count as not done, like any unknown status.
    return status === GRADED || status === MARKING_WORKFLOW_STATE_RELEASED ? 'success' : 'danger';
}

export function getSubmissionGradingStatusTranslationId(status?: string | null): string | undefined {
    if (!status) {
        return undefined;
    }

    switch (status) {
        case GRADED:
            return 'addon.mod_assign.graded';
        case NOT_GRADED:
            return 'addon.mod_assign.notgraded';
        // Spelled out because the short name above belongs to the submission statuses, not to the
        // grading ones.
        case AddonModAssignGradingStates.GRADED_FOLLOWUP_SUBMIT:
            return 'addon.mod_assign.gradedfollowupsubmit';
        default:
            // The status becomes the end of the key unchecked: "draft" gives
            // `addon.mod_assign.markingworkflowstatedraft`.
            return `addon.mod_assign.markingworkflowstate${status}`;
    }
}
