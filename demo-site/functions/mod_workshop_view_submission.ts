/*
 * Looks the submission up for the caller and drops the result: a lookup that throws ends the call
 * before success is answered.
 */
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';
import { getSubmissionFor } from '../kit/workshop';

export default defineFunction({
    parameters: { submissionid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ submissionid }, call) {
        getSubmissionFor(call, submissionid);

        return { status: true, warnings: [] };
    },
});
