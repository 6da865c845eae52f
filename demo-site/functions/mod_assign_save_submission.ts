/*
 * Stores text, files or a place as the caller's submission. The checks all come before
 * getSubmission and the writes, so a refusal leaves the submission as it was and is reported as a
 * warning; success is an empty list.
 */
import { AddonModAssignSubmissionStatusValues } from '../../src/core/site-protocol/assign';
import { ASSIGN_AREAS, getArea, getAssignmentFor, getLock, getSubmission, warn } from '../kit/assign';
import { now } from '../kit/clock';
import { getDraftFiles, saveDraftFiles } from '../kit/drafts';
import { defineFunction } from '../kit/function';
import { int, record, text, warningList } from '../kit/types';

const REFUSED = 'couldnotsavesubmission';

export default defineFunction({
    parameters: {
        assignmentid: int(),
        plugindata: record({
            onlinetext_editor: record({ text: text(), format: int(), itemid: int() }).optional(),
            files_filemanager: int().optional(),
            place: text().optional(),
        }),
    },
    answer: warningList(),
    run({ assignmentid, plugindata }, call) {
        const { site, user } = call;
        const assignment = getAssignmentFor(call, assignmentid);
        // An assignment without `accepts` takes text and up to 3 files, but no place.
        // `accepts.files` is a number, so 0 refuses files just as leaving it out does.
        const { accepts = { text: true, files: 3 }, submissiondrafts } = assignment;
        const { onlinetext_editor: editor, files_filemanager: draftId, place } = plugindata;
        const refuse = (message: string) => warn(assignment, REFUSED, message);
        const lock = getLock(site, assignment, user);

        if (lock) {
            return refuse(lock);
        }
        // The draft id is compared with undefined because 0 also counts as sent.
        if ((editor && !accepts.text) || (draftId !== undefined && !accepts.files) || (place && !accepts.place)) {
            return refuse('This assignment does not accept that.');
        }
        // With a maximum of 3, a draft area holding 4 files is refused here.
        if (draftId && getDraftFiles(site, user, draftId).length > (accepts.files ?? 0)) {
            return refuse('Too many files.');
        }
        if (!editor && draftId === undefined && place === undefined) {
            return refuse('Nothing was submitted');
        }

        const submission = getSubmission(site, assignment, user);

        if (editor) {
            submission.text = editor.text;
            // Also an area that doesn't exist takes the place of the text's files.
            saveDraftFiles(site, user, editor.itemid, getArea(assignment, ASSIGN_AREAS.TEXT, submission.id));
        }
        if (draftId !== undefined) {
            saveDraftFiles(site, user, draftId, getArea(assignment, ASSIGN_AREAS.FILES, submission.id));
        }

        // A place that wasn't sent keeps the former one, while an empty string replaces it.
        submission.place = place ?? submission.place;

        // With drafts enabled, saving leaves the work a draft until mod_assign_submit_for_grading
        // sets it to submitted; otherwise saving submits at once.
        const { DRAFT, SUBMITTED } = AddonModAssignSubmissionStatusValues;
        Object.assign(submission, { status: submissiondrafts ? DRAFT : SUBMITTED, timemodified: now() });

        return [];
    },
});
