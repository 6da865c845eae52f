import { defer, map, type Observable, switchMap } from 'rxjs';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import type { CourseReadOptions, EnrolledCourseRecord } from '../types';

type SiteRecord = EnrolledCourseRecord & { category?: number };

/** Reads the courses that the user is in, and notices when that changes. */
export class EnrolledCourses {
    /** Ids of the last answer of each account. */
    private readonly lastIds = new Map<string, Set<number>>();

    constructor(private readonly changedEvent: string) {}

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
                            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                        },
                    )
                    .pipe(
                        map(courses => {
                            this.announceChanges(
                                courses.map(({ id }) => id),
                                site.getId(),
                            );

                            return courses.map(({ category, ...course }) => ({ ...course, categoryid: category }));
                        }),
                    ),
            ),
        );
    }

    private announceChanges(ids: number[], siteId: string): void {
        const previous = this.lastIds.get(siteId);
        const current = new Set(ids);
        this.lastIds.set(siteId, current);
        if (!previous) {
            return;
        }

        const added = ids.filter(id => !previous.has(id));
        const removed = [...previous].filter(id => !current.has(id));
        if (added.length || removed.length) {
            CoreEvents.trigger(this.changedEvent, { added, removed }, siteId);
        }
    }
}
