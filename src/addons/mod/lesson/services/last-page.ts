import { LESSON_EOL } from '@core/site-protocol/lesson';
import type { LessonPlaceRow, LessonStepRow } from './database/offline';
import type { LessonAccessInfo, LessonRecord } from './types';

/**
 * The page on which the learner goes on. 0 where there is nothing to go on with.
 *
 * @param steps Those that the site lacks.
 * @param place What this device remembers comes first: the site only knows which page was answered last.
 */
export function findLastPage(
    { timelimit }: Pick<LessonRecord, 'timelimit'>,
    {
        canmanage,
        firstpageid,
        lastpageseen,
        leftduringtimedsession,
    }: Pick<LessonAccessInfo, 'canmanage' | 'firstpageid' | 'lastpageseen' | 'leftduringtimedsession'>,
    steps: Pick<LessonStepRow, 'newpageid' | 'pageid'>[],
    place?: Pick<LessonPlaceRow, 'drafts' | 'pageid'>,
): number {
    const last = steps.at(-1);
    // Time only goes on where the attempt began. The attempts of teachers never end on the site.
    const isOpenOnSite = leftduringtimedsession && !canmanage && (!!place || !timelimit);
    // The app ended after the last answer, before the end of the attempt was told.
    const isAtEnd = isOpenOnSite && !lastpageseen && place?.pageid === null;
    const page =
        place?.pageid || last?.newpageid || last?.pageid || (isAtEnd ? LESSON_EOL : isOpenOnSite ? lastpageseen : 0);
    const hasDrafts = !!place?.drafts && place.drafts !== '{}';

    return page === firstpageid && !hasDrafts ? 0 : page;
}
