/*
 * Lets plug-ins use the calendar through functions whose parameters differ from those of the app's
 * services. The exports wrap the calendar, its helper, its offline store and its sync with adapt,
 * which passes unlisted names on to the service. Event forms are brought into full shape by
 * readForm before they are sent or stored, and lists from the service are narrowed by limitTo
 * afterwards. Syncing compares the waiting rows before and after the service's own sync to tell
 * plug-ins what has changed.
 */
import { AddonCalendar, AddonCalendarProvider, type CalendarSubmitOptions } from '@addons/calendar/services/calendar';
import { AddonCalendarEventIcons, AddonCalendarHelper } from '@addons/calendar/services/calendar-helper';
import { AddonCalendarOffline, type CalendarEventFormData } from '@addons/calendar/services/calendar-offline';
import { AddonCalendarSync, CHANGED_EVENTS, DELETED_EVENTS } from '@addons/calendar/services/calendar-sync';
import {
    followEvent,
    readLocalEvent,
    readLocalEvents,
    storeEvents,
} from '@addons/calendar/services/calendar/local-events';
import type { AddonCalendarEventType, CalendarEventData } from '@addons/calendar/services/types';
import { CoreConstants } from '@core/constants';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CALENDAR_DURATIONS } from '@core/site-protocol/calendar';
import { CorePath } from '@core/singletons/path';
import { dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSitePlugins } from '../siteplugins';
import { adapt } from './adapt';
import { readRows, syncAll } from './stored-work';

/**
 * Reading and invalidating must name the same web service method, or a stale answer would stay in
 * the cache.
 */
const ACCESS_INFORMATION = 'core_calendar_get_calendar_access_information';

/** As plug-ins know the form: only the first three are a must, and the description is a record, as on the site. */
type EventForm = Pick<CalendarEventFormData, 'name' | 'timestart' | 'eventtype'> &
    Partial<Omit<CalendarEventFormData, 'description'>> & { description?: string | { text?: string } };

interface SubmitOptions extends CalendarSubmitOptions {
    /**
     * Stores the event on the device without trying the site first.
     */
    forceOffline?: boolean;
}

