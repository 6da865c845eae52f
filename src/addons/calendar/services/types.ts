import type { CourseCategoryRecord } from '@core/features/courses/services/types';
import { AddonCalendarEventType } from '@core/site-protocol/calendar';
import type { Dayjs } from '@core/utils/dates';

export { AddonCalendarEventType };

/** An event as the site gives it. Times are in seconds. */
export interface CalendarEventData {
    id: number;
    name: string;
    description?: string;
    descriptionformat?: number;

    /** One that people write has a type of `AddonCalendarEventType`. Those of activities have others. */
    eventtype: string;
    normalisedeventtype?: string;
    timestart: number;
    timeduration?: number;
    timemodified?: number;
    categoryid?: number;
    groupid?: number;
    userid?: number;
    courseid?: number;
    course?: { id: number; fullname?: string; viewurl?: string };
    category?: { id: number; name?: string };

    /** Of activities: the instance, and what it is. */
    instance?: number;
    modulename?: string;

    /** What the events of a series share, and how many they are. */
    repeatid?: number;
    eventcount?: number;
    location?: string;
    canedit?: boolean;
    candelete?: boolean;
    url?: string;
    viewurl?: string;
    islastday?: boolean;
    icon?: { iconurl?: string; component?: string };
    purpose?: string;
}

/** An event as screens show it. */
export interface FormattedCalendarEvent extends CalendarEventData {
    eventIcon: string;

    /** Activities have a picture in place of the icon, which says what they are. */
    moduleIcon?: string;
    iconTitle?: string;

    /** What the filter goes by. */
    formattedType: AddonCalendarEventType;

    /** It waits on the device, new or changed. */
    offline?: boolean;

    /** The site still has it, though the user has deleted it. */
    deleted?: boolean;
    ispast?: boolean;
    formattedtime?: string;
    contextLevel: 'coursecat' | 'course' | 'user';
    contextInstanceId: number;
}

export interface CalendarDaysEvents {
    events: CalendarEventData[];
}

export interface CalendarWeekDay {
    mday: number;
    events: CalendarEventData[];
    istoday?: boolean;
    isweekend?: boolean;
    ispast?: boolean;

    // What the app adds.
    date?: Dayjs;
    /** As in "2026-02-01". */
    isoDate?: string;
    /** With the day of the week. */
    name?: string;
    eventsFormated?: FormattedCalendarEvent[];
    filteredEvents?: FormattedCalendarEvent[];
}

export interface CalendarWeek {
    /** An entry for each empty cell before the first day, and after the last one. */
    prepadding: number[];
    postpadding: number[];
    days: CalendarWeekDay[];
}

export interface CalendarMonthAnswer {
    weeks: CalendarWeek[];

    /** 0 for Sunday. */
    daynames: { dayno: number }[];
}

/** Which events are shown. Shared by a screen, its views and the panel that changes it. */
export type CalendarFilter = {
    /** Something is left out. */
    filtered: boolean;
    courseId?: number;
    categoryId?: number;
} & Record<AddonCalendarEventType, boolean>;

export type CategoriesById = Record<number, CourseCategoryRecord>;

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** The user has added, changed, deleted or restored events, on the site or on the device. */
        addon_calendar_changed: { eventId: number };
        addon_calendar_filter_changed: CalendarFilter;
        addon_calendar_autom_synced: { siteId: string };
    }
}
