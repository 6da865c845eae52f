import { LESSON_PAGE_CLUSTER, LESSON_PAGE_ENDOFBRANCH, LESSON_PAGE_ENDOFCLUSTER } from '@core/site-protocol/lesson';
import type { LessonPagesIndex } from '../services/types';
import { getPage, getPagesAfter, getSubpagesOf } from './jumps';

/**
 * How much of a lesson somebody has seen, 0 to 100. The questions of a cluster count as one page.
 *
 * @param seen Ids of texts that were seen, and of questions that were answered.
 */
export function calculateProgress(pages: LessonPagesIndex, firstPageId: number, seen: readonly number[]): number {
    if (!firstPageId) {
        return 0;
    }

    const viewed = new Set(seen);
    const inClusters = new Set<number>();
    let valid = 0;

    for (const { id, qtype } of [getPage(pages, firstPageId), ...getPagesAfter(pages, firstPageId)]) {
        if (inClusters.has(id) || qtype === LESSON_PAGE_ENDOFCLUSTER || qtype === LESSON_PAGE_ENDOFBRANCH) {
            continue;
        }

        valid++;
        if (qtype === LESSON_PAGE_CLUSTER) {
            for (const question of getSubpagesOf(pages, id, [LESSON_PAGE_ENDOFCLUSTER])) {
                inClusters.add(question.id);
                if (viewed.delete(question.id)) {
                    viewed.add(id);
                }
            }
        }
    }

    return Math.min(100, Math.round((100 * viewed.size) / valid));
}
