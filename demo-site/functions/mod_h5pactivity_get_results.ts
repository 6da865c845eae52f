/*
 * Returns chosen H5P attempts with the result of each question and the marks on its options. The
 * ids lead to stored attempts, the owner of each is checked, and then the stored answers are
 * reshaped into results. Nothing is stored along the way.
 */
import { h5pAttempts } from '../content/activities/h5pactivity';
import { defineFunction } from '../kit/function';
import { answerMark, attemptFields, describeAttempt, getH5PActivityFor, requireReviewer } from '../kit/h5p';
import { bool, int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { h5pactivityid: int(), attemptids: list(int()).default([]) },
    answer: {
        activityid: int(),
        attempts: list({
            ...attemptFields,
            results: list({
                id: int(),
                attemptid: int(),
                subcontent: text(),
                timecreated: int(),
                interactiontype: text(),
                description: text(),
                content: text().optional(),
                rawscore: int(),
                maxscore: int(),
                optionslabel: text().optional(),
                correctlabel: text().optional(),
                answerlabel: text().optional(),
                track: bool().optional(),
                options: list({
                    id: text(),
                    description: text(),
                    correctanswer: record(answerMark).optional(),
                    useranswer: record(answerMark).optional(),
                }).optional(),
            }).optional(),
        }),
        warnings: warnings(),
    },
    run({ h5pactivityid, attemptids }, call) {
        const activity = getH5PActivityFor(call, h5pactivityid);
        // Without ids the list is empty, and so is the answer; the caller's own attempts aren't
        // filled in.
        const attempts = attemptids.map(id => call.site.rows(h5pAttempts).get(id));
        // The user comes from the stored attempt, not from the parameters, so the check concerns
        // its real owner.
        attempts.forEach(({ user }) => requireReviewer(call, activity, user));

        // Result ids are built from the attempt and the position: the fourth answer of attempt 12
        // gets 12 * 100 + 3 = 1203. They stay distinct while an attempt has at most 100 answers.
        // An option with an expected text shows it as the correct answer; otherwise a correct
        // option is just checked, and a wrong one gets no correctanswer, since spreading false
        // adds nothing. useranswer appears only on chosen options, with either the correct or the
        // incorrect key set.
        return {
            activityid: activity.id,
            attempts: attempts.map(attempt => ({
                ...describeAttempt(attempt),
                results: attempt.answers.map(({ options, ...answer }, index) => ({
                    ...answer,
                    id: attempt.id * 100 + index,
                    attemptid: attempt.id,
                    subcontent: '',
                    timecreated: attempt.timecreated,
                    track: options.length > 0,
                    optionslabel: 'Choice',
                    correctlabel: 'Correct answer',
                    answerlabel: 'Attempt answer',
                    options: options.map(({ id, description, isCorrect, isChosen, expected, given }) => ({
                        id,
                        description,
                        ...(expected !== undefined
                            ? { correctanswer: { answer: expected } }
                            : isCorrect && { correctanswer: { checked: true } }),
                        ...(isChosen && { useranswer: { answer: given, [isCorrect ? 'correct' : 'incorrect']: true } }),
                    })),
                })),
            })),
            warnings: [],
        };
    },
});
