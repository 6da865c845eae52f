/*
 * Replaces title, text and attachments of the caller's own submission while the workshop is in its
 * submission phase. All checks come before the change, so a refused call leaves the submission as
 * it was.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { now } from '../kit/clock';
import { invalidParameter, noPermission, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';
import { getSubmissionFor, saveFiles } from '../kit/workshop';

export default defineFunction({
    parameters: {
        submissionid: int(),
        title: text(),
        content: text().default(''),
        contentformat: int().default(1),
        inlineattachmentsid: int().default(0),
        attachmentsid: int().default(0),
    },
    answer: { status: bool(), warnings: warnings() },
    run({ submissionid, title, content, attachmentsid }, call) {
        const { submission, workshop } = getSubmissionFor(call, submissionid);

        if (!title.trim()) {
            throw invalidParameter('A submission needs a title.');
        }
        // Holds for teachers as well: they may delete someone's submission, but not rewrite it.
        if (submission.user !== call.user.id) {
            throw noPermission('mod/workshop:submit');
        }
        if (workshop.phase !== AddonModWorkshopPhase.PHASE_SUBMISSION) {
            throw refusal('nopermissions', 'Submissions can not be changed in this phase of the workshop.');
        }
        // A call without content stores the default '', so the former text is lost unless it is
        // sent again.
        Object.assign(submission, { title, content, modified: now() });
        // Uses the same file area and id as when the submission was added.
        saveFiles(call, workshop, 'submission_attachment', submissionid, attachmentsid);

        return { status: true, warnings: [] };
    },
});
