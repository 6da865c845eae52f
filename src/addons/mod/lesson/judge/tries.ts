import { LESSON_NEXTPAGE, TYPE_QUESTION } from '@core/site-protocol/lesson';
import type { LessonPageFields, LessonPossibleJumps, LessonRecord } from '../services/types';
import { type CheckedAnswer, checkAnswer, type JudgedPage } from './answers';
import { findNextPage } from './jumps';

/** What has been done so far in an attempt. */
export interface TriedPage extends JudgedPage {
    lesson: Pick<LessonRecord, 'custom' | 'maxattempts'>;
    jumps: LessonPossibleJumps;

    /** Answers that were given to this question before. */
    tries: number;

    /** Pages whose questions were answered. */
    answered: ReadonlySet<number>;
}

export interface JudgedAnswer extends CheckedAnswer {
    /** The page that comes next, or the end of the lesson. */
    newpageid: number;

    /** Whether it counts as a try. */
    isRecorded: boolean;
    attemptsremaining?: number;
    maxattemptsreached: boolean;
}

/** Judges a page that somebody leaves, and finds the next one. */
export function judgePage(tried: TriedPage, fields: LessonPageFields): JudgedAnswer {
    const { page, pages, jumps, tries } = tried;
    const maximum = tried.lesson.maxattempts ?? 0;
    const answered = new Set([...tried.answered, page.id]);
    const go = (jump: number): number => findNextPage(page.id, jump, jumps, pages, answered);
    const check = checkAnswer(tried, fields);
    const result = { ...check, isRecorded: !check.noanswer, maxattemptsreached: false };

    if (page.type !== TYPE_QUESTION) {
        return { ...result, newpageid: go(Number(fields.jumpto ?? 0)) };
    }
    if (check.noanswer) {
        return { ...result, newpageid: page.id };
    }
    if (maximum && tries >= maximum) {
        // It is told before, and only who went back comes here.
        return {
            ...result,
            correctanswer: false,
            isRecorded: false,
            maxattemptsreached: true,
            newpageid: go(LESSON_NEXTPAGE),
        };
    }
    if (check.correctanswer || check.newpageid || !maximum) {
        return { ...result, newpageid: go(check.newpageid) };
    }

    const left = maximum - tries - 1;

    return left
        ? { ...result, attemptsremaining: left, newpageid: page.id }
        : // With a single try there is nothing to tell.
          { ...result, maxattemptsreached: maximum > 1, newpageid: go(LESSON_NEXTPAGE) };
}
