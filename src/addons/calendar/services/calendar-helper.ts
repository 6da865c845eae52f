/*
 * Turns calendar events into what the screens draw: a type with its icon, a context, reminder
 * times and month grids. Events of the site and rows that wait on the device take separate ways
 * but end in the same shape, so that lists can sort and filter them together. The filter relies on
 * the `formattedType` that both ways set. The class keeps no state of its own: the first day of
 * the week and the default reminder time are asked for when they are needed.
 */
import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreReminders, CoreRemindersService } from '@core/features/reminders/services/reminders';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { CALENDAR_DURATIONS } from '@core/site-protocol/calendar';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { AddonCalendar, AddonCalendarProvider } from './calendar';
import type { CalendarEventFormData } from './calendar-offline';
import { toHtml } from './calendar/typed-text';
import type { OfflineCalendarEventRow } from './database/calendar-offline';
import {
    AddonCalendarEventType,
    type CalendarEventData,
    type CalendarFilter,
    type CalendarWeek,
    type CategoriesById,
    type FormattedCalendarEvent,
} from './types';

const { CATEGORY, COURSE, GROUP, SITE, USER } = AddonCalendarEventType;

export const AddonCalendarEventIcons: Record<AddonCalendarEventType, string> = {
    [SITE]: 'fas-globe',
    [CATEGORY]: 'fas-cubes',
    [COURSE]: 'fas-graduation-cap',
    [GROUP]: 'fas-user-group',
    [USER]: 'fas-user',
};

export interface EventReminderDisplay {
    id: number;

    /** How long before the event. */
    label: string;

    /** The time itself, in seconds and for the user. Reminders that are switched off have none. */
    timestamp?: number;
    sublabel?: string;
}

