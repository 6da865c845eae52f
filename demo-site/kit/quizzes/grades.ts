/*
 * Works out a learner's grade from the attempts at a quiz and stores it in the gradebook. Marks
 * are first reduced to one number by the quiz's method, then scaled to its highest grade. An
 * attempt must already be finished when the gradebook is updated, or its marks don't count yet.
 */
import { QUIZ_GRADE_METHODS } from '../../../src/core/site-protocol/quiz';
import { quizzes, withDefaults, type Quiz } from '../../content/activities/quiz';
import { grades } from '../../content/grades';
import type { Site } from '../../site';
import { getModuleId } from '../activities';
import { now } from '../clock';
import { type Attempt, attempts, getHighestSum, getSumOfMarks } from './attempts';

/** Which of the attempts counts. */
const METHODS: Record<number, (marks: number[]) => number> = {
    // These methods need at least one mark: the maximum of none would be -Infinity, and the
    // average NaN.
    [QUIZ_GRADE_METHODS.HIGHEST]: marks => Math.max(...marks),
    [QUIZ_GRADE_METHODS.AVERAGE]: marks => marks.reduce((sum, mark) => sum + mark, 0) / marks.length,
    [QUIZ_GRADE_METHODS.FIRST_ATTEMPT]: marks => marks[0],
    [QUIZ_GRADE_METHODS.LAST_ATTEMPT]: marks => marks[marks.length - 1],
};

/** Somebody's grade at a quiz, of the quiz's highest one. */
export function getBestGrade(site: Site, quiz: Quiz, userId: number): number | null {
    // Previews are left out, and so are attempts whose marks are null because they are unfinished
    // or wait for a teacher.
    const marks = site
        .rows(attempts)
        .where({ quiz: quiz.id, user: userId })
        .filter(({ preview }) => !preview)
        .map(getSumOfMarks)
        .filter(mark => mark !== null);

    return marks.length ? toGrade(quiz, METHODS[withDefaults(quiz).grademethod](marks)) : null;
}

export function toGrade(quiz: Quiz, mark: number): number {
    const highest = getHighestSum(quiz);

    // 6 of 8 marks in a quiz graded out of 10 give 7.5. Without any marks to reach, 0 avoids a
    // division by zero.
    return highest ? (mark / highest) * withDefaults(quiz).grade : 0;
}

/** Brings an attempt's marks into the gradebook. */
export function updateGrade(site: Site, { quiz: quizId, user, preview }: Attempt): void {
    const quiz = site.rows(quizzes).get(quizId);
    const cmid = getModuleId('quiz', quizId);
    const grade = getBestGrade(site, quiz, user);

    if (!preview && grade !== null && quiz.grade) {
        site.rows(grades).put({ cmid, user }, { cmid, user, grade, feedback: '', timemodified: now() });
    }
}
