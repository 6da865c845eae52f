/*
 * Answers with one assessment: getAssessmentFor finds it with its workshop, and describeAssessment
 * needs both to turn it into the record of the answer.
 */
import { defineFunction } from '../kit/function';
import { int, record, warnings } from '../kit/types';
import { assessmentRecord, describeAssessment, getAssessmentFor } from '../kit/workshop';

export default defineFunction({
    parameters: { assessmentid: int() },
    answer: { assessment: record(assessmentRecord), warnings: warnings() },
    run({ assessmentid }, call) {
        const { assessment, workshop } = getAssessmentFor(call, assessmentid);

        return { assessment: describeAssessment(call, workshop, assessment), warnings: [] };
    },
});