export const CALENDAR = adapt(AddonCalendar, {
    getEvent: 'getEventById',
    // The service takes no course or category, so they are applied to its answer, and ignoreCache
    // moves up to the fourth place.
    getDayEvents: async (
        calendar,
        year: number,
        month: number,
        day: number,
        courseId?: number,
        categoryId?: number,
        ignoreCache?: boolean,
        siteId?: string,
    ) => limitTo(await calendar.getDayEvents(year, month, day, ignoreCache, siteId), courseId, categoryId),
    async getMonthlyEvents(
        calendar,
        year: number,
        month: number,
        courseId?: number,
        categoryId?: number,
        ignoreCache?: boolean,
        siteId?: string,
    ) {
        const answer = await calendar.getMonthlyEvents(year, month, ignoreCache, siteId);
        // Events lie in the days of each week, so the filter runs once for each day. limitTo
        // changes the day objects themselves, which is why its result can be dropped and the same
        // answer returned.
        answer.weeks.flatMap(({ days }) => days).forEach(day => limitTo(day, courseId, categoryId));

        return answer;
    },
    getUpcomingEvents: async (
        calendar,
        courseId?: number,
        categoryId?: number,
        ignoreCache?: boolean,
        siteId?: string,
    ) => limitTo(await calendar.getUpcomingEvents(ignoreCache, siteId), courseId, categoryId),
    getEventsList: readPeriod,

    // A courseId of 0 or undefined is left out of the parameters instead of being sent.
    getAccessInformation: (_, courseId?: number, siteId?: string) =>
        CoreSitePlugins.callWS(ACCESS_INFORMATION, courseId ? { courseid: courseId } : {}, {}, siteId),
    // Plug-ins look types up by name: the list "user", "course" becomes an object with user and
    // course set to true. A type that isn't allowed is missing from it, not false.
    async getAllowedEventTypes(calendar, courseId?: number, siteId?: string) {
        const types = await calendar.getAllowedEventTypes(courseId, siteId);

        return Object.fromEntries(types.map(type => [type, true]));
    },
    // The service takes a course first. Without the undefined, the siteId would be read as a
    // course id.
    canEditEvents: (calendar, siteId?: string) => calendar.canEditEvents(undefined, siteId),
    // A time or course of 0 is left out. The view "day" with time 86400 and course 5 gives
    // calendar/view.php?view=day&time=86400&course=5 below the site's URL.
    async getViewUrl(_, view: string, time?: number, courseId?: number, siteId?: string) {
        const site = await CoreSites.getSite(siteId);
        const query = `view=${view}${time ? `&time=${time}` : ''}${courseId ? `&course=${courseId}` : ''}`;

        return CorePath.concatenatePaths(site.getURL(), `calendar/view.php?${query}`);
    },
    getEventType: async (_, event: CalendarEventData) =>
        (await AddonCalendarHelper.formatEventData(event)).formattedType,
    // _isDayView has no effect. It stays in the list so that shownDay is read from the fourth
    // argument of the plug-in.
    formatEventTime: (calendar, event: CalendarEventData, format: string, _isDayView?: boolean, shownDay?: number) =>
        calendar.formatEventTime(event, format, shownDay),

    async submitEvent(calendar, eventId: number | undefined, form: EventForm, options: SubmitOptions = {}) {
        if (!options.forceOffline) {
            return calendar.submitEvent(eventId, readForm(form), options);
        }

        const event = await AddonCalendarOffline.saveEvent(eventId, readForm(form), options.siteId);
        // Reminders are set on the event that saveEvent returns, so storing has to come first.
        await calendar.setEventReminders(event, options.reminders, options.siteId);

        return { sent: false, event };
    },
    // An eventId of 0 or undefined means a new event, which gets the negative creation time as its
    // id: created at 1700, it is -1700. Negative ids mark events that the site doesn't know yet,
    // and syncEvents below relies on that sign.
    async submitEventOnline(calendar, eventId = 0, form: EventForm, siteId?: string) {
        const userid = (await CoreSites.getSite(siteId)).getUserId();
        const timecreated = CoreTimeUtils.now();

        return calendar.submitEventOnline(
            { ...readForm(form), id: eventId || -timecreated, timecreated, userid },
            siteId,
        );
    },
    // False for a forced offline deletion means that it still waits on the device. Otherwise the
    // service decides and its answer is passed on.
    async deleteEvent(calendar, id: number, name: string, deleteAll = false, forceOffline = false, siteId?: string) {
        if (!forceOffline) {
            return calendar.deleteEvent(id, name, deleteAll, siteId);
        }

        await AddonCalendarOffline.markDeleted(id, name, deleteAll, siteId);

        return false;
    },

    // The copies on the device.
    getEventFromLocalDb: (_, id: number, siteId?: string) => readLocalEvent(id, siteId),
    getAllEventsFromLocalDb: (_, siteId?: string) => readLocalEvents({}, siteId),
    // Finds the stored events that share a repeatid, so the events of one series.
    getLocalEventsByRepeatIdFromLocalDb: (_, repeatid: number, siteId?: string) =>
        readLocalEvents({ repeatid }, siteId),
    // The last argument is true just for an explicit false of addDefaultReminder. Leaving the
    // option out is the same as true, so the test must not become a plain negation.
    storeEventInLocalDb: (_, event: CalendarEventData, { siteId, addDefaultReminder }: StoreOptions = {}) =>
        storeEvents([event], siteId, addDefaultReminder === false),
    storeEventsInLocalDB: (_, events: CalendarEventData[], { siteId, addDefaultReminder }: StoreOptions = {}) =>
        storeEvents(events, siteId, addDefaultReminder === false),
    // Makes the same call as storeEventsInLocalDB, with the same rule for addDefaultReminder.
    updateLocalEvents: (_, events: CalendarEventData[], { siteId, addDefaultReminder }: StoreOptions = {}) =>
        storeEvents(events, siteId, addDefaultReminder === false),
    // The undefined fills the service's second parameter, so that siteId lands in the third.
    addDefaultEventReminder: (calendar, event: CalendarEventData, siteId?: string) =>
        calendar.addEventReminder(event, undefined, siteId),
    updateEventsReminders: followEvents,
    scheduleEventsNotifications: followEvents,

    // The app forgets all days, months and lists together.
    invalidateEventsList: (calendar, siteId?: string) => calendar.invalidateEvents(siteId),
    invalidateAllDayEvents: (calendar, siteId?: string) => calendar.invalidateEvents(siteId),
    // The date is unused, but its three parameters must stay: without them the year would be taken
    // for the siteId. The same goes for the other underscored parameters below.
    invalidateDayEvents: (calendar, _year: number, _month: number, _day: number, siteId?: string) =>
        calendar.invalidateEvents(siteId),
    invalidateAllMonthlyEvents: (calendar, siteId?: string) => calendar.invalidateEvents(siteId),
    invalidateMonthlyEvents: (calendar, _year: number, _month: number, siteId?: string) =>
        calendar.invalidateEvents(siteId),
    invalidateAllUpcomingEvents: (calendar, siteId?: string) => calendar.invalidateEvents(siteId),
    invalidateUpcomingEvents: (calendar, _courseId?: number, _categoryId?: number, siteId?: string) =>
        calendar.invalidateEvents(siteId),
    invalidateAllowedEventTypes: (calendar, _courseId?: number, siteId?: string) => calendar.invalidateEvents(siteId),
    // Forgets the answers for all courses, as the method is invalidated as a whole, whichever
    // course is given.
    invalidateAccessInformation: (_, _courseId?: number, siteId?: string) =>
        CoreSitePlugins.invalidateAllCallWSForMethod(ACCESS_INFORMATION, siteId),
    invalidateLookAhead: 'invalidateTimeFormat',
});

