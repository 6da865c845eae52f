/** By this a site switches the calendar off in the app. */
export const CALENDAR_FEATURE = 'CoreMainMenuDelegate_AddonCalendar';

/** Kinds of events that people can write, from those for one person to those for all. */
export enum AddonCalendarEventType {
    SITE = 'site',
    CATEGORY = 'category',
    COURSE = 'course',
    GROUP = 'group',
    USER = 'user',
}

/** The two clocks that people can choose. Other values of the preference are formats themselves. */
export const CALENDAR_TIME_FORMATS = { TF_12: '%I:%M %p', TF_24: '%H:%M' } as const;

/** The ways in which the site's own page shows the calendar. */
export const CALENDAR_VIEWS = ['month', 'mini', 'minithree', 'day', 'upcoming', 'upcoming_mini'] as const;

/** How long an event lasts, in its form. */
export const CALENDAR_DURATIONS = { NONE: 0, UNTIL: 1, MINUTES: 2 } as const;

/** The site takes a form by the name of one of these, each with the value 1. */
export const CALENDAR_FORMS = {
    CREATE: '_qf__core_calendar_local_event_forms_create',
    UPDATE: '_qf__core_calendar_local_event_forms_update',
} as const;
