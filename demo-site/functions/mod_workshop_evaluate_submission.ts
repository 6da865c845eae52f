/*
 * Lets a teacher comment on a submission, publish it and override its grade, by changing the found
 * submission in place.
 */
import { invalidParameter, noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';
import { getSubmissionFor, teaches } from '../kit/workshop';

export default defineFunction({
    parameters: {
        submissionid: int(),
        feedbacktext: text().default(''),
        feedbackformat: int().default(1),
        published: bool().default(false),
        gradeover: text(/\d*/).default(''),
    },
    answer: { status: bool(), warnings: warnings() },
    run({ submissionid, feedbacktext, published, gradeover }, call) {
        const { submission, workshop } = getSubmissionFor(call, submissionid);

        if (!teaches(call, workshop)) {
            throw noPermission('mod/workshop:overridegrades');
        }
        // A workshop without a grade of its own has a maximum of 80.
        if (Number(gradeover) > (workshop.grade ?? 80)) {
            throw invalidParameter('gradeover is too high.');
        }
        // The override is kept in points, not as a percentage as for assessments. '0' overrides
        // with zero; '' removes the override and its author.
        Object.assign(submission, {
            feedback: feedbacktext,
            published,
            gradeover: gradeover ? Number(gradeover) : undefined,
            gradeoverby: gradeover ? call.user.id : undefined,
        });

        return { status: true, warnings: [] };
    },
});
