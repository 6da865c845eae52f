import { Injectable } from '@angular/core';
import { defer, firstValueFrom, map, type Observable, switchMap } from 'rxjs';
import { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy, WSPreSets } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';

export interface CourseCompletionStatus {
    completed: boolean;

    /** How the criteria combine: 1 for all of them, 2 for any. */
    aggregation: number;
    completions: {
        type: number;
        title: string;
        status: string;
        complete: boolean;

        /** Seconds. */
        timecompleted: number | null;
        details: { type: string; criteria: string; requirement: string; status: string };
    }[];
}

export interface CourseCompletionReadOptions {
    siteId?: string;
    userId?: number;
    preSets?: WSPreSets;
    readingStrategy?: ReadingStrategy;
}

/** Knows who has completed which course. */
@Injectable({ providedIn: 'root' })
export class AddonCourseCompletionProvider {
    protected readonly ROOT_CACHE_KEY = 'zqaCourseCompletion:';
    protected readonly logger = CoreLogger.getInstance('AddonCourseCompletion');

    /** Can give a stored status first and the site's after it. */
    getCompletionObservable(
        courseId: number,
        options: CourseCompletionReadOptions = {},
    ): Observable<CourseCompletionStatus> {
        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site => {
                const userId = options.userId || site.getUserId();
                this.logger.debug(`Get completion for course ${courseId} and user ${userId}`);

                return site.readObservable<{ completionstatus: CourseCompletionStatus }>(
                    'core_completion_get_course_completion_status',
                    { courseid: courseId, userid: userId },
                    {
                        ...options.preSets,
                        cacheKey: this.getCompletionCacheKey(courseId, userId),
                        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                        cacheErrors: ['notenroled'],
                        ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                    },
                );
            }),
            map(({ completionstatus }) => completionstatus),
        );
    }

    getCompletion(
        courseId: number,
        userId?: number,
        preSets: WSPreSets = {},
        siteId?: string,
    ): Promise<CourseCompletionStatus> {
        return firstValueFrom(this.getCompletionObservable(courseId, { userId, preSets, siteId }));
    }

    async invalidateCourseCompletion(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCompletionCacheKey(courseId, userId || site.getUserId()));
    }

    protected getCompletionCacheKey(courseId: number, userId?: number): string {
        return `${this.ROOT_CACHE_KEY}view:${courseId}:${userId}`;
    }
}

export const AddonCourseCompletion = makeSingleton(AddonCourseCompletionProvider);
