/*
 * Turns the raw marks of a quiz into grades on its own scale and into text. Input may be a number,
 * numeric text or nothing; it is parsed first, and rescaled grades then go through the same
 * formatting, unless plain number text is asked for.
 */
import { QUIZ_GRADE_METHODS } from '@core/site-protocol/quiz';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import { roundToDecimals } from '@core/services/utils/text/plain';
import type { QuizRecord } from '../types';

/** Whatever lies below is no grade: sites keep such numbers with rounding errors. */
const SMALLEST_GRADE = 0.000005;

/** How a grade is written: with the quiz's decimals, as plain number text, or with the decimals of question marks. */
export type GradeFormat = boolean | 'question';

type RawGrade = number | string | null | undefined;

const METHOD_TEXTS: Record<number, string> = {
    [QUIZ_GRADE_METHODS.HIGHEST]: 'addon.mod_quiz.gradehighest',
    [QUIZ_GRADE_METHODS.AVERAGE]: 'addon.mod_quiz.gradeaverage',
    [QUIZ_GRADE_METHODS.FIRST_ATTEMPT]: 'addon.mod_quiz.attemptfirst',
    [QUIZ_GRADE_METHODS.LAST_ATTEMPT]: 'addon.mod_quiz.attemptlast',
};

/**
 * A missing or unreadable grade and -1 both read as not yet graded, while 0 is a real grade and is
 * written as a number.
 */
export function formatGrade(grade: RawGrade, decimals = 0): string {
    const value = toNumber(grade);

    return value === undefined || value === -1
        ? Translate.instant('addon.mod_quiz.notyetgraded')
        : formatFloat(roundToDecimals(value, decimals));
}

export function rescaleGrade(rawGrade: RawGrade, quiz: QuizRecord, format: GradeFormat = true): string | undefined {
    const value = toNumber(rawGrade);
    if (value === undefined) {
        return undefined;
    }

    // Guards the division below: a quiz without marks gives 0. Otherwise 8 of 10 marks in a quiz
    // graded out of 100 give 8 * 100 / 10 = 80.
    const hasMarks = !!quiz.sumgrades && quiz.sumgrades >= SMALLEST_GRADE;
    const grade = hasMarks ? (value * (quiz.grade ?? 0)) / Number(quiz.sumgrades) : 0;
    if (format === 'question') {
        return formatGrade(grade, getGradeDecimals(quiz));
    }

    return format ? formatGrade(grade, quiz.decimalpoints ?? 1) : String(grade);
}

export function getGradeDecimals(quiz: QuizRecord): number {
    // Writes the default into the caller's record. -1 means that questions use the quiz's own
    // decimals, or 1 if it has none.
    quiz.questiondecimalpoints ??= -1;

    return quiz.questiondecimalpoints === -1 ? (quiz.decimalpoints ?? 1) : quiz.questiondecimalpoints;
}

export function getQuizGradeMethod(method?: number | string): string {
    const key = METHOD_TEXTS[parseInt(String(method), 10)];

    return key ? Translate.instant(key) : '';
}

export function quizHasGrades({ grade, sumgrades }: QuizRecord): boolean {
    // Missing values become NaN or 0 here, and both fail the comparison.
    return Number(grade) >= SMALLEST_GRADE && Number(sumgrades) >= SMALLEST_GRADE;
}

function toNumber(grade: RawGrade): number | undefined {
    const value = parseFloat(String(grade));

    return Number.isNaN(value) ? undefined : value;
}
