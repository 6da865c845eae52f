import {
    LESSON_CLUSTERJUMP,
    LESSON_EOL,
    LESSON_NEXTPAGE,
    LESSON_PAGE_BRANCHTABLE,
    LESSON_PAGE_CLUSTER,
    LESSON_PAGE_ENDOFBRANCH,
    LESSON_PAGE_ENDOFCLUSTER,
    LESSON_PAGE_ESSAY,
    LESSON_PAGE_MATCHING,
    LESSON_PAGE_MULTICHOICE,
    LESSON_PAGE_NUMERICAL,
    LESSON_PAGE_SHORTANSWER,
    LESSON_PAGE_TRUEFALSE,
    LESSON_RANDOMBRANCH,
    LESSON_RANDOMPAGE,
    LESSON_UNSEENBRANCHPAGE,
} from '../../../src/core/site-protocol/lesson';
import type { Lesson, LessonAnswer, LessonPage, PageKind } from '../../content/activities/lesson';
import { missingRecord } from '../errors';

/** The site's number and name for each kind of page. */
export const PAGE_KINDS: Record<PageKind, { qtype: number; name: string }> = {
    content: { qtype: LESSON_PAGE_BRANCHTABLE, name: 'Content' },
    endofbranch: { qtype: LESSON_PAGE_ENDOFBRANCH, name: 'End of branch' },
    cluster: { qtype: LESSON_PAGE_CLUSTER, name: 'Cluster' },
    endofcluster: { qtype: LESSON_PAGE_ENDOFCLUSTER, name: 'End of cluster' },
    truefalse: { qtype: LESSON_PAGE_TRUEFALSE, name: 'True/false' },
    multichoice: { qtype: LESSON_PAGE_MULTICHOICE, name: 'Multichoice' },
    shortanswer: { qtype: LESSON_PAGE_SHORTANSWER, name: 'Short answer' },
    numerical: { qtype: LESSON_PAGE_NUMERICAL, name: 'Numerical' },
    matching: { qtype: LESSON_PAGE_MATCHING, name: 'Matching' },
    essay: { qtype: LESSON_PAGE_ESSAY, name: 'Essay' },
};

export const isQuestion = ({ kind }: LessonPage): boolean => PAGE_KINDS[kind].qtype < LESSON_PAGE_BRANCHTABLE;

/** Ids follow from the place of a page, counted from 1, and of an answer on it. */
export const getPageId = (lesson: Lesson, page: LessonPage): number =>
    lesson.id * 1000 + lesson.pages.indexOf(page) + 1;

export const getAnswerId = (lesson: Lesson, page: LessonPage, answer: LessonAnswer): number =>
    getPageId(lesson, page) * 10 + (page.answers ?? []).indexOf(answer) + 1;

export function findPage(lesson: Lesson, id: number): LessonPage {
    const page = lesson.pages[id - lesson.id * 1000 - 1];
    if (!page) {
        throw missingRecord('lesson_pages');
    }

    return page;
}

/** The jump as it is written in the site's records. */
export const getJump = (lesson: Lesson, { to = 0 }: LessonAnswer): number => (to > 0 ? lesson.id * 1000 + to : to);

/** Somebody on the way through a lesson. */
export interface Walker {
    lesson: Lesson;
    /** Ids of questions that were answered. */
    answered: Set<number>;
    /** Teachers see all pages one after the other. */
    teaches: boolean;
}

/** The id of the page that somebody comes to. Pages that only give the others an order are passed. */
export function walk(walker: Walker, page: LessonPage, jump: number): number {
    const { lesson, teaches } = walker;
    const { pages } = lesson;
    const place = pages.indexOf(page);
    const next = (): number => arrive(walker, pages[place + 1]);

    if (jump > 0) {
        return arrive(walker, findPage(lesson, jump));
    }

    switch (jump) {
        case LESSON_EOL:
            return LESSON_EOL;
        case LESSON_NEXTPAGE:
            return next();
        case LESSON_CLUSTERJUMP:
            return teaches ? next() : visitGroup(walker, place, 'cluster', ['endofcluster']);
        case LESSON_UNSEENBRANCHPAGE:
            return teaches ? next() : visitGroup(walker, place, 'content', ['endofbranch', 'endofcluster', 'content']);
        case LESSON_RANDOMPAGE:
            return getPageId(lesson, pages.filter(isQuestion)[0] ?? page);
        case LESSON_RANDOMBRANCH:
            return getPageId(lesson, pages.filter(({ kind }) => kind === 'content').at(-1) ?? page);
        default:
            return getPageId(lesson, page);
    }
}

function arrive(walker: Walker, page?: LessonPage): number {
    if (!page) {
        return LESSON_EOL;
    }

    switch (page.kind) {
        case 'cluster':
            return walk(walker, page, LESSON_CLUSTERJUMP);
        case 'endofcluster':
        case 'endofbranch':
            return walk(walker, page, getJump(walker.lesson, page.answers?.[0] ?? { text: '', to: LESSON_NEXTPAGE }));
        default:
            return getPageId(walker.lesson, page);
    }
}

/** A question that is still to be answered, the last ones first. Without one, what follows the group. */
function visitGroup(walker: Walker, place: number, start: PageKind, ends: PageKind[]): number {
    const { answered, lesson } = walker;
    const first = lesson.pages.findLastIndex(({ kind }, index) => index <= place && kind === start);
    const length = lesson.pages.slice(first + 1).findIndex(({ kind }) => ends.includes(kind));
    const last = length < 0 ? lesson.pages.length : first + 1 + length;
    const open = lesson.pages
        .slice(first + 1, last)
        .filter(page => isQuestion(page) && !answered.has(getPageId(lesson, page)));

    return open.length ? getPageId(lesson, open[open.length - 1]) : arrive(walker, lesson.pages[last]);
}
