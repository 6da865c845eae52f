/*
 * Lets a teacher weight an assessment, comment on it and override its grading grade, by changing
 * the found assessment in place.
 */
import { invalidParameter, noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';
import { getAssessmentFor, teaches } from '../kit/workshop';

export default defineFunction({
    parameters: {
        assessmentid: int(),
        feedbacktext: text().default(''),
        feedbackformat: int().default(1),
        weight: int().default(1),
        gradinggradeover: text(/\d*/).default(''),
    },
    answer: { status: bool(), warnings: warnings() },
    run({ assessmentid, feedbacktext, weight, gradinggradeover }, call) {
        const { assessment, workshop } = getAssessmentFor(call, assessmentid);

        if (!teaches(call, workshop)) {
            throw noPermission('mod/workshop:overridegrades');
        }
        // An empty text becomes 0 here and passes.
        if (Number(gradinggradeover) > workshop.gradinggrade) {
            throw invalidParameter('gradinggradeover is too high.');
        }
        // The override is stored as a percentage: '15' with a gradinggrade of 20 becomes 75. '0'
        // is a non-empty text and so a real override, while '' clears both the grade and who set
        // it.
        Object.assign(assessment, {
            feedbackreviewer: feedbacktext,
            weight,
            gradinggradeover: gradinggradeover ? (100 * Number(gradinggradeover)) / workshop.gradinggrade : undefined,
            gradinggradeoverby: gradinggradeover ? call.user.id : undefined,
        });

        return { status: true, warnings: [] };
    },
});
