/*
 * Streams the courses of an account's user, from the cache or the site, and triggers an event when
 * an answer holds other courses than the one before it. Each answer passes through the comparison
 * of ids first and is then reshaped for the callers. The ids are kept in memory per site id, so
 * one instance can serve several accounts without mixing them up. A site that offers a second
 * function for the same list is also given a check for empty answers, which puts the question
 * again in that other way.
 */
import { defer, map, type Observable, switchMap } from 'rxjs';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { isPassingTrouble } from '@core/utils/site-refusals';
import type { CourseReadOptions, EnrolledCourseRecord } from '../types';

type SiteRecord = EnrolledCourseRecord & { category?: number };

/** Tells of the same courses in another way. Older sites don't have it. */
const OTHER_FUNCTION = 'core_course_get_enrolled_courses_by_timeline_classification';

/** Reads the courses that the user is in, and notices when that changes. */
export class EnrolledCourses {
    /** Ids of the last answer of each account. */
    private readonly lastIds = new Map<string, Set<number>>();

    /**
     * The name of the event to trigger comes from the creator of the instance.
     */
    constructor(private readonly changedEvent: string) {}

    /**
     * The site is looked up on subscription, not on the call, so every subscription starts a read
     * of its own. When the reading strategy yields a stored answer and then a fresh one, both are
     * compared and emitted in turn.
     */
    read(cacheKey: string, options: CourseReadOptions): Observable<EnrolledCourseRecord[]> {
        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site =>
                site
                    .readObservable<SiteRecord[]>(
                        'core_enrol_get_users_courses',
                        {
                            userid: site.getUserId(),
                            // Counting the participants of every course takes the site long.
                            ...(site.isVersionGreaterEqualThan('3.7') ? { returnusercount: false } : undefined),
                        },
                        {
                            cacheKey,
                            getCacheUsingCacheKey: true,
                            updateFrequency: CoreSite.FREQUENCY_RARELY,
                            mayBeEmpty: site.wsAvailable(OTHER_FUNCTION) ? () => hasNoCourses(site) : undefined,
                            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                        },
                    )
                    .pipe(
                        map(courses => {
                            this.announceChanges(
                                courses.map(({ id }) => id),
                                site.getId(),
                            );

                            // Copies each record with its category under another name: { id: 5,
                            // category: 2 } becomes { id: 5, categoryid: 2 }. The record that came
                            // from the read stays unchanged.
                            return courses.map(({ category, ...course }) => ({ ...course, categoryid: category }));
                        }),
                    ),
            ),
        );
    }

    /**
     * The first answer for a site only sets the baseline, since there is nothing to compare it
     * with. The new ids are stored before the event goes out, so a listener that reads again
     * doesn't hear of the same change twice.
     */
    private announceChanges(ids: number[], siteId: string): void {
        const previous = this.lastIds.get(siteId);
        const current = new Set(ids);
        this.lastIds.set(siteId, current);
        if (!previous) {
            return;
        }

        // With 1 and 2 before and 2 and 3 now, added is [3] and removed is [1]. A mere change of
        // order triggers nothing.
        const added = ids.filter(id => !previous.has(id));
        const removed = [...previous].filter(id => !current.has(id));
        if (added.length || removed.length) {
            CoreEvents.trigger(this.changedEvent, { added, removed }, siteId);
        }
    }
}

/**
 * Bypasses the cache in both directions, because a stored answer could not confirm a new one. One
 * course is enough to disprove an empty list, hence the limit of 1. Passing trouble gives false,
 * so it doesn't count as a confirmation.
 */
async function hasNoCourses(site: CoreSite): Promise<boolean> {
    try {
        const { courses } = await site.read<{ courses: unknown[] }>(
            OTHER_FUNCTION,
            { classification: 'all', limit: 1 },
            { getFromCache: false, saveToCache: false, emergencyCache: false, typeExpected: 'record' },
        );

        return !courses.length;
    } catch (error) {
        // A site that refuses to tell leaves only the first answer.
        return !isPassingTrouble(error);
    }
}
