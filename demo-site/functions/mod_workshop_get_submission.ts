/*
 * Answers with one submission: getSubmissionFor finds it with its workshop, and describeSubmission
 * needs both to turn it into the record of the answer.
 */
import { defineFunction } from '../kit/function';
import { int, record, warnings } from '../kit/types';
import { describeSubmission, getSubmissionFor, submissionRecord } from '../kit/workshop';

export default defineFunction({
    parameters: { submissionid: int() },
    answer: { submission: record(submissionRecord), warnings: warnings() },
    run({ submissionid }, call) {
        const { submission, workshop } = getSubmissionFor(call, submissionid);

        return { submission: describeSubmission(call, workshop, submission), warnings: [] };
    },
});
