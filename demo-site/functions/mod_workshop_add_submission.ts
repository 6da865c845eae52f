/*
 * Stores the caller's own submission to a workshop, then its attachments. The checks for title,
 * phase and earlier work come before the first write, so a refused call leaves no row.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { workshopSubmissions } from '../content/activities/workshop';
import { now } from '../kit/clock';
import { invalidParameter, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';
import { getOwnSubmission, getWorkshopFor, saveFiles, submits } from '../kit/workshop';

export default defineFunction({
    parameters: {
        workshopid: int(),
        title: text(),
        content: text().default(''),
        contentformat: int().default(1),
        inlineattachmentsid: int().default(0),
        attachmentsid: int().default(0),
    },
    answer: { status: bool(), submissionid: int().optional(), warnings: warnings() },
    run({ workshopid, title, content, attachmentsid }, call) {
        const workshop = getWorkshopFor(call, workshopid);

        // A title of nothing but white space is refused, though a good one is stored untrimmed.
        if (!title.trim()) {
            throw invalidParameter('A submission needs a title.');
        }
        // Both are needed: the submission phase, and a caller for whom submits holds.
        if (workshop.phase !== AddonModWorkshopPhase.PHASE_SUBMISSION || !submits(call, workshop)) {
            throw refusal('nopermissions', 'Submissions are not accepted in this phase of the workshop.');
        }
        // Keeps it to one submission per person; later changes go through
        // mod_workshop_update_submission.
        if (getOwnSubmission(call, workshop)) {
            throw refusal('nopermissions', 'You have submitted your work already.');
        }

        // The row has to come first, as its new id is what the attachments are saved under.
        const { id } = call.site.rows(workshopSubmissions).add({
            workshop: workshopid,
            user: call.user.id,
            ...{ title, content },
            ...{ created: now(), modified: now() },
        });
        saveFiles(call, workshop, 'submission_attachment', id, attachmentsid);

        return { status: true, submissionid: id, warnings: [] };
    },
});
