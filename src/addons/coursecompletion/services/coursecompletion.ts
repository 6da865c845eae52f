/*
 * Reads, caches and changes the completion status of a course. Reads go through one observable,
 * and a cache key built from course and user ties them to invalidation and to the edit after a
 * write. Other methods judge a status already read, or decide whether completion is offered for a
 * course or a person.
 */
import { Injectable } from '@angular/core';
import { defer, firstValueFrom, map, type Observable, switchMap } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy, WSPreSets } from '@core/classes/site/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { COURSE_COMPLETION_CRITERIA, NOT_TRACKED_ERROR } from '@core/site-protocol/completion';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { isFalseOrZero } from '@core/utils/values';

export interface CourseCompletionStatus {
    completed: boolean;

    /** How the criteria combine: one of `COURSE_COMPLETION_AGGREGATION`. */
    aggregation: number;
    completions: CourseCompletionCriterion[];
}

/** Something that a course asks for, and how far somebody is with it. */
export interface CourseCompletionCriterion {
    /** One of `COURSE_COMPLETION_CRITERIA`. */
    type: number;
    title: string;
    status: string;
    complete: boolean;

    /** Seconds. */
    timecompleted?: number | null;

    /** The same in markup, with links to what is meant. */
    details: { type: string; criteria: string; requirement: string; status: string };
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
                // An id of 0 falls back to the site's user, as in `invalidateCourseCompletion`;
                // both have to settle on the same id for the cache key to match.
                const userId = options.userId || site.getUserId();
                this.logger.debug(`Get completion for course ${courseId} and user ${userId}`);

                // The caller's `preSets` come first, so they can't replace the cache key or the
                // expected type. The reading strategy is spread last and wins where it sets the
                // same field.
                return site.readObservable<{ completionstatus: CourseCompletionStatus }>(
                    'core_completion_get_course_completion_status',
                    { courseid: courseId, userid: userId },
                    {
                        ...options.preSets,
                        cacheKey: this.getCompletionCacheKey(courseId, userId),
                        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                        cacheErrors: [NOT_TRACKED_ERROR],
                        typeExpected: 'record',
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
        // Takes the first value and unsubscribes, so if a stored status comes first, that is the
        // result.
        return firstValueFrom(this.getCompletionObservable(courseId, { userId, preSets, siteId }));
    }

    async invalidateCourseCompletion(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCompletionCacheKey(courseId, userId || site.getUserId()));
    }

    /** Language key of how far somebody is. */
    getCompletedStatusText({ completed, completions }: CourseCompletionStatus): string {
        if (completed) {
            return 'addon.coursecompletion.completed';
        }

        // One criterion that is complete or has a time is enough. A time of 0 or null counts as
        // none, and an empty list means not yet started.
        return completions.some(({ complete, timecompleted }) => complete || timecompleted)
            ? 'addon.coursecompletion.inprogress'
            : 'addon.coursecompletion.notyetstarted';
    }

    /** Whether the course lets the user say that it is complete, and they haven't yet. */
    canMarkSelfCompleted(userId: number, { completions }: CourseCompletionStatus): boolean {
        // `at(-1)` takes the last criterion of this kind and gives undefined when the course has
        // none, which makes the result false.
        const byUser = completions.filter(({ type }) => type === COURSE_COMPLETION_CRITERIA.SELF).at(-1);

        return Number(userId) === CoreSites.getCurrentSiteUserId() && !!byUser && !byUser.complete;
    }

    /**
     * Writes first, then sets the self-completion criteria in the stored status to complete and
     * leaves `completed` as it is. That edit is best effort: the site has accepted the declaration
     * by then, so a failed edit doesn't make the method reject.
     */
    async markCourseAsSelfCompleted(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { status } = await site.write<{ status: boolean }>('core_completion_mark_course_self_completed', {
            courseid: courseId,
        });

        // The site can answer without an error and still say no. Throwing here leaves the stored
        // status as it was.
        if (!status) {
            throw new CoreError('Cannot mark course as self completed');
        }

        // The connection may end before it is read again.
        await ignoreErrors(
            site.editWsCacheForKey<{ completionstatus: CourseCompletionStatus }>(
                this.getCompletionCacheKey(courseId, site.getUserId()),
                ({ completionstatus }) =>
                    completionstatus.completions
                        .filter(({ type }) => type === COURSE_COMPLETION_CRITERIA.SELF)
                        .forEach(criterion => (criterion.complete = true)),
            ),
        );
    }

    isPluginViewEnabled(): boolean {
        return CoreSites.isLoggedIn();
    }

    /** Rejects when the user is not in the course. */
    async isPluginViewEnabledForCourse(courseId?: number, preferCache = true): Promise<boolean> {
        if (!courseId) {
            return false;
        }

        // A missing flag counts as on: a course with neither field gives true, one with
        // `completionhascriteria: false` gives false.
        const { enablecompletion, completionhascriteria } = await CoreCourses.getUserCourse(courseId, preferCache);

        return !isFalseOrZero(enablecompletion) && !isFalseOrZero(completionhascriteria);
    }

    /** Whether the site tells how far somebody is, in a course that tracks completion. */
    async isPluginViewEnabledForUser(courseId: number, userId?: number, siteId?: string): Promise<boolean> {
        const site = await ignoreErrors(CoreSites.getSite(siteId));
        if (!site) {
            return false;
        }

        // For the user's own completion, the course record may settle it without a request for the
        // status. What counts is that the field is present: even `false` gives true here, and its
        // value is judged in `isPluginViewEnabledForCourse`.
        if (!userId || userId === site.getUserId()) {
            const course = await ignoreErrors(CoreCourses.getUserCourse(courseId, true, site.getId()));
            if (course?.completionhascriteria !== undefined) {
                return true;
            }
        }

        // What has expired says nothing about a site that has switched it off since.
        const read = (preSets: WSPreSets): Promise<CourseCompletionStatus> =>
            this.getCompletion(courseId, userId, { emergencyCache: false, ...preSets }, site.getId());

        // A refusal by the site is final and gives false. After another failure, such as a lost
        // connection, a second read with `omitExpires` accepts an outdated copy; if that fails
        // too, the result is false.
        try {
            await read({});

            return true;
        } catch (error) {
            return !isRefusedBySite(error) && promiseWorks(read({ omitExpires: true }));
        }
    }

    /**
     * Course 5 and user 3 give `zqaCourseCompletion:view:5:3`. Callers pass a settled user id,
     * since undefined would end up in the key as text.
     */
    protected getCompletionCacheKey(courseId: number, userId?: number): string {
        return `${this.ROOT_CACHE_KEY}view:${courseId}:${userId}`;
    }
}

export const AddonCourseCompletion = makeSingleton(AddonCourseCompletionProvider);
