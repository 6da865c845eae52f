/*
 * Stores a reviewer's filled-in assessment form. The flat list of names and values is checked
 * against the fields that the workshop's aspects allow, then turned into one answer per aspect.
 * Reviewer, phase and form are checked before anything is written, and the grade in the reply is
 * computed from the stored answers.
 */
import {
    AddonModWorkshopOverallFeedbackMode,
    AddonModWorkshopPhase,
    getWorkshopFieldName,
} from '../../src/core/site-protocol/workshop';
import type { WorkshopAnswer } from '../content/activities/workshop';
import { now } from '../kit/clock';
import { invalidParameter, noPermission, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';
import { getAssessmentFor, getPercentage, saveFiles } from '../kit/workshop';

/**
 * Fields that occur once in a form.
 */
const OVERALL = ['nodims', 'feedbackauthor', 'feedbackauthorformat', 'feedbackauthorattachmentsid'];
/**
 * Fields that occur once per aspect, under a name made from the index.
 */
const FIELDS = ['dimensionid', 'gradeid', 'grade', 'peercomment', 'peercommentformat', 'chosenlevelid'];

export default defineFunction({
    parameters: { assessmentid: int(), data: list({ name: text(), value: text() }) },
    answer: { status: bool(), rawgrade: text().optional(), warnings: warnings() },
    run({ assessmentid, data }, call) {
        const { assessment, workshop } = getAssessmentFor(call, assessmentid);
        const { aspects, feedbackmode, strategy } = workshop;
        // If a name is sent twice, its last value counts.
        const values = new Map(data.map(({ name, value }) => [name, value]));
        // With 3 aspects, 4 + 3 × 6 = 22 names are allowed.
        const known = new Set([
            ...OVERALL,
            ...aspects.flatMap((_, index) => FIELDS.map(name => getWorkshopFieldName(name, index))),
        ]);
        const unknown = data.find(({ name }) => !known.has(name));

        if (assessment.reviewer !== call.user.id) {
            throw noPermission('mod/workshop:peerassess');
        }
        if (workshop.phase !== AddonModWorkshopPhase.PHASE_ASSESSMENT) {
            throw refusal('assessmentnotallowed', 'This workshop takes no assessments any more.');
        }
        // A missing nodims becomes NaN, which equals no count, and so is refused too.
        if (unknown || Number(values.get('nodims')) !== aspects.length) {
            throw invalidParameter(`The form doesn't fit: ${unknown?.name ?? 'nodims'}`);
        }
        if (feedbackmode === AddonModWorkshopOverallFeedbackMode.ENABLED_REQUIRED && !values.get('feedbackauthor')) {
            throw invalidParameter('feedbackauthor is required.');
        }

        // An error thrown inside the map comes before the assignment, so the earlier answers
        // survive an incomplete form.
        assessment.answers = aspects.map((_, index): WorkshopAnswer => {
            const get = (name: string): string => values.get(getWorkshopFieldName(name, index)) ?? '';
            const needed = {
                accumulative: 'grade',
                comments: 'peercomment',
                numerrors: 'grade',
                rubric: 'chosenlevelid',
                stars: 'grade',
            };

            // The aspect at index 0 has to carry dimensionid '1'. The values are texts, so a grade
            // of '0' counts as given, while an empty one doesn't.
            if (get('dimensionid') !== String(index + 1) || !get(needed[strategy])) {
                throw invalidParameter(`${needed[strategy]} of ${index + 1} is required.`);
            }

            // A rubric answer holds just the chosen level; the others hold a comment, which may be
            // empty except for the strategy comments, where it stands without a grade.
            return strategy === 'rubric'
                ? { level: Number(get('chosenlevelid')) }
                : { comment: get('peercomment'), ...(strategy !== 'comments' && { grade: Number(get('grade')) }) };
        });
        assessment.feedback = values.get('feedbackauthor') ?? '';
        assessment.modified = now();
        saveFiles(
            call,
            workshop,
            'overallfeedback_attachment',
            assessmentid,
            Number(values.get('feedbackauthorattachmentsid') ?? 0),
        );

        // Has to follow the assignment of the answers, as the percentage is taken from the
        // assessment.
        return { status: true, rawgrade: String(getPercentage(workshop, assessment)), warnings: [] };
    },
});
