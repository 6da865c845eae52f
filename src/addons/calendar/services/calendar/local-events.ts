import { CoreReminders, CoreRemindersService } from '@core/features/reminders/services/reminders';
import type { ReminderRow } from '@core/features/reminders/services/database/reminders';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { NgZone } from '@core/singletons/angular';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CALENDAR_COMPONENT } from '../../component';
import { AddonCalendarOffline } from '../calendar-offline';
import { type CalendarEventRow, EVENTS_TABLE } from '../database/calendar';
import type { CalendarEventData } from '../types';

/** What has a start that the user can be reminded of. */
export type EventWithStart = Pick<CalendarEventData, 'id' | 'name' | 'eventtype' | 'timestart'> & { url?: string };

/** The newest job of each site. Two that store the same new event would give it two reminders. */
const lastJobs = new Map<string, Promise<void>>();

/**
 * Keeps the events for times without a connection, and brings their reminders in line. Events that are seen for the first time
 * get a reminder at the usual time.
 *
 * @param isSent The user has written them, and the site has just taken them: they have the reminders that they are to have.
 */
export function storeEvents(
    events: CalendarEventData[],
    siteId = CoreSites.getCurrentSiteId(),
    isSent = false,
): Promise<void> {
    const job = (lastJobs.get(siteId) ?? Promise.resolve()).then(() =>
        // Nothing on the page shows it.
        NgZone.runOutsideAngular(() => store(events, siteId, isSent)),
    );
    lastJobs.set(siteId, ignoreErrors(job));

    return job;
}

/** Resolves when the events that were read so far have their reminders. */
export async function waitForStoredEvents(siteId: string): Promise<void> {
    await lastJobs.get(siteId);
}

async function store(events: CalendarEventData[], siteId: string, isSent: boolean): Promise<void> {
    if (!events.length) {
        return;
    }

    const db = await CoreSites.getSiteDb(siteId);
    const rows = new Map(events.map(event => [event.id, toRow(event)]));
    const [stored, reminders, editedIds] = await Promise.all([
        readRows([...rows.keys()], siteId),
        CoreReminders.getReminders({ component: CALENDAR_COMPONENT }, siteId),
        AddonCalendarOffline.getAllEditedEventsIds(siteId),
    ]);
    const reminded = new Map(reminders.map(({ instanceId, time }) => [instanceId, time]));
    // A change that waits counts until the site has it, and is compared then with what its author has seen.
    const changed = [...rows.values()].filter(
        row =>
            (isSent || !editedIds.includes(row.id)) &&
            !isOlder(row, stored.get(row.id)) &&
            // The site may have refused a change that has moved the reminders.
            (!isSame(row, stored.get(row.id)) || (reminded.get(row.id) ?? row.timestart) !== row.timestart),
    );

    await db.insertRecords(EVENTS_TABLE, changed);

    // Hundreds of new events one after the other would keep the page from the database for seconds.
    await allPromises(
        changed.map(row => {
            const ofEvent = reminders.filter(({ instanceId }) => instanceId === row.id);

            return !stored.has(row.id) && !ofEvent.length && !isSent
                ? addReminder({ ...row, url: row.url ?? '' }, undefined, siteId)
                : followEvent(ofEvent, row, siteId);
        }),
    );
}

/** Gives those the times that they have by now that come from an old answer. */
export async function moveEvents(events: CalendarEventData[], siteId: string): Promise<CalendarEventData[]> {
    const rows = await readRows(
        events.map(({ id }) => id),
        siteId,
    );

    return events.map(event => {
        const row = rows.get(event.id);

        return row && isOlder(event, row)
            ? { ...event, timestart: row.timestart, timeduration: row.timeduration }
            : event;
    });
}

/** Moves reminders to the event's start, and gives them its name. */
export async function followEvent(
    reminders: ReminderRow[],
    { timestart, name }: Pick<EventWithStart, 'timestart' | 'name'>,
    siteId?: string,
): Promise<void> {
    const title = await getPlainName(name);
    const outdated = reminders.filter(reminder => reminder.time !== timestart || reminder.title !== title);

    await Promise.all(
        outdated.map(reminder => CoreReminders.updateReminder({ ...reminder, time: timestart, title }, siteId)),
    );
}