/** Makes events ready for the screens, and knows which of them a filter lets through. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarHelperProvider {
    /** @param timeFormat Writes the event's time; see `formatEventTime` for the day. */
    async formatEventData(event: CalendarEventData): Promise<FormattedCalendarEvent> {
        const formattedType = getEventType(event);
        // The order counts: the spread comes first, so that the ids inside `course` and `category`
        // replace the flat ones. `getContext` prefers them in the same way, which keeps the
        // context in step with the ids.
        const formatted: FormattedCalendarEvent = {
            ...event,
            courseid: event.course?.id ?? event.courseid,
            categoryid: event.category?.id ?? event.categoryid,
            formattedType,
            eventIcon: AddonCalendarEventIcons[formattedType],
            ...getContext(event),
        };

        if (event.modulename) {
            formatted.moduleIcon = await CoreCourseModuleDelegate.getModuleIconSrc(
                event.modulename,
                event.icon?.iconurl,
            );
            formatted.iconTitle = CoreCourse.translateModuleName(event.modulename);
        }

        return formatted;
    }

    formatOfflineEventData(row: OfflineCalendarEventRow): FormattedCalendarEvent {
        const { eventtype } = row;
        // The form also keeps what was chosen for another type.
        const courseid = (eventtype === COURSE ? row.courseid : eventtype === GROUP && row.groupcourseid) || undefined;
        // Name and location were typed as plain words and become HTML here, like those of the
        // site; the description is taken as it stands. Each `|| undefined` turns null, 0 and false
        // into a missing id. A group event with `courseid` 5 and `groupcourseid` 6 gets 6, a user
        // event gets neither.
        const event: CalendarEventData = {
            id: row.id,
            name: toHtml(row.name),
            description: row.description,
            location: toHtml(row.location),
            eventtype,
            timestart: row.timestart,
            timeduration: getDuration(row),
            categoryid: (eventtype === CATEGORY && row.categoryid) || undefined,
            courseid,
            groupid: (eventtype === GROUP && row.groupid) || undefined,
            userid: row.userid,
            repeatid: row.repeatid ?? undefined,
            eventcount: row.repeat ? (row.repeats ?? 0) : 0,
            canedit: true,
            candelete: true,
        };

        return {
            ...event,
            formattedType: eventtype,
            eventIcon: AddonCalendarEventIcons[eventtype],
            offline: true,
            ...getContext(event),
        };
    }

    /**
     * Sorts the given array itself and returns it. Earlier starts come first, then shorter events,
     * then names; a missing duration counts as 0.
     */
    sortEvents<Event extends Pick<CalendarEventData, 'timestart' | 'timeduration' | 'name'>>(events: Event[]): Event[] {
        return events.sort(
            (a, b) =>
                a.timestart - b.timestart ||
                (a.timeduration ?? 0) - (b.timeduration ?? 0) ||
                a.name.localeCompare(b.name),
        );
    }

    getFilteredEvents(
        events: FormattedCalendarEvent[],
        filter: CalendarFilter,
        categories: CategoriesById = {},
    ): FormattedCalendarEvent[] {
        // Hands back the same array, not a copy, so a caller that sorts the result also sorts its
        // own list.
        if (!filter.filtered) {
            return events;
        }

        return events.filter(
            event =>
                filter[event.formattedType] &&
                (!filter.courseId || isInCourse(event, filter.courseId, filter.categoryId, categories)),
        );
    }

    /**
     * An event is past only after its end: with start 1000 and duration 600 it is not past at
     * 1600, but at 1601 it is.
     */
    isEventPast({ timestart, timeduration = 0 }: CalendarEventData, now = CoreTimeUtils.timestamp()): boolean {
        return timestart + timeduration < now;
    }

    /** @param eventTime Seconds. */
    async getEventReminders(eventId: number, eventTime: number, siteId?: string): Promise<EventReminderDisplay[]> {
        const { DEFAULT_REMINDER_TIMEBEFORE, DISABLED } = CoreRemindersService;
        const [reminders, defaultTime] = await Promise.all([
            AddonCalendar.getEventReminders(eventId, siteId),
            CoreReminders.getDefaultNotificationTime(siteId),
        ]);

        return reminders.map(({ id, timebefore }) => {
            // A default reminder holds a marker in place of seconds. It is looked up at each
            // reading, so it follows the user's setting when that changes.
            const isDefault = timebefore === DEFAULT_REMINDER_TIMEBEFORE;
            const seconds = isDefault ? defaultTime : timebefore;
            const { value, unit } = CoreRemindersService.convertSecondsToValueAndUnit(seconds);

            // An event at 10000 with 3600 seconds before it rings at 6400. A default that is
            // switched off ends here too, and then has neither `timestamp` nor `sublabel`.
            const timestamp = seconds === DISABLED ? undefined : eventTime - seconds;

            return {
                id,
                label: CoreReminders.getUnitValueLabel(value, unit, isDefault),
                timestamp,
                sublabel: timestamp ? CoreTimeUtils.userDate(timestamp * 1000, 'core.strftimedatetime') : undefined,
            };
        });
    }

    /** The grid of a month that the site can't give, without events. */
    async getOfflineMonthWeeks(month: Dayjs, siteId?: string): Promise<{ weeks: CalendarWeek[]; startOfWeek: number }> {
        const startOfWeek = await this.getStartOfWeek(siteId);
        const today = dayjs(CoreTimeUtils.now());
        const weeks: CalendarWeek[] = [];

        for (let mday = 1; mday <= month.daysInMonth(); mday++) {
            const day = month.date(mday);
            // How many days after the start of the week this day lies, from 0 to 6. With weeks
            // from Monday (1), a Sunday (0) gives (0 - 1 + 7) % 7 = 6; without the 7 it would be
            // negative.
            const place = (day.day() - startOfWeek + 7) % 7;

            // A week begins with the first day of the month and with each day at place 0. Only the
            // first week can have blank days before it.
            if (!weeks.length || !place) {
                weeks.push({ prepadding: makePadding(weeks.length ? 0 : place), postpadding: [], days: [] });
            }
            weeks[weeks.length - 1].days.push({
                mday,
                events: [],
                istoday: day.isSame(today, 'day'),
                ispast: day.isBefore(today, 'day'),
                isweekend: [0, 6].includes(day.day()),
            });
            // The blanks fill the last week up to seven: a month that ends at place 5 gets 6 - 5 =
            // 1, one that ends at place 6 gets none.
            if (mday === month.daysInMonth()) {
                weeks[weeks.length - 1].postpadding = makePadding(6 - place);
            }
        }

        return { weeks, startOfWeek };
    }

    /** Whether the user has changed what the form was opened with. */
    hasEventDataChanged(data: CalendarEventFormData, original?: CalendarEventFormData): boolean {
        // Without an original there is nothing to compare with, and the answer is no.
        return !!original && JSON.stringify(toComparable(data)) !== JSON.stringify(toComparable(original));
    }

    /** 0 for Sunday. */
    private async getStartOfWeek(siteId?: string): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        // The choice made on this device comes before the site's setting, and Monday stands in
        // when neither is there.
        const stored = await site.getLocalSiteConfig<string | number>(
            AddonCalendarProvider.STARTING_WEEK_DAY,
            site.getStoredConfig('calendar_startwday') || '1',
        );

        // A stored '0' stays 0 for Sunday, and text that is no number ends as 0 as well.
        return parseInt(String(stored), 10) || 0;
    }
}

