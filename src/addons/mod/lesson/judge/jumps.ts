import { CoreInternalError } from '@core/classes/errors/internalerror';
import {
    LESSON_CLUSTERJUMP,
    LESSON_EOL,
    LESSON_NEXTPAGE,
    LESSON_PAGE_BRANCHTABLE,
    LESSON_PAGE_CLUSTER,
    LESSON_PAGE_ENDOFBRANCH,
    LESSON_PAGE_ENDOFCLUSTER,
    LESSON_RANDOMPAGE,
    LESSON_UNSEENBRANCHPAGE,
    TYPE_QUESTION,
} from '@core/site-protocol/lesson';
import type { LessonPage, LessonPagesIndex, LessonPossibleJumps } from '../services/types';

// Where the pages of a lesson lead to. Like all files beside it, it knows neither the screen nor the site: the rules alone.

const FORWARD = [LESSON_NEXTPAGE, LESSON_UNSEENBRANCHPAGE, LESSON_RANDOMPAGE, LESSON_CLUSTERJUMP, LESSON_EOL];
const GROUP_STARTS = [LESSON_PAGE_BRANCHTABLE, LESSON_PAGE_CLUSTER];
const GROUP_ENDS = [LESSON_PAGE_ENDOFBRANCH, LESSON_PAGE_ENDOFCLUSTER];

export function createPagesIndex(entries: readonly { page: LessonPage }[]): LessonPagesIndex {
    return new Map(entries.map(({ page }) => [page.id, page]));
}

/** The page as the lesson has it. A lesson that names a page without having it can't be played. */
export function getPage(pages: LessonPagesIndex, id: number): LessonPage {
    const page = pages.get(id);
    if (!page) {
        throw new CoreInternalError(`The lesson has no page ${id}.`);
    }

    return page;
}

/** Those behind a page, in their order. */
export function getPagesAfter(pages: LessonPagesIndex, id: number): LessonPage[] {
    const after = new Set<LessonPage>();

    for (let next = getPage(pages, id).nextpageid; next; next = getPage(pages, next).nextpageid) {
        const page = getPage(pages, next);
        if (after.has(page)) {
            break;
        }
        after.add(page);
    }

    return [...after];
}

/** The pages behind one, up to the first of the given types. */
export function getSubpagesOf(pages: LessonPagesIndex, id: number, ends: readonly number[]): LessonPage[] {
    const after = getPagesAfter(pages, id);
    const end = after.findIndex(({ qtype }) => ends.includes(qtype));

    return end < 0 ? after : after.slice(0, end);
}

/** The page that a jump leads to, or the end of the lesson. */
export function getNewPageId(pageId: number, jump: number, jumps: LessonPossibleJumps): number {
    return jumps[pageId]?.[jump]?.calculatedjump ?? (jump || pageId);
}

/** Whether an answer with this jump is right, in lessons whose answers have no points. */
export function jumptoIsCorrect(pageId: number, jump: number, pages: LessonPagesIndex): boolean {
    return FORWARD.includes(jump) || (jump > 0 && getPagesAfter(pages, pageId).some(({ id }) => id === jump));
}

/**
 * Like `getNewPageId`, but takes into account the questions that were answered after the site calculated the jumps: the
 * question that the site chose from a cluster or branch may be answered by now.
 *
 * @param passed Pages that this jump has already led through. Clusters can lead to each other in a circle.
 */
export function findNextPage(
    pageId: number,
    jump: number,
    jumps: LessonPossibleJumps,
    pages: LessonPagesIndex,
    answered: ReadonlySet<number>,
    passed: readonly number[] = [],
): number {
    const next = getNewPageId(pageId, jump, jumps);
    if ((next > 0 && !answered.has(next)) || passed.includes(pageId)) {
        return next;
    }

    const follow = (from: LessonPage, ownJump: number): number =>
        findNextPage(from.id, ownJump, jumps, pages, answered, [...passed, pageId]);
    const leaveGroup = (end: LessonPage): number | undefined => {
        const [way] = Object.values(jumps[end.id] ?? {});

        return way && follow(end, way.jumpto);
    };

    if ([LESSON_CLUSTERJUMP, LESSON_UNSEENBRANCHPAGE].includes(jump)) {
        const { questions, end } = findGroup(pages, pageId);
        const unanswered = questions.find(({ id }) => !answered.has(id));

        return unanswered?.id ?? (end ? (leaveGroup(end) ?? (end.nextpageid || LESSON_EOL)) : LESSON_EOL);
    }

    // The pages that start a cluster or end a group are never shown: the jump continues from there.
    const target = pages.get(jump === LESSON_NEXTPAGE ? getPage(pages, pageId).nextpageid : jump);
    if (target?.qtype === LESSON_PAGE_CLUSTER) {
        return follow(target, LESSON_CLUSTERJUMP);
    }

    return target && GROUP_ENDS.includes(target.qtype) ? (leaveGroup(target) ?? next) : next;
}

/** The questions of the cluster or branch that a page belongs to, and the page that closes it. */
function findGroup(pages: LessonPagesIndex, pageId: number): { questions: LessonPage[]; end?: LessonPage } {
    const before = new Map([...pages.values()].map(page => [page.nextpageid, page]));
    let start = getPage(pages, pageId);

    for (const passed = new Set<LessonPage>(); !GROUP_STARTS.includes(start.qtype) && !passed.has(start);) {
        passed.add(start);
        start = before.get(start.id) ?? start;
    }

    const after = getPagesAfter(pages, start.id);
    const isCluster = start.qtype === LESSON_PAGE_CLUSTER;
    const ends = isCluster ? [LESSON_PAGE_ENDOFCLUSTER] : [...GROUP_ENDS, LESSON_PAGE_BRANCHTABLE];
    const inside = getSubpagesOf(pages, start.id, ends);

    return { questions: inside.filter(({ type }) => type === TYPE_QUESTION), end: after[inside.length] };
}
