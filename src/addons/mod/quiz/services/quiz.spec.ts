/*
 * Checks how the quiz service reads the site's records: grades, due dates, page layouts, and which
 * question types stand in the way of an attempt. Each test builds small partial records, hands
 * them to the service and compares plain results, so no test depends on another. Answers go
 * through the offline service instead, which splits them by question and must join them again
 * without loss.
 */
import type { AttemptQuestion } from '@core/features/question/services/types';
import { QUIZ_ATTEMPT_STATES, QUIZ_GRADE_METHODS } from '@core/site-protocol/quiz';
import { useApp } from '../../../../testing/unit/app';
import { AddonModQuiz } from './quiz';
import { AddonModQuizOffline } from './quiz-offline';
import type { QuizAttempt, QuizRecord } from './types';

const { IN_PROGRESS, OVERDUE, FINISHED } = QUIZ_ATTEMPT_STATES;

describe("What a quiz's records mean", () => {
    useApp();

    // The cast lets a test name only the fields that its result depends on; the others are
    // undefined at run time.
    const makeQuiz = (quiz: Partial<QuizRecord>): QuizRecord => quiz as QuizRecord;
    const makeAttempt = (attempt: Partial<QuizAttempt>): QuizAttempt => ({ id: 1, ...attempt });

    test('Grades are written out of the highest grade, and marks that nobody has given are no zero', () => {
        const quiz = makeQuiz({ grade: 10, sumgrades: 20, decimalpoints: 2 });

        expect(AddonModQuiz.formatGrade(7.456, 2)).toBe('7.46');
        expect(AddonModQuiz.formatGrade(null, 2)).toBe(AddonModQuiz.formatGrade(-1, 2));
        // Raw marks are scaled by grade / sumgrades: 5 * 10 / 20 = 2.5.
        expect(AddonModQuiz.rescaleGrade('5', quiz)).toBe('2.5');
        expect(AddonModQuiz.rescaleGrade('5', quiz, false)).toBe('2.5');
        expect(AddonModQuiz.rescaleGrade(null, quiz)).toBeUndefined();
        // A sum of marks this close to zero counts as none. Plain division would give 50,000,000.
        expect(AddonModQuiz.rescaleGrade(5, { ...quiz, sumgrades: 0.000001 }, false)).toBe('0');
        expect(AddonModQuiz.getGradeDecimals(quiz)).toBe(2);
        expect(AddonModQuiz.getQuizGradeMethod(String(QUIZ_GRADE_METHODS.HIGHEST))).toBeTruthy();
        expect(AddonModQuiz.getQuizGradeMethod()).toBe('');
    });

    test.each<[string, Partial<QuizRecord>, Partial<QuizAttempt>, number]>([
        ['at its limit', { timelimit: 600, timeclose: 2000 }, { state: IN_PROGRESS, timestart: 1000 }, 1600],
        ['when the quiz closes', { timelimit: 600, timeclose: 1500 }, { state: IN_PROGRESS, timestart: 1000 }, 1500],
        ['after its grace', { timelimit: 500, graceperiod: 60 }, { state: OVERDUE, timestart: 1000 }, 1560],
        ['never', {}, { state: IN_PROGRESS, timestart: 1000 }, 0],
        ['never when it is over', { timelimit: 600 }, { state: FINISHED, timestart: 1000 }, 0],
    ])('An attempt has to be handed in %s', (_, quiz, attempt, seconds) => {
        // The table is in seconds and the result in milliseconds. The earlier end wins: 1000 + 600
        // = 1600 comes before a close at 2000 but after one at 1500. Overdue adds the grace: 1000
        // + 500 + 60 = 1560.
        expect(AddonModQuiz.getAttemptDueDate(makeQuiz(quiz), makeAttempt(attempt))).toBe(seconds * 1000);
    });

    test('No automatic save is planned for after the end', () => {
        const quiz = makeQuiz({ timelimit: 600, autosaveperiod: 60 });
        // Starting 600 seconds ago, plus the argument, leaves just that many seconds of the time
        // limit. 30 and 90 lie well to either side of the 60-second save period, so rounding can't
        // change the outcome.
        const endsIn = (seconds: number) =>
            makeAttempt({ state: IN_PROGRESS, timestart: Math.round(Date.now() / 1000) - 600 + seconds });

        expect(AddonModQuiz.isAttemptTimeNearlyOver(quiz, endsIn(30))).toBe(true);
        expect(AddonModQuiz.isAttemptTimeNearlyOver(quiz, endsIn(90))).toBe(false);
    });

    test('Pages are found by their breaks', () => {
        expect(AddonModQuiz.getPagesFromLayout('1,2,0,3,0')).toEqual([0, 1]);
        // A page counts only once a 0 closes it, so a layout without breaks has no pages.
        expect(AddonModQuiz.getPagesFromLayout('1,2,3')).toEqual([]);
        expect(AddonModQuiz.getPagesFromLayout('')).toEqual([]);
        // The 10 is a slot, not a break, so entries must be compared whole. Slot 3 is on page 1
        // and slot 10 on page 2.
        expect(AddonModQuiz.getPagesFromLayoutAndQuestions('1,2,0,3,0,10,0', { 3: {}, 10: {} })).toEqual([1, 2]);
    });

    test('Answers are sorted by question, and put together again', () => {
        // Slots 1 and 12 begin alike, and one name has a second underscore: only the part up to
        // the first one is the prefix.
        const answers = { 'q8:1_:sequencecheck': '2', 'q8:1_sub1_answer': 'a', 'q8:12_answer': true };
        const classified = AddonModQuizOffline.classifyAnswersInQuestions(answers);

        expect(classified).toEqual({
            1: { prefix: 'q8:1_', answers: { ':sequencecheck': '2', sub1_answer: 'a' } },
            12: { prefix: 'q8:12_', answers: { answer: true } },
        });
        expect(AddonModQuizOffline.extractAnswersFromQuestions(classified)).toEqual(answers);
    });

    test('Random questions are no reason not to take a quiz', () => {
        expect(AddonModQuiz.getUnsupportedQuestions(['random', 'crossword'])).toEqual(['crossword']);
        expect(
            AddonModQuiz.getPreventSubmitMessages([{ slot: 4, type: 'crossword' } as AttemptQuestion]),
        ).toMatchObject([expect.stringContaining('crossword')]);
    });
});