export const CALENDAR_HELPER = adapt(AddonCalendarHelper, {
    // A type without an icon gives an empty text, so plug-ins needn't check for undefined.
    getEventIcon: (_, type: AddonCalendarEventType) => AddonCalendarEventIcons[type] ?? '',
    // Goes to the calendar service itself, not to the CALENDAR proxy, whose function of this name
    // takes the siteId first.
    canEditEvents: (_, courseId?: number, siteId?: string) => AddonCalendar.canEditEvents(courseId, siteId),
    // Plug-ins count months from 1, but Date counts from 0. March comes in as 3 and becomes 2, and
    // the helper gets the first day of March.
    getOfflineMonthWeeks: (helper, year: number, month: number, siteId?: string) =>
        helper.getOfflineMonthWeeks(dayjs(new Date(year, month - 1, 1)), siteId),
});

export const CALENDAR_OFFLINE = adapt(AddonCalendarOffline, {
    saveEvent: (offline, eventId: number | undefined, form: EventForm, siteId?: string) =>
        offline.saveEvent(eventId, readForm(form), siteId),
    // A failed read gives undefined, which counts as having no edited events.
    hasEditedEvents: async (offline, siteId?: string) =>
        !!(await ignoreErrors(offline.getAllEditedEventsIds(siteId)))?.length,
    // No row is an error for plug-ins, so the missing row becomes a rejection instead of
    // undefined.
    async getDeletedEvent(_, id: number, siteId?: string) {
        const [row] = await readRows(DELETED_EVENTS, { id }, siteId);

        return row ?? Promise.reject(new Error('No records found.'));
    },
    getAllDeletedEvents: (_, siteId?: string) => readRows(DELETED_EVENTS, {}, siteId),
    // An event can wait both as changed and as deleted, so the Set leaves each id once: deleted 4
    // with changed 4 and -9 gives 4 and -9.
    async getAllEventsIds(_, siteId?: string) {
        const rows = await Promise.all([readRows(DELETED_EVENTS, {}, siteId), readRows(CHANGED_EVENTS, {}, siteId)]);

        return [...new Set(rows.flat().map(({ id }) => id))];
    },
});

export const CALENDAR_SYNC = adapt(AddonCalendarSync, {
    syncAllEvents: syncAll,
    // Calls the function below, which adds details to the service's own result, and not the
    // service directly.
    syncEvents: (_, siteId?: string) => syncEvents(siteId),
    // Resolves to undefined when nothing waits, so callers can't count on a result.
    syncEventsIfNeeded: async (_, siteId?: string) =>
        (await AddonCalendarOffline.hasOfflineData(siteId)) ? syncEvents(siteId) : undefined,
});

interface CalendarSyncResult {
    updated: boolean;
    warnings: string[];
    /**
     * The changed events as read after the sync. One that couldn't be read is left out.
     */
    events: CalendarEventData[];

    /** The site's ids of new events by those that they had on the device. */
    offlineIdMap: Record<number, number>;
    /**
     * Ids of events whose deletion waited before the sync and doesn't any more.
     */
    deleted: number[];

    /** The changed events. */
    toinvalidate: CalendarEventData[];
}

/** Sends what waits, and tells what has reached the site. */
async function syncEvents(siteId?: string): Promise<CalendarSyncResult> {
    // Runs once before and once after the sync. Both lists keep the order of the Promise.all call,
    // changed first and deleted second.
    const readWaiting = async (): Promise<[changed: number[], deleted: number[]]> => {
        const rows = await Promise.all([readRows(CHANGED_EVENTS, {}, siteId), readRows(DELETED_EVENTS, {}, siteId)]);

        return [rows[0].map(({ id }) => id), rows[1].map(({ id }) => id)];
    };
    // Must come before the sync, which takes rows away: their absence afterwards is the sign that
    // they were dealt with.
    const [changed, deleted] = await readWaiting();
    const { updated, warnings } = await AddonCalendarSync.syncEvents(siteId);
    const [stillChanged, stillDeleted] = await readWaiting();

    // Pairs each id that no longer waits with its id on the site. If -9, 5 and 7 waited, 7 still
    // does, and siteIds has 31 for -9, this gives -9 with 31 and 5 with 5.
    const sent = changed
        .filter(id => !stillChanged.includes(id))
        .map(id => [id, AddonCalendarSync.siteIds.get(id) ?? id] as const);
    // Reads by the site's id, as a new event is no longer known by its negative one. An event that
    // can't be read becomes undefined and is dropped below, so it doesn't fail the whole result.
    const events = await Promise.all(sent.map(([, id]) => ignoreErrors(AddonCalendar.getEventById(id, siteId))));
    const known = events.filter(event => !!event);

    // Just negative ids go into the map, so the example above gives 31 for -9 and leaves 5 out.
    // events and toinvalidate are one and the same array, so changing one changes both.
    return {
        updated,
        warnings,
        events: known,
        offlineIdMap: Object.fromEntries(sent.filter(([id]) => id < 0)),
        deleted: deleted.filter(id => !stillDeleted.includes(id)),
        toinvalidate: known,
    };
}