/** @param timeBefore Seconds; the usual time unless given. Does nothing when there is one at that time. */
export async function addReminder(
    event: EventWithStart,
    timeBefore: number = CoreRemindersService.DEFAULT_REMINDER_TIMEBEFORE,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<void> {
    const owner = { component: CALENDAR_COMPONENT, instanceId: event.id };

    if ((await CoreReminders.getReminders({ ...owner, timebefore: timeBefore }, siteId)).length) {
        return;
    }

    await CoreReminders.addReminder(
        {
            ...owner,
            type: event.eventtype,
            time: event.timestart,
            timebefore: timeBefore,
            title: await getPlainName(event.name),
            url: event.url ?? '',
        },
        siteId,
    );
}

/**
 * The events of the device that a list of the site leaves out, though it should have them. Only those that the user is to be
 * reminded of.
 *
 * @param from Seconds.
 * @param to Seconds.
 */
export async function findMissingEvents(
    listed: CalendarEventData[],
    from: number,
    to: number,
    siteId: string,
): Promise<number[]> {
    const db = await CoreSites.getSiteDb(siteId);
    const [rows, reminders] = await Promise.all([
        db.getRecordsSelect<CalendarEventRow>(EVENTS_TABLE, 'id > 0 AND timestart BETWEEN ? AND ?', [from, to]),
        CoreReminders.getReminders({ component: CALENDAR_COMPONENT }, siteId),
    ]);
    const known = new Set(listed.map(({ id }) => id));
    const ringing = new Set(reminders.map(({ instanceId }) => instanceId));

    return rows.map(({ id }) => id).filter(id => !known.has(id) && ringing.has(id));
}

export async function readLocalEvent(id: number, siteId?: string): Promise<CalendarEventData> {
    const db = await CoreSites.getSiteDb(siteId);

    return fromRow(await db.getRecord<CalendarEventRow>(EVENTS_TABLE, { id }));
}

export async function readLocalEvents(
    conditions: Partial<CalendarEventRow> = {},
    siteId?: string,
): Promise<CalendarEventRow[]> {
    const db = await CoreSites.getSiteDb(siteId);

    return db.getRecords<CalendarEventRow>(EVENTS_TABLE, conditions);
}

async function readRows(ids: number[], siteId: string): Promise<Map<number, CalendarEventRow>> {
    const db = await CoreSites.getSiteDb(siteId);
    const { sql, params } = db.whereClauseList('id', ids);
    const rows = await db.getRecordsSelect<CalendarEventRow>(EVENTS_TABLE, sql, params);

    return new Map(rows.map(row => [row.id, row]));
}

function fromRow({ category, course, canedit, candelete, ...row }: CalendarEventRow): CalendarEventData {
    return {
        ...Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)),
        canedit: !!canedit,
        candelete: !!candelete,
        category: category ? CoreTextUtils.parseJSON(category) : undefined,
        course: course ? CoreTextUtils.parseJSON(course) : undefined,
    } as CalendarEventData;
}

function toRow(event: CalendarEventData): CalendarEventRow {
    return {
        id: event.id,
        name: event.name,
        description: event.description ?? '',
        eventtype: event.eventtype,
        timestart: event.timestart,
        timeduration: event.timeduration ?? 0,
        categoryid: event.categoryid ?? event.category?.id ?? null,
        courseid: event.course?.id ?? event.courseid ?? null,
        groupid: event.groupid ?? null,
        userid: event.userid ?? null,
        instance: event.instance ?? null,
        modulename: event.modulename ?? null,
        timemodified: event.timemodified ?? null,
        repeatid: event.repeatid ?? null,
        eventcount: event.eventcount ?? null,
        location: event.location ?? null,
        url: event.url ?? null,
        viewurl: event.viewurl ?? null,
        canedit: event.canedit ? 1 : 0,
        candelete: event.candelete ? 1 : 0,
        category: event.category ? JSON.stringify(event.category) : null,
        course: event.course ? JSON.stringify(event.course) : null,
    };
}

/** Whether the device has met a newer version. */
function isOlder(event: { timemodified?: number | null }, stored?: CalendarEventRow): boolean {
    return (event.timemodified ?? 0) < (stored?.timemodified ?? 0);
}

function isSame(row: CalendarEventRow, stored?: CalendarEventRow): boolean {
    return !!stored && Object.entries(row).every(([name, value]) => stored[name as keyof CalendarEventRow] === value);
}
