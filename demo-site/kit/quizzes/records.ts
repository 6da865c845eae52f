/*
 * Turns a quiz attempt and its questions into the records that the app receives, and declares the
 * shape of both. The attempt is a plain mapping of fields. The questions go through a chain: the
 * slots are numbered, narrowed to one page if asked, then rendered one by one and joined with
 * their state, marks and files. The review options decide how much about marks is revealed, and
 * the site setting hasOldQuestions leaves out some of the fields.
 */
import { QUIZ_MARK_LEVELS } from '../../../src/core/site-protocol/quiz';
import { getModuleId } from '../activities';
import type { Call } from '../call';
import { contextId } from '../contexts';
import { AnswerFiles } from '../questions/answer-files';
import { getStatus, renderQuestion, type ReviewOptions } from '../questions/render';
import { getLastStep, getMark, getMaxMark, getType, waitsForPrevious } from '../questions/slot';
import { getSequenceCheck } from '../questions/usage';
import { bool, file, float, int, list, record, text, type Value } from '../types';
import { getLayout, getSumOfMarks, type Attempt, type getQuizFor } from './attempts';
import { showsMarks } from './review';

export const attemptRecord = record({
    id: int(),
    quiz: int(),
    userid: int(),
    attempt: int(),
    uniqueid: int(),
    layout: text(),
    currentpage: int(),
    preview: int(),
    state: text(),
    timestart: int(),
    timefinish: int(),
    timemodified: int(),
    timemodifiedoffline: int(),
    timecheckstate: int().nullable(),
    sumgrades: float().nullable(),
});

/**
 * Without isMarkShown the sum is sent as null instead of being left out, because sumgrades is
 * declared nullable but not optional. The preview flag becomes 0 or 1, since the record wants an
 * integer.
 */
export const describeAttempt = (attempt: Attempt, isMarkShown = true): Value<typeof attemptRecord> => ({
    id: attempt.id,
    quiz: attempt.quiz,
    userid: attempt.user,
    attempt: attempt.attempt,
    uniqueid: attempt.uniqueid,
    layout: getLayout(attempt),
    currentpage: attempt.currentpage,
    preview: Number(attempt.preview),
    state: attempt.state,
    timestart: attempt.timestart,
    timefinish: attempt.timefinish,
    timemodified: attempt.timemodified,
    timemodifiedoffline: 0,
    timecheckstate: null,
    sumgrades: isMarkShown ? getSumOfMarks(attempt) : null,
});

/**
 * The field settings is both nullable and optional: it is missing when the site has old questions,
 * and null when the question's type has no settings to offer.
 */
export const questionRecord = record({
    slot: int(),
    type: text(),
    page: int(),
    questionnumber: text().optional(),
    number: int().optional(),
    html: text(),
    responsefileareas: list({ area: text(), files: list(file) }).optional(),
    sequencecheck: int(),
    lastactiontime: int(),
    hasautosavedstep: bool(),
    flagged: bool(),
    state: text().optional(),
    status: text().optional(),
    blockedbyprevious: bool().optional(),
    mark: text().optional(),
    maxmark: float().optional(),
    settings: text().nullable().optional(),
});

interface Settings {
    options: ReviewOptions;
    isReview: boolean;
    /** All pages unless given. */
    page?: number;
}

/** The questions of an attempt, or of one of its pages, as the app gets them. */
export function describeQuestions(
    call: Call,
    { quiz, attempt }: { quiz: ReturnType<typeof getQuizFor>; attempt: Attempt },
    { options, isReview, page }: Settings,
): Value<typeof questionRecord>[] {
    const moduleId = getModuleId('quiz', quiz.id);
    const textArea = `${contextId('module', moduleId)}/mod_quiz/questiontext/0`;
    // A negative value means that questions follow the quiz: with questiondecimalpoints at -1 and
    // decimalpoints at 2, a mark of 1.5 is sent as "1.50".
    const decimals = quiz.questiondecimalpoints < 0 ? quiz.decimalpoints : quiz.questiondecimalpoints;
    const isOld = !!call.site.settings.hasOldQuestions;
    let count = 0;

    // Numbers are given before the page filter, so they count through the whole attempt. A
    // description followed by two questions gives i, 1 and 2, and a page that holds just the last
    // one still says 2. Filtering first would start every page at 1. The filter compares with
    // undefined because page 0 is a page like the others.
    return attempt.slots
        .map(slot => ({ slot, number: slot.question.type === 'description' ? 'i' : String(++count) }))
        .filter(({ slot }) => page === undefined || slot.page === page)
        .map(({ slot, number }) => {
            // The whole list of slots is passed, not just those of the page, since the question
            // before this one may be on another page. In a review nothing is blocked.
            const isBlocked = !isReview && waitsForPrevious(attempt.slots, slot);
            const { settings, fileAreas } = getType(slot);
            const files = new AnswerFiles(call, moduleId, attempt.uniqueid, slot.slot);
            const mark = getMark(slot);
            const html = renderQuestion(slot, {
                ...{
                    call,
                    moduleId,
                    usage: attempt.uniqueid,
                    textArea,
                    options,
                    decimals,
                    isReview,
                    number,
                    isBlocked,
                    canRedo: quiz.canredoquestions && !isReview,
                },
            });

            // Spreading false adds no key, so these fields are absent instead of undefined. A
            // description has no number, as Number('i') would be NaN. The mark needs a level of at
            // least MARK_AND_MAX and a mark that isn't null, while maxmark needs just a level
            // above HIDDEN, so a level in between sends the maximum alone.
            return {
                slot: slot.slot,
                type: slot.question.type,
                page: slot.page,
                ...(!isOld && { questionnumber: number }),
                ...(number !== 'i' && { number: Number(number) }),
                html,
                ...(!isOld &&
                    fileAreas && {
                        responsefileareas: fileAreas.map(area => ({ area, files: files.describe(area) })),
                    }),
                sequencecheck: getSequenceCheck(slot),
                lastactiontime: getLastStep(slot).time,
                hasautosavedstep: !!slot.draft,
                flagged: false,
                state: getLastStep(slot).state,
                status: getStatus(slot, options),
                blockedbyprevious: isBlocked,
                ...(showsMarks(options) && mark !== null && { mark: mark.toFixed(decimals) }),
                ...(options.marks > QUIZ_MARK_LEVELS.HIDDEN && { maxmark: getMaxMark(slot) }),
                ...(!isOld && { settings: settings ? JSON.stringify(settings(slot.question)) : null }),
            };
        });
}
