import { Injectable } from '@angular/core';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreCourses } from '@core/features/courses/services/courses';
import type { ReminderRow } from '@core/features/reminders/services/database/reminders';
import { CoreReminders, type ReminderNotificationData } from '@core/features/reminders/services/reminders';
import { CoreUser } from '@core/features/user/services/user';
import { CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { CALENDAR_FORMS, CALENDAR_TIME_FORMATS } from '@core/site-protocol/calendar';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { uniqueArray } from '@core/utils/lists';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { isPassingTrouble, isRefusedBySite } from '@core/utils/site-refusals';
import { CALENDAR_COMPONENT } from '../component';
import { isCalendarEnabled } from '../enabled';
import { AddonCalendarOffline, type CalendarEventFormData } from './calendar-offline';
import { AddonCalendarSync, CHANGED_EVENTS, DELETED_EVENTS } from './calendar-sync';
import {
    addReminder,
    type EventWithStart,
    findMissingEvents,
    followEvent,
    moveEvents,
    readLocalEvent,
    storeEvents,
    waitForStoredEvents,
} from './calendar/local-events';
import { findNeighbours, forgetTimezone, getEventsOfDay } from './calendar/site-days';
import { toHtml } from './calendar/typed-text';
import { EVENTS_TABLE } from './database/calendar';
import type { OfflineCalendarEventRow } from './database/calendar-offline';
import {
    AddonCalendarEventType,
    type CalendarDaysEvents,
    type CalendarEventData,
    type CalendarMonthAnswer,
} from './types';

const CACHE_KEY = 'mmaCalendar:';
const FROM_SITE: WSPreSets = { getFromCache: false, emergencyCache: false };

export interface CalendarSubmitOptions {
    siteId?: string;

    /** For new events: seconds before the start; nothing stands for the usual time. They take the place of those there are. */
    reminders?: { time?: number }[];
}

/** Reads and writes the events of the site, and keeps copies with their reminders. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarProvider {
    static readonly COMPONENT = CALENDAR_COMPONENT;

    /** Days ahead for which events are read to remind people of them. */
    static readonly DAYS_INTERVAL = 30;

    /** The setting with the week's first day, as a site has told it last. */
    static readonly STARTING_WEEK_DAY = 'addon_calendar_starting_week_day';

    // Reading events.

    /** Gives the copy on the device when the site can't be asked. An event that the site no longer gives is forgotten. */
    async getEventById(id: number, siteId = CoreSites.getCurrentSiteId()): Promise<CalendarEventData> {
        const site = await CoreSites.getSite(siteId);

        try {
            const { event } = await site.read<{ event: CalendarEventData }>(
                'core_calendar_get_calendar_event_by_id',
                { eventid: id },
                {
                    cacheKey: getEventCacheKey(id),
                    updateFrequency: CoreSite.FREQUENCY_RARELY,
                    // It is gone, and must not ring again.
                    deleteCacheIfWSError: true,
                },
            );
            void ignoreErrors(storeEvents([event], site.getId()));

            return (await moveEvents([event], site.getId()))[0];
        } catch (error) {
            if (isRefusedBySite(error)) {
                await this.deleteLocalEvent(id, siteId);

                throw error;
            }

            return readLocalEvent(id, siteId).catch(() => {
                throw error;
            });
        }
    }

    /** What the site itself says of an event now. @param asWritten To change it: in all its languages. */
    async getEventOnSite(id: number, asWritten: boolean, siteId?: string): Promise<CalendarEventData> {
        const site = await CoreSites.getSite(siteId);
        const { event } = await site.read<{ event: CalendarEventData }>(
            'core_calendar_get_calendar_event_by_id',
            { eventid: id },
            { ...FROM_SITE, saveToCache: false, typeExpected: 'record', ...(asWritten && { filter: false }) },
        );

        return event;
    }

    /**
     * The events of a day on the device.
     *
     * @param month 1 to 12.
     */
    async getDayEvents(
        year: number,
        month: number,
        day: number,
        ignoreCache = false,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<CalendarDaysEvents> {
        const start = dayjs(new Date(year, month - 1, day));
        const answers = await this.readWithNeighbours<CalendarDaysEvents>(start, 'day', ignoreCache, siteId);
        const listed = uniqueArray(
            answers.flatMap(answer => answer.events),
            'id',
        );
        const events = await moveEvents(listed, siteId);
        void ignoreErrors(storeEvents(events, siteId));

        return { events: getEventsOfDay(events, start) };
    }

    /**
     * The weeks of a month, with the events of each day on the device.
     *
     * @param month 1 to 12.
     */
    async getMonthlyEvents(
        year: number,
        month: number,
        ignoreCache = false,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<CalendarMonthAnswer> {
        const start = dayjs(new Date(year, month - 1, 1));
        const answers = await this.readWithNeighbours<CalendarMonthAnswer>(start, 'month', ignoreCache, siteId);
        const [answer] = answers;
        const days = answers.flatMap(({ weeks }) => weeks.flatMap(week => week.days));
        const listed = uniqueArray(
            days.flatMap(day => day.events),
            'id',
        );
        const events = await moveEvents(listed, siteId);

        void ignoreErrors(storeEvents(events, siteId));
        if (CoreNetwork.isOnline() && answer.daynames?.[0]) {
            const site = await CoreSites.getSite(siteId);
            void ignoreErrors(
                site.setLocalSiteConfig(AddonCalendarProvider.STARTING_WEEK_DAY, answer.daynames[0].dayno),
            );
        }
        for (const day of answer.weeks.flatMap(week => week.days)) {
            day.events = getEventsOfDay(events, start.date(day.mday));
        }

        return answer;
    }

    async getUpcomingEvents(ignoreCache = false, siteId = CoreSites.getCurrentSiteId()): Promise<CalendarDaysEvents> {
        const answer = await this.readUpcoming(ignoreCache ? FROM_SITE : {}, siteId);
        void ignoreErrors(storeEvents(answer.events, siteId));

        return answer;
    }

    /** Brings up to date what the device has of today, of the day of an event, of their months, and of the next events. */
    async renew(timestart: number, siteId: string): Promise<void> {
        const preSets = { mustBeStored: true };
        const days = [CoreTimeUtils.now(), timestart * 1000].map(time => dayjs(time));

        await Promise.allSettled([
            this.readUpcoming(preSets, siteId),
            ...days.flatMap(day => [
                this.readPeriod(day, 'day', preSets, siteId),
                this.readPeriod(day, 'month', preSets, siteId),
            ]),
        ]);
    }

    /** The events of the next days, which the user is to be reminded of. */
    async getEventsList(siteId?: string): Promise<CalendarEventData[]> {
        const site = await CoreSites.getSite(siteId);
        const timestart = CoreTimeUtils.timestamp();
        const timeend = timestart + AddonCalendarProvider.DAYS_INTERVAL * CoreConstants.SECONDS_DAY - 1;
        const [courses, groups] = await Promise.all([
            CoreCourses.getUserCourses(false, site.getId()),
            CoreGroups.getAllUserGroups(site.getId()),
        ]);

        const { events } = await site.read<CalendarDaysEvents>(
            'core_calendar_get_calendar_events',
            {
                options: {
                    userevents: true,
                    siteevents: true,
                    timestart,
                    timeend,
                },
                events: {
                    courseids: [...courses.map(({ id }) => id), site.getSiteHomeId()],
                    groupids: groups.map(({ id }) => id),
                },
            },
            {
                // The times are others with every call.
                cacheKey: `${CACHE_KEY}list`,
                getCacheUsingCacheKey: true,
                uniqueCacheKey: true,
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
        );
        await storeEvents(events, site.getId());
        void ignoreErrors(this.forgetCancelledEvents(events, timestart, timeend, site.getId()));

        return events;
    }

    /** What was cancelled must not ring. The list has not all that others show, so the site is asked for each. */
    private async forgetCancelledEvents(
        listed: CalendarEventData[],
        from: number,
        to: number,
        siteId: string,
    ): Promise<void> {
        const ids = await findMissingEvents(listed, from, to, siteId);

        await Promise.allSettled(
            ids.map(async id => {
                await this.invalidateEvent(id, siteId);
                await this.getEventById(id, siteId);
            }),
        );
    }

    // What the user may do, and likes.

    /** The types of events that the user may write, in a course or anywhere. */
    async getAllowedEventTypes(courseId?: number, siteId?: string): Promise<AddonCalendarEventType[]> {
        const site = await CoreSites.getSite(siteId);
        const { allowedeventtypes = [] } = await site.read<{ allowedeventtypes?: AddonCalendarEventType[] }>(
            'core_calendar_get_allowed_event_types',
            courseId ? { courseid: courseId } : {},
            { cacheKey: getTypesCacheKey(courseId), isSecondary: true },
        );

        return allowedeventtypes;
    }

    /** Older sites take no events from apps. */
    canEditEventsInSite(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.isVersionGreaterEqualThan('3.7.1');
    }

    async canEditEvents(courseId?: number, siteId?: string): Promise<boolean> {
        try {
            const site = await CoreSites.getSite(siteId);

            return this.canEditEventsInSite(site) && !!(await this.getAllowedEventTypes(courseId, siteId)).length;
        } catch (error) {
            // People write events for themselves also where nobody can ask for the other kinds.
            return isPassingTrouble(error);
        }
    }

    /** How many days ahead the user wants to see; without an end when nobody has said it. */
    async getCalendarLookAhead(siteId?: string): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const preference = await ignoreErrors(CoreUser.getUserPreference('calendar_lookahead', site.getId()));
        const days = parseInt(preference ?? site.getStoredConfig('calendar_lookahead') ?? '', 10);

        return Number.isNaN(days) ? Infinity : days;
    }

    /** A format for `userDate`. */
    async getCalendarTimeFormat(siteId?: string): Promise<string> {
        const site = await CoreSites.getSite(siteId);
        const preference = await ignoreErrors(CoreUser.getUserPreference('calendar_timeformat', site.getId()));
        const format = preference && preference !== '0' ? preference : site.getStoredConfig('calendar_site_timeformat');

        if (format === CALENDAR_TIME_FORMATS.TF_12) {
            return Translate.instant('core.strftimetime12');
        }
        if (format === CALENDAR_TIME_FORMATS.TF_24) {
            return Translate.instant('core.strftimetime24');
        }

        return !format || format === '0' ? Translate.instant('core.strftimetime') : format;
    }

    isCalendarDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        return !isCalendarEnabled(site);
    }

    async isDisabled(siteId?: string): Promise<boolean> {
        return this.isCalendarDisabledInSite(await CoreSites.getSite(siteId));
    }

    // Writing times.

    /** Names a day: "Today", or "Friday, 3 May". Milliseconds. */
    getDayRepresentation(time: number, useCommonWords = true): string {
        const days = dayjs(time).startOf('day').diff(dayjs(CoreTimeUtils.now()).startOf('day'), 'day', true);
        const word = useCommonWords && { '-1': 'yesterday', '0': 'today', '1': 'tomorrow' }[String(Math.round(days))];

        return word
            ? Translate.instant(`addon.calendar.${word}`)
            : CoreTimeUtils.userDate(time, 'core.strftimedayshort');
    }

    /** @param shownDay The day of the list, in milliseconds. Without one, the text names the day. */
    formatEventTime(
        { timestart, timeduration = 0 }: Pick<CalendarEventData, 'timestart' | 'timeduration'>,
        format: string,
        shownDay?: number,
    ): string {
        const write = (seconds: number, day?: number): string => {
            const time = CoreTimeUtils.userDate(seconds * 1000, format);

            return day !== undefined && dayjs(seconds * 1000).isSame(day, 'day')
                ? time
                : `${this.getDayRepresentation(seconds * 1000)}, ${time}`;
        };
        const start = write(timestart, shownDay);

        return timeduration ? `${start} – ${write(timestart + timeduration, shownDay ?? timestart * 1000)}` : start;
    }

    // Writing events. What is handed over is on the device first.

    /**
     * @param eventId Nothing for a new event, or a number below 0 by which it is found again when it is refused.
     * @returns Whether the site has it, and the event as it is now. Rejects when the site has refused it.
     */
    async submitEvent(
        eventId: number | undefined,
        data: CalendarEventFormData,
        { siteId = CoreSites.getCurrentSiteId(), reminders }: CalendarSubmitOptions = {},
    ): Promise<{ sent: boolean; event: CalendarEventData | OfflineCalendarEventRow }> {
        // The site may have got it while its form was open.
        const id = AddonCalendarSync.siteIds.get(eventId ?? 0) ?? eventId;
        const row = await AddonCalendarOffline.saveEvent(id, data, siteId);
        await this.setEventReminders(row, reminders, siteId);

        const answer = await AddonCalendarSync.deliverForAnswer(CHANGED_EVENTS, row, siteId);

        return { sent: !!answer, event: answer?.event ?? row };
    }

    /** Replaces the reminders of an event, or keeps them if none are given. Either way they follow its time. */
    async setEventReminders(
        row: OfflineCalendarEventRow,
        reminders: CalendarSubmitOptions['reminders'],
        siteId?: string,
    ): Promise<void> {
        const event = { ...row, name: toHtml(row.name) };
        if (reminders) {
            await ignoreErrors(
                CoreReminders.removeReminders({ instanceId: event.id, component: CALENDAR_COMPONENT }, siteId),
            );
        }
        // One after the other: equal ones must see each other.
        for (const { time } of reminders ?? []) {
            await ignoreErrors(this.addEventReminder(event, time, siteId));
        }
        await ignoreErrors(followEvent(await this.getEventReminders(event.id, siteId), event, siteId));
    }

    async submitEventOnline(row: OfflineCalendarEventRow, siteId?: string): Promise<CalendarEventData> {
        const site = await CoreSites.getSite(siteId);
        const { timecreated: _, ...fields } = row;
        const isNew = row.id < 0;
        const formdata = CoreUtils.objectToGetParams({
            ...fields,
            id: isNew ? 0 : row.id,
            isfiltered: undefined,
            knowntime: undefined,
            // The site reads a box that is not ticked as one that is sent.
            repeat: !!row.repeat || undefined,
            description: { text: row.description, format: 1 },
            userid: site.getUserId(),
            visible: 1,
            instance: 0,
            [isNew ? CALENDAR_FORMS.CREATE : CALENDAR_FORMS.UPDATE]: 1,
        });
        const { event, validationerror } = await site.write<{ event?: CalendarEventData; validationerror?: boolean }>(
            'core_calendar_submit_create_update_form',
            { formdata },
            { typeExpected: 'record' },
        );

        if (validationerror || !event) {
            throw new CoreWSError({
                message: Translate.instant('core.invalidformdata'),
                errorcode: 'validationerror',
            });
        }

        if (isNew) {
            await ignoreErrors(this.adoptReminders(row.id, event.id, site.getId()));
        }
        // Without a connection, the answer of before would show, and move the reminders back.
        await ignoreErrors(
            site.editWsCacheForKey(getEventCacheKey(event.id), (stored: { event: CalendarEventData }) => {
                stored.event = event;
            }),
        );
        await ignoreErrors(storeEvents([event], site.getId(), true));
        await ignoreErrors(this.showInLists(event, site));

        return event;
    }

    /** Takes events from the stored days, months and lists: the connection may end before these are read again. */
    async removeFromLists(ids: number[], siteId?: string): Promise<void> {
        await changeLists(await CoreSites.getSite(siteId), events => events.filter(({ id }) => !ids.includes(id)));
    }

    /** Has them show an event as it is now. */
    private async showInLists(event: CalendarEventData, site: CoreSite): Promise<void> {
        const start = dayjs(event.timestart * 1000);
        const add = (list: CalendarDaysEvents): void => {
            const others = list.events.filter(({ id }) => id !== event.id);
            list.events = [...others, event].sort((a, b) => a.timestart - b.timestart);
        };

        await changeLists(site, events => events.map(other => (other.id === event.id ? event : other)));
        await Promise.all([
            site.editWsCacheForKey(getPeriodCacheKey(start, 'day'), add),
            site.editWsCacheForKey<CalendarMonthAnswer>(getPeriodCacheKey(start, 'month'), ({ weeks }) =>
                weeks
                    .flatMap(week => week.days)
                    .filter(({ mday }) => mday === start.date())
                    .forEach(add),
            ),
        ]);

        const isUpcoming = await this.isUpcoming(event, site.getId());
        await site.editWsCacheForKey<CalendarDaysEvents>(getUpcomingCacheKey(), list => {
            if (isUpcoming) {
                add(list);
            } else {
                list.events = list.events.filter(({ id }) => id !== event.id);
            }
        });
    }

    private async isUpcoming({ timestart, timeduration = 0 }: CalendarEventData, siteId: string): Promise<boolean> {
        const lookAhead = await this.getCalendarLookAhead(siteId);
        const lastDay = dayjs(CoreTimeUtils.now()).endOf('day').unix();

        return (
            timestart + timeduration >= CoreTimeUtils.timestamp() &&
            timestart <= lastDay + lookAhead * CoreConstants.SECONDS_DAY
        );
    }

    /** Gives the reminders of an event that was written on the device to the site's one. */
    async adoptReminders(offlineId: number, eventId: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const onSite = { instanceId: eventId, component: CALENDAR_COMPONENT };

        // Somebody may have looked at it already: then the app has given it one at the usual time.
        await waitForStoredEvents(siteId);
        if ((await this.getEventReminders(offlineId, siteId)).length) {
            await CoreReminders.removeReminders(onSite, siteId);
        }
        await CoreReminders.updateReminders(onSite, { ...onSite, instanceId: offlineId }, siteId);
    }

    /**
     * @param knowntime When the event had been changed last, in seconds, as the user has seen it. They are asked before they
     * delete a newer version.
     * @returns Whether the site has deleted it. If not, it does so later.
     */
    async deleteEvent(
        eventId: number,
        name: string,
        deleteAll = false,
        siteId = CoreSites.getCurrentSiteId(),
        knowntime?: number | null,
    ): Promise<boolean> {
        const id = AddonCalendarSync.siteIds.get(eventId) ?? eventId;
        if (eventId < 0) {
            // Also when the site has got it: it may have been changed since.
            await AddonCalendarOffline.deleteEvent(eventId, siteId);
        }
        if (id < 0) {
            await this.deleteLocalEvent(id, siteId);

            return true;
        }

        const row = await AddonCalendarOffline.markDeleted(id, name, deleteAll, siteId, knowntime);

        return AddonCalendarSync.deliver(DELETED_EVENTS, row, siteId);
    }

    async deleteEventOnline(id: number, deleteAll = false, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write(
            'core_calendar_delete_calendar_events',
            { events: [{ eventid: id, repeat: deleteAll }] },
            { responseExpected: false },
        );
    }

    // Reminders, and the copies on the device.

    getEventReminders(eventId: number, siteId?: string): Promise<ReminderRow[]> {
        return CoreReminders.getReminders({ instanceId: eventId, component: CALENDAR_COMPONENT }, siteId);
    }

    /** @param timeBefore Seconds; the usual time unless given. */
    addEventReminder(event: EventWithStart, timeBefore?: number, siteId?: string): Promise<void> {
        // The site may have got it while the user chose the time.
        const id = AddonCalendarSync.siteIds.get(event.id) ?? event.id;

        return addReminder({ ...event, id }, timeBefore, siteId);
    }

    /** Forgets an event, and the reminders of it. */
    async deleteLocalEvent(id: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await Promise.all([
            ignoreErrors(db.deleteRecords(EVENTS_TABLE, { id })),
            ignoreErrors(CoreReminders.removeReminders({ instanceId: id, component: CALENDAR_COMPONENT }, siteId)),
        ]);
    }

    /** Reads what lies ahead, so that the user is reminded of it. */
    async updateSiteEventReminders(siteId: string): Promise<void> {
        if (!(await this.isDisabled(siteId))) {
            await this.getEventsList(siteId);
        }
    }

    /** Does the same for one account, or for all. */
    async updateAllSitesEventReminders(siteId?: string): Promise<void> {
        const siteIds = siteId ? [siteId] : await CoreSites.getLoggedInSitesIds();

        await allPromises(siteIds.map(id => this.updateSiteEventReminders(id)));
    }

    /** Opens the event of a reminder. */
    async notificationClicked({ instanceId, reminderId, siteId }: ReminderNotificationData): Promise<void> {
        if (await this.isDisabled(siteId)) {
            return;
        }

        // An event that was written on the device has got another id on the site, and its reminder knows it.
        const selector = { id: reminderId, component: CALENDAR_COMPONENT };
        const [reminder] = instanceId < 0 ? await ignoreErrors(CoreReminders.getReminders(selector, siteId), []) : [];
        const eventId = reminder?.instanceId ?? instanceId;

        await CoreNavigator.navigateToSitePath('calendar', {
            siteId,
            preferCurrentTab: false,
            nextNavigation: { path: `calendar/event/${eventId}`, isSitePath: true },
        });
    }

    // Having stored answers read anew.

    async invalidateEvent(id: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(getEventCacheKey(id));
    }

    /** All days, months and lists. */
    async invalidateEvents(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKeyStartingWith(CACHE_KEY);
    }

    async invalidateTimeFormat(siteId?: string): Promise<void> {
        await Promise.all([
            CoreUser.invalidateUserPreference('calendar_timeformat', siteId),
            CoreUser.invalidateUserPreference('calendar_lookahead', siteId),
            forgetTimezone(siteId),
        ]);
    }

    /** What the site has for a day or month, and for those beside it that share some time with it there. */
    private async readWithNeighbours<T>(
        start: Dayjs,
        unit: 'day' | 'month',
        ignoreCache: boolean,
        siteId?: string,
    ): Promise<[T, ...T[]]> {
        const read = (date: Dayjs): Promise<T> => this.readPeriod(date, unit, ignoreCache ? FROM_SITE : {}, siteId);
        const readNeighbours = async (): Promise<(T | undefined)[]> => {
            const neighbours = await findNeighbours(start, unit, siteId);

            // Without a connection some may have never been seen.
            return Promise.all(neighbours.map(date => (ignoreCache ? read(date) : ignoreErrors(read(date)))));
        };
        const [own, neighbours] = await Promise.all([read(start), readNeighbours()]);

        return [own, ...neighbours.filter(answer => answer !== undefined)];
    }

    private readPeriod<T>(date: Dayjs, unit: 'day' | 'month', preSets: WSPreSets, siteId?: string): Promise<T> {
        const isDay = unit === 'day';

        return this.read(
            isDay ? 'core_calendar_get_calendar_day_view' : 'core_calendar_get_calendar_monthly_view',
            { year: date.year(), month: date.month() + 1, ...(isDay ? { day: date.date() } : { mini: true }) },
            { ...preSets, cacheKey: getPeriodCacheKey(date, unit) },
            siteId,
        );
    }

    private readUpcoming(preSets: WSPreSets, siteId: string): Promise<CalendarDaysEvents> {
        return this.read(
            'core_calendar_get_calendar_upcoming_view',
            {},
            { ...preSets, cacheKey: getUpcomingCacheKey(), typeExpected: 'record' },
            siteId,
        );
    }

    private async read<T>(name: string, parameters: object, preSets: WSPreSets, siteId?: string): Promise<T> {
        const site = await CoreSites.getSite(siteId);

        return site.read<T>(name, parameters, { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...preSets });
    }
}

export const AddonCalendar = makeSingleton(AddonCalendarProvider);

const getEventCacheKey = (id: number): string => `${CACHE_KEY}event:${id}`;
const getPeriodCacheKey = (date: Dayjs, unit: 'day' | 'month'): string =>
    `${CACHE_KEY}${unit}:${date.format(unit === 'day' ? 'YYYY:M:D' : 'YYYY:M')}`;
const getUpcomingCacheKey = (): string => `${CACHE_KEY}upcoming`;
const getTypesCacheKey = (courseId = 0): string => `${CACHE_KEY}types:${courseId}`;

/** Changes the events of all stored days, months and lists. */
function changeLists(site: CoreSite, change: (events: CalendarEventData[]) => CalendarEventData[]): Promise<void> {
    return site.editWsCacheForKeyStartingWith<CalendarMonthAnswer | CalendarDaysEvents | object>(CACHE_KEY, answer => {
        const lists = 'weeks' in answer ? answer.weeks.flatMap(week => week.days) : [answer];
        for (const list of lists.filter(candidate => 'events' in candidate)) {
            list.events = change(list.events);
        }
    });
}
