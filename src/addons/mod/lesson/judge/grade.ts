import { LESSON_PAGE_ESSAY } from '@core/site-protocol/lesson';
import type { LessonPageAnswer, LessonPagesIndex, LessonQuestionAttempt, LessonRecord } from '../services/types';

/** The result of an attempt. */
export interface LessonGrade {
    /** Questions that were answered, and how often in all. */
    nquestions: number;
    attempts: number;

    /** Points, or correct answers. */
    earned: number;

    /** The most that was possible so far. */
    total: number;

    /** Essays that a teacher has to read, and what they are worth. */
    nmanual: number;
    manualpoints: number;

    /** 0 to 100. */
    grade: number;
}

export type GradedAttempt = Pick<LessonQuestionAttempt, 'answerid' | 'correct' | 'pageid' | 'useranswer'>;

/** @param answers Those of the answered pages, which only lessons with points of their own need. */
export function gradeAttempts(
    lesson: Pick<LessonRecord, 'custom' | 'maxattempts' | 'minquestions'>,
    attempts: readonly GradedAttempt[],
    pages: LessonPagesIndex,
    answers: ReadonlyMap<number, readonly LessonPageAnswer[]>,
): LessonGrade {
    const tries = new Map<number, GradedAttempt[]>();
    for (const attempt of attempts) {
        tries.set(attempt.pageid, [...(tries.get(attempt.pageid) ?? []), attempt]);
    }

    const result = { nquestions: tries.size, attempts: 0, earned: 0, total: 0, nmanual: 0, manualpoints: 0 };

    for (const [pageId, all] of tries) {
        const counted = lesson.maxattempts ? all.slice(0, lesson.maxattempts) : all;
        const last = counted[counted.length - 1];
        const points = answers.get(pageId) ?? [];
        const isEssay = pages.get(pageId)?.qtype === LESSON_PAGE_ESSAY;
        const getScore = (id: number): number => points.find(answer => answer.id === id)?.score ?? 0;

        result.attempts += counted.length;
        if (lesson.custom) {
            result.earned += isEssay ? readEssayScore(last) : getScore(last.answerid);
            result.total += Math.max(0, ...points.map(({ score = 0 }) => score));
        } else {
            result.earned += counted.filter(({ correct }) => correct).length;
        }
        if (isEssay) {
            result.nmanual++;
            result.manualpoints += lesson.custom ? getScore(last.answerid) : 1;
        }
    }

    if (!lesson.custom) {
        // Questions that are still missing count as wrong.
        result.total = result.attempts + (tries.size ? Math.max(0, (lesson.minquestions ?? 0) - tries.size) : 0);
    }

    return { ...result, grade: result.total ? round((100 * result.earned) / result.total, 5) : 0 };
}

export function round(value: number, digits: number): number {
    return Number(value.toFixed(digits));
}

/** Teachers give it later. */
function readEssayScore({ useranswer }: GradedAttempt): number {
    try {
        return Number((JSON.parse(useranswer ?? '') as { score?: number }).score) || 0;
    } catch {
        return 0;
    }
}