interface StoreOptions {
    siteId?: string;
    /**
     * Counts as true when left out.
     */
    addDefaultReminder?: boolean;
}

/** Only what the form has: plug-ins may hand over a whole event. */
function readForm(form: EventForm): CalendarEventFormData {
    const { description = '' } = form;

    // Naming each field keeps other members of a whole event out of the form. Missing values
    // become null or an empty text, while a 0 is kept because ?? replaces just null and undefined.
    // The repeat flags become 0 or 1, so a repeat of 3 gives 1, and isfiltered and knowntime are
    // null whatever was given.
    return {
        name: form.name,
        timestart: form.timestart,
        eventtype: form.eventtype,
        description: typeof description === 'string' ? description : (description.text ?? ''),
        location: form.location ?? '',
        categoryid: form.categoryid ?? null,
        courseid: form.courseid ?? null,
        groupcourseid: form.groupcourseid ?? null,
        groupid: form.groupid ?? null,
        duration: form.duration ?? CALENDAR_DURATIONS.NONE,
        timedurationuntil: form.timedurationuntil ?? null,
        timedurationminutes: form.timedurationminutes ?? null,
        repeat: Number(!!form.repeat),
        repeats: form.repeats ?? null,
        repeatid: form.repeatid ?? null,
        repeateditall: Number(!!form.repeateditall),
        isfiltered: null,
        knowntime: null,
    };
}

/** Leaves out the events of other courses and categories. */
function limitTo<List extends { events: CalendarEventData[] }>(
    list: List,
    courseId?: number,
    categoryId?: number,
): List {
    // An event without a course or category fits any wanted one, and a wanted id of 0 or undefined
    // sets no limit. With course 5 wanted, events of course 5 and those without a course stay, and
    // one of course 7 goes.
    const fits = (wanted?: number, id?: number): boolean => !wanted || !id || id === wanted;
    // Replaces the events of the given object, so whoever else holds that list sees the shorter
    // one too. An event has to fit both the course and the category.
    list.events = list.events.filter(
        event =>
            fits(courseId, event.course?.id ?? event.courseid) &&
            fits(categoryId, event.category?.id ?? event.categoryid),
    );

    return list;
}

/** @param initialTime Seconds. */
async function readPeriod(
    calendar: typeof AddonCalendar,
    initialTime?: number,
    daysToStart = 0,
    daysInterval = AddonCalendarProvider.DAYS_INTERVAL,
    siteId?: string,
): Promise<CalendarEventData[]> {
    // With nothing but defaults, the service's own list will do. An initialTime of 0 counts as not
    // given.
    if (!initialTime && !daysToStart && daysInterval === AddonCalendarProvider.DAYS_INTERVAL) {
        return calendar.getEventsList(siteId);
    }

    const site = await CoreSites.getSite(siteId);
    const courses = await CoreCourses.getUserCourses(true, site.getId());
    // Times are in seconds. From 1000000 with one day to start and an interval of one day, the
    // period runs from 1086400 to 1172799. The 1 taken off the end keeps the next period from
    // sharing a second with this one.
    const timestart = (initialTime || CoreTimeUtils.timestamp()) + daysToStart * CoreConstants.SECONDS_DAY;
    // Asks the site directly, as the service's own list takes no period. The site's home is added
    // to the user's courses so that its events are asked for too.
    const { events } = await site.read<{ events: CalendarEventData[] }>('core_calendar_get_calendar_events', {
        options: {
            userevents: true,
            siteevents: true,
            timestart,
            timeend: timestart + daysInterval * CoreConstants.SECONDS_DAY - 1,
        },
        events: { courseids: [...courses.map(({ id }) => id), site.getSiteHomeId()] },
    });

    return events;
}

async function followEvents(
    calendar: typeof AddonCalendar,
    events: CalendarEventData[],
    siteId?: string,
): Promise<void> {
    // Goes through the events one after another: each one's reminders are read first and then
    // handed to followEvent. A failure stops the loop and leaves the later events as they were.
    for (const event of events) {
        await followEvent(await calendar.getEventReminders(event.id, siteId), event, siteId);
    }
}
