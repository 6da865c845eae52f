/*
 * Stores what the user does in a workshop and then tries to send it at once. Each function first
 * writes a row through `AddonModWorkshopOffline` and passes the row it gets back to `deliver`,
 * together with the outbox for that kind of work. The order matters: work that can't be sent now
 * is already on the device when the attempt fails. `deliver` also announces the change, whatever
 * the outcome.
 */
import type { Outbox } from '@core/classes/outbox/outbox';
import type { FileItem } from '@core/services/file-helper';
import { CoreEvents } from '@core/singletons/events';
import type {
    WorkshopAssessmentEvaluationRow,
    WorkshopSubmissionEvaluationRow,
    WorkshopSubmissionRow,
} from './database/workshop';
import { WORKSHOP_CHANGED } from './events';
import { ASSESSMENT_EVALUATIONS, ASSESSMENTS, SUBMISSION_EVALUATIONS, SUBMISSIONS } from './outboxes';
import { AddonModWorkshopOffline, type NewAssessment } from './workshop-offline';
import { AddonModWorkshopSync } from './workshop-sync';

// What people do in a workshop. All resolve with whether the site has it; if not, it gets it later. They reject when the site
// refuses it.

type New<Row> = Omit<Row, 'timemodified'>;

/** Hands in the user's own work, or changes it. @param files Nothing where the workshop takes none. */
export async function saveSubmission(
    submission: New<Omit<WorkshopSubmissionRow, 'action' | 'attachmentsid'>>,
    files: readonly FileItem[] | undefined,
    siteId: string,
): Promise<boolean> {
    // An id of 0 gives 'add', any other, such as 12, gives 'update'.
    const action = submission.submissionid ? 'update' : 'add';

    return deliver(
        SUBMISSIONS,
        await AddonModWorkshopOffline.saveSubmission({ ...submission, action }, files, siteId),
        siteId,
    );
}

export async function deleteSubmission(
    submission: New<Omit<WorkshopSubmissionRow, 'action' | 'attachmentsid' | 'content' | 'title'>>,
    siteId: string,
): Promise<boolean> {
    // The action is part of the table's key, so this row doesn't replace an 'add' or 'update' of
    // the same workshop. Title and content are only there to fill the columns.
    const row = { ...submission, action: 'delete', title: '', content: '' } as const;

    // A deletion has no list of files.
    return deliver(SUBMISSIONS, await AddonModWorkshopOffline.saveSubmission(row, undefined, siteId), siteId);
}

/** @param files Nothing where the workshop takes none. */
export async function saveAssessment(
    assessment: NewAssessment,
    files: readonly FileItem[] | undefined,
    siteId: string,
): Promise<boolean> {
    return deliver(ASSESSMENTS, await AddonModWorkshopOffline.saveAssessment(assessment, files, siteId), siteId);
}

export async function evaluateSubmission(
    evaluation: New<WorkshopSubmissionEvaluationRow>,
    siteId: string,
): Promise<boolean> {
    // Evaluations carry no files, so the row is all that has to be stored.
    const row = await AddonModWorkshopOffline.saveSubmissionEvaluation(evaluation, siteId);

    return deliver(SUBMISSION_EVALUATIONS, row, siteId);
}

export async function evaluateAssessment(
    evaluation: New<WorkshopAssessmentEvaluationRow>,
    siteId: string,
): Promise<boolean> {
    const row = await AddonModWorkshopOffline.saveAssessmentEvaluation(evaluation, siteId);

    return deliver(ASSESSMENT_EVALUATIONS, row, siteId);
}

async function deliver<Row extends { workshopid: number }>(
    outbox: Outbox<Row>,
    row: Row,
    siteId: string,
): Promise<boolean> {
    // The await keeps the `finally` block from running before the delivery has ended.
    try {
        return await AddonModWorkshopSync.deliver(outbox, row, siteId);
    } finally {
        // Also after a refusal, since the row was stored before and screens have to show it. The
        // error still reaches the caller.
        CoreEvents.trigger(WORKSHOP_CHANGED, { workshopId: row.workshopid }, siteId);
    }
}
