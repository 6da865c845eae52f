import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { debounce } from '@core/utils/timing';

/** Something that a course expects of the user by some time. */
export interface ActionEvent {
    id: number;
    name: string;

    /** Name of the activity, and a sentence such as "Assignment is due". */
    activityname?: string;
    activitystr?: string;
    modulename?: string;

    /** Seconds. */
    timesort: number;
    overdue?: boolean;

    /** Page of the activity. */
    url: string;
    course?: { id: number; fullname: string; fullnamedisplay?: string };

    /** What the user can do about it now, such as "Add submission". */
    action?: { name: string; url: string; itemcount: number; actionable: boolean; showitemcount: boolean };
}

export interface AddonBlockTimelineEventsResult {
    events: ActionEvent[];

    /** Id of the event after which the next page begins; nothing when all has been read. */
    canLoadMore?: number;
}

interface EventsPage {
    events: ActionEvent[];
    lastid: number;
}

const ROOT_CACHE_KEY = 'myoverview:';

/** How far the list goes back, in days. */
const DAYS_BACK = 14;

/** Reads what is due in the user's courses. */
@Injectable({ providedIn: 'root' })
export class AddonBlockTimelineProvider {
    static readonly EVENTS_LIMIT = 20;
    static readonly EVENTS_LIMIT_PER_COURSE = 10;

    /** Emits when the user has done something that may have been due. */
    readonly changes = new Subject<void>();

    constructor() {
        const forget = debounce(() => void this.forgetEvents(), 500);

        CoreEvents.on(CoreEvents.COMPLETION_MODULE_VIEWED, forget);
        CoreEvents.on(CoreEvents.MANUAL_COMPLETION_CHANGED, forget);
        // Not every activity tells who has completed it.
        CoreEvents.on(CoreEvents.ACTIVITY_DATA_SENT, forget);
    }

    /** One page for all courses together. */
    async getActionEventsByTimesort(
        afterEventId?: number,
        searchValue = '',
        siteId?: string,
    ): Promise<AddonBlockTimelineEventsResult> {
        const site = await CoreSites.getSite(siteId);
        const timesortfrom = this.getDayStart(-DAYS_BACK);
        const limitnum = AddonBlockTimelineProvider.EVENTS_LIMIT;
        const cacheKey = this.getActionEventsByTimesortCacheKey(afterEventId, limitnum);
        const answer = await site.read<EventsPage>(
            'core_calendar_get_action_events_by_timesort',
            {
                timesortfrom,
                limitnum,
                limittononsuspendedevents: true,
                ...(afterEventId ? { aftereventid: afterEventId } : {}),
                ...(searchValue ? { searchvalue: searchValue } : {}),
            },
            getPreSets(cacheKey, searchValue),
        );

        return readPage(answer, limitnum, timesortfrom);
    }

    /** The first events of each course, in one call. */
    async getActionEventsByCourses(
        courseIds: number[],
        searchValue = '',
        siteId?: string,
    ): Promise<Record<number, AddonBlockTimelineEventsResult>> {
        if (!courseIds.length) {
            return {};
        }

        const site = await CoreSites.getSite(siteId);
        const timesortfrom = this.getDayStart(-DAYS_BACK);
        const { groupedbycourse } = await site.read<{ groupedbycourse: (EventsPage & { courseid: number })[] }>(
            'core_calendar_get_action_events_by_courses',
            {
                timesortfrom,
                courseids: courseIds,
                limitnum: AddonBlockTimelineProvider.EVENTS_LIMIT_PER_COURSE,
                ...(searchValue ? { searchvalue: searchValue } : {}),
            },
            getPreSets(`${this.getActionEventsByCoursesCacheKey()}:${courseIds.join(',')}`, searchValue),
        );

        return Object.fromEntries(
            groupedbycourse.map(course => [course.courseid, this.treatCourseEvents(course, timesortfrom)]),
        );
    }

    async getActionEventsByCourse(
        courseId: number,
        afterEventId?: number,
        searchValue = '',
        siteId?: string,
    ): Promise<AddonBlockTimelineEventsResult> {
        const site = await CoreSites.getSite(siteId);
        const timesortfrom = this.getDayStart(-DAYS_BACK);
        const answer = await site.read<EventsPage>(
            'core_calendar_get_action_events_by_course',
            {
                timesortfrom,
                courseid: courseId,
                limitnum: AddonBlockTimelineProvider.EVENTS_LIMIT_PER_COURSE,
                ...(afterEventId ? { aftereventid: afterEventId } : {}),
                ...(searchValue ? { searchvalue: searchValue } : {}),
            },
            getPreSets(`${this.getActionEventsByCourseCacheKey(courseId)}:${afterEventId ?? 0}`, searchValue),
        );

        return this.treatCourseEvents(answer, timesortfrom);
    }

    async invalidateActionEventsByTimesort(siteId?: string): Promise<void> {
        await this.invalidate(siteId, this.getActionEventsByTimesortPrefixCacheKey());
    }

    async invalidateActionEventsByCourses(siteId?: string): Promise<void> {
        await this.invalidate(siteId, this.getActionEventsByCoursesCacheKey());
    }

    /** The start of today or of a day before or after it, in seconds. */
    getDayStart(days = 0): number {
        return dayjs(CoreTimeUtils.now()).startOf('day').add(days, 'day').unix();
    }

    protected treatCourseEvents(answer: EventsPage, timeFrom: number): AddonBlockTimelineEventsResult {
        return readPage(answer, AddonBlockTimelineProvider.EVENTS_LIMIT_PER_COURSE, timeFrom);
    }

    protected getActionEventsByTimesortPrefixCacheKey(): string {
        return `${ROOT_CACHE_KEY}bytimesort:`;
    }

    protected getActionEventsByTimesortCacheKey(afterEventId = 0, limit = 0): string {
        return `${this.getActionEventsByTimesortPrefixCacheKey()}${afterEventId}:${limit}`;
    }

    protected getActionEventsByCoursesCacheKey(): string {
        return `${ROOT_CACHE_KEY}bycourse`;
    }

    protected getActionEventsByCourseCacheKey(courseId: number): string {
        return `${this.getActionEventsByCoursesCacheKey()}:${courseId}`;
    }

    private async forgetEvents(): Promise<void> {
        await ignoreErrors(
            Promise.all([this.invalidateActionEventsByTimesort(), this.invalidateActionEventsByCourses()]),
        );
        this.changes.next();
    }

    private async invalidate(siteId: string | undefined, prefix: string): Promise<void> {
        const site: CoreSite = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(prefix);
    }
}

export const AddonBlockTimeline = makeSingleton(AddonBlockTimelineProvider);

/** The first day changes every day: yesterday's answer is found by its key alone, which has to name all the rest. */
function getPreSets(cacheKey: string, searchValue: string): WSPreSets {
    return {
        cacheKey: searchValue ? `${cacheKey}:${searchValue}` : cacheKey,
        typeExpected: 'record',
        getCacheUsingCacheKey: true,
        uniqueCacheKey: true,
        // Whoever searches wants to know what the site has now.
        ...(searchValue ? { getFromCache: false } : {}),
    };
}

/** A stored page can begin earlier than today's would: it is full all the same. */
function readPage({ events, lastid }: EventsPage, limit: number, timeFrom: number): AddonBlockTimelineEventsResult {
    return {
        events: events.filter(({ timesort }) => timesort >= timeFrom),
        canLoadMore: events.length >= limit ? lastid : undefined,
    };
}