export const AddonCalendarHelper = makeSingleton(AddonCalendarHelperProvider);

/** Activities have events of many kinds, all of them for the course. */
function getEventType({ eventtype, normalisedeventtype, modulename }: CalendarEventData): AddonCalendarEventType {
    const types = Object.values<string>(AddonCalendarEventType);

    // For activities the type is often one of their own, such as 'due', so everything but user and
    // group events counts as a course event.
    if (modulename) {
        return eventtype === USER || eventtype === GROUP ? (eventtype as AddonCalendarEventType) : COURSE;
    }

    // An unknown type falls back to the normalised one, and to a site event if that is missing or
    // unknown too, so that there is always an icon for it.
    return (
        types.includes(eventtype)
            ? eventtype
            : normalisedeventtype && types.includes(normalisedeventtype)
              ? normalisedeventtype
              : SITE
    ) as AddonCalendarEventType;
}

function getContext(event: CalendarEventData): Pick<FormattedCalendarEvent, 'contextLevel' | 'contextInstanceId'> {
    // A category wins over a course, and a course over the user. Ids of 0 or below count as
    // missing.
    const categoryId = event.category?.id ?? event.categoryid ?? 0;
    const courseId = event.course?.id ?? event.courseid ?? 0;

    if (categoryId > 0) {
        return { contextLevel: 'coursecat', contextInstanceId: categoryId };
    }

    return courseId > 0
        ? { contextLevel: 'course', contextInstanceId: courseId }
        : { contextLevel: 'user', contextInstanceId: event.userid ?? 0 };
}

/** Seconds. */
function getDuration({ duration, timestart, timedurationuntil, timedurationminutes }: OfflineCalendarEventRow): number {
    // An end that was not filled in counts as the start, which gives 0. The minutes are only
    // looked at when they were chosen, since the row may still hold them beside an end.
    if (duration === CALENDAR_DURATIONS.UNTIL) {
        return (timedurationuntil ?? timestart) - timestart;
    }

    return duration === CALENDAR_DURATIONS.MINUTES ? (timedurationminutes ?? 0) * CoreConstants.SECONDS_MINUTE : 0;
}

function isInCourse(
    event: FormattedCalendarEvent,
    courseId: number,
    categoryId: number | undefined,
    categories: CategoriesById,
): boolean {
    // This goes by the event's own type, not by `formattedType`: a 'due' event passes on to the
    // test for courses below.
    if (event.eventtype === USER || event.eventtype === SITE) {
        return true;
    }
    if (event.eventtype !== CATEGORY) {
        // Events without a course, and those of the site's home, belong to every course.
        return !event.courseid || event.courseid === CoreSites.getCurrentSiteHomeId() || event.courseid === courseId;
    }
    // Without the event's category, the course's category or the list of them nothing can be told,
    // and the event is shown rather than hidden.
    if (!event.categoryid || !categoryId || !Object.keys(categories).length) {
        return true;
    }

    // The course is in it, however deep.
    for (let id: number | undefined = categoryId; id; id = categories[id]?.parent) {
        // The walk goes from the course's category up through its parents. With 2 below 1 it
        // visits 2 and 1 and ends at parent 0, so an event of category 1 is found and one of
        // category 3 is not. A category missing from the list ends the walk too.
        if (id === event.categoryid) {
            return true;
        }
    }

    return false;
}

/**
 * One entry for each blank day: 3 gives [0, 1, 2], and 0 gives an empty array.
 */
const makePadding = (length: number): number[] => Array.from({ length }, (_, index) => index);

/** Without what the chosen type, duration and repetition leave out. Numbers and texts of the same look are the same. */
function toComparable(data: CalendarEventFormData): string[] {
    const { eventtype, duration, repeat } = data;
    // Each value has its fixed place, and what doesn't belong to the choice becomes false on both
    // sides. A changed `groupid` is no change while the type is course. `isfiltered`, `knowntime`
    // and the fields about an existing series are not compared.
    const values = [
        data.name,
        data.timestart,
        eventtype,
        data.description,
        data.location,
        duration,
        repeat,
        eventtype === CATEGORY && data.categoryid,
        eventtype === COURSE && data.courseid,
        eventtype === GROUP && data.groupcourseid,
        eventtype === GROUP && data.groupid,
        duration === CALENDAR_DURATIONS.UNTIL && data.timedurationuntil,
        duration === CALENDAR_DURATIONS.MINUTES && data.timedurationminutes,
        repeat && data.repeats,
    ];

    // Makes 5 and '5' equal, and null, undefined and an empty text as well, since form fields may
    // give either.
    return values.map(value => String(value ?? ''));
}
