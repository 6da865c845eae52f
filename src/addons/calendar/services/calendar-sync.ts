import { Injectable } from '@angular/core';
import { putIntoLanguages } from '@core/classes/outbox/languages';
import { CoreOutdatedWorkError, type Outbox, type OutboxItem, type SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { CLOCK_TOLERANCE, hasSameWords, isSameContent } from '@core/classes/outbox/same-text';
import { getSentRows } from '@core/classes/outbox/versions';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CALENDAR_DURATIONS } from '@core/site-protocol/calendar';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { isGoneFromSite } from '@core/utils/site-refusals';
import { AddonCalendar } from './calendar';
import { AddonCalendarHelper } from './calendar-helper';
import { AddonCalendarOffline } from './calendar-offline';
import { describeEvent } from './calendar/describe-event';
import { readLocalEvent, storeEvents } from './calendar/local-events';
import { toHtml } from './calendar/typed-text';
import { type CalendarEventRow, EVENTS_TABLE } from './database/calendar';
import {
    DELETED_EVENTS_TABLE,
    type DeletedCalendarEventRow,
    EVENTS_TABLE as CHANGED_EVENTS_TABLE,
    type OfflineCalendarEventRow,
} from './database/calendar-offline';
import type { CalendarEventData } from './types';

/** All changes of a calendar are one item. */
export const CALENDAR_SYNC_ID = 'calendar';

/** Its form blocks this id while an event is changed: what waits of others is sent meanwhile. */
export const getEventBlockId = (eventId: number): string => `event#${eventId}`;

/** Tells the drafts of different events apart. */
export const getFormName = (eventId?: number): string => `calendar_event_${eventId ?? 'new'}`;

export interface CalendarSyncResult extends SyncResult {
    /** The event that was sent last, as the site has it. */
    event?: CalendarEventData;
}

export const DELETED_EVENTS: Outbox<DeletedCalendarEventRow, CalendarSyncResult> = {
    table: DELETED_EVENTS_TABLE,
    isTrivial: true,
    getItem: ({ id, name }) => ({
        ...getItem(id),
        name,
        label: Translate.instant('core.delete'),
        page: `calendar/event/${id}`,
    }),

    async send({ id, repeat }, siteId) {
        try {
            await AddonCalendar.deleteEventOnline(id, !!repeat, siteId);
        } catch (error) {
            if (!isGoneFromSite(error)) {
                throw error;
            }
        }

        const ids = repeat ? await getSeries(id, siteId) : [id];
        await ignoreErrors(AddonCalendar.removeFromLists(ids, siteId));
        await Promise.all(
            ids.flatMap(eventId => [
                // Read once more from what the device has kept, it would come back, and ring.
                AddonCalendar.invalidateEvent(eventId, siteId),
                AddonCalendar.deleteLocalEvent(eventId, siteId),
                // A change of it has nowhere to go.
                AddonCalendarOffline.deleteEvent(eventId, siteId),
            ]),
        );
    },

    versions: {
        column: 'knowntime',

        async read({ id, knowntime, timemodified }, siteId) {
            const event = await AddonCalendar.getEventOnSite(id, false, siteId);
            const time = event.timemodified ?? 0;
            if (knowntime === time || (await isOwnVersion(id, siteId))) {
                return undefined;
            }

            return {
                id: time,
                reason: Translate.instant('core.warningchangedonsite'),
                isSeenByOldRow: time <= timemodified / 1000,
                compare: () => ({ onSite: describeOnSite(event) }),
            };
        },
    },

    // Nothing is known of its day any more.
    renew: (_, { siteId }) => AddonCalendar.renew(CoreTimeUtils.timestamp(), siteId),
};

export const CHANGED_EVENTS: Outbox<OfflineCalendarEventRow, CalendarSyncResult> = {
    table: CHANGED_EVENTS_TABLE,
    getItem: event => ({
        ...getItem(event.id),
        name: toHtml(event.name),
        text: `<h3>${toHtml(event.name)}</h3>${event.description ?? ''}`,
        page: `calendar/edit/${event.id}`,
    }),

    async send(row, siteId) {
        const texts = hasSeenLanguages(row) ? row : await findLanguages(row, ...(await readVersions(row.id, siteId)));
        if (!texts) {
            // They have changed since the comparison.
            throw new CoreOutdatedWorkError(Translate.instant('core.newerversioninfo'));
        }

        // The site may have it from a version that was sent before.
        const id = AddonCalendarSync.siteIds.get(row.id) ?? row.id;
        const event = await AddonCalendar.submitEventOnline({ ...row, ...texts, id }, siteId);
        if (row.id > 0) {
            return { event };
        }

        AddonCalendarSync.siteIds.set(row.id, event.id);

        return { event, newId: event.id };
    },

    isVersionOf: (row, { id }) => row.id === id,
    change: async (row, siteId, id) => ({ event: await AddonCalendar.submitEventOnline({ ...row, id }, siteId) }),
    takeBack: ({ name, repeat }, siteId, id) => AddonCalendarOffline.markDeleted(id, name, !!repeat, siteId),

    async isOnSite(row, siteId, lastId, since) {
        if (row.id > 0) {
            await AddonCalendar.invalidateEvent(row.id, siteId);
            const event = await AddonCalendar.getEventById(row.id, siteId);
            const isThere =
                isSameEvent(event, row) || isSameEvent(await AddonCalendar.getEventOnSite(row.id, true, siteId), row);
            if (isThere) {
                await ignoreErrors(storeEvents([event], siteId, true));
            }

            return isThere;
        }

        const start = dayjs(row.timestart * 1000);
        const { events } = await AddonCalendar.getDayEvents(
            start.year(),
            start.month() + 1,
            start.date(),
            true,
            siteId,
        );
        const found = events.find(
            event =>
                event.id > lastId &&
                // Somebody may write it although it has long been there.
                (event.timemodified ?? since) >= since - CLOCK_TOLERANCE &&
                isAtSameTime(event, row) &&
                (!event.userid || event.userid === row.userid),
        );

        if (found) {
            AddonCalendarSync.siteIds.set(row.id, found.id);
            await ignoreErrors(AddonCalendar.adoptReminders(row.id, found.id, siteId));
        }

        return found?.id;
    },

    versions: {
        column: 'knowntime',

        async read(row, siteId) {
            const { id, knowntime, timecreated } = row;
            if (id < 0) {
                return undefined;
            }

            const written = await AddonCalendar.getEventOnSite(id, true, siteId);
            const shown = row.isfiltered ? await AddonCalendar.getEventOnSite(id, false, siteId) : written;
            const isClear = !row.isfiltered || !!(await findLanguages(row, shown, written));
            const time = written.timemodified ?? 0;
            // Whoever has seen one language only decides about the others: see `hasSeenLanguages`.
            const version = isClear ? time : -time;
            if (knowntime === version || (isClear && (await isOwnVersion(id, siteId)))) {
                return undefined;
            }

            return {
                id: version,
                reason: Translate.instant('core.warningchangedonsite'),
                isSeenByOldRow: isClear && time <= timecreated / 1000,
                compare: () => ({ onSite: describeOnSite(isClear ? shown : written), own: describeEvent(row) }),
            };
        },
    },

    passDraftOn: ({ id }, siteId, newId) => CoreEditorOffline.renameForm(getFormName(id), getFormName(newId), siteId),

    renew: ({ timestart }, { siteId }) => AddonCalendar.renew(timestart, siteId),

    /** Of an event that was refused nobody wants to be reminded. One that was sent has its reminders by another id. */
    async removeFiles({ id }, siteId) {
        if (id < 0) {
            await AddonCalendar.deleteLocalEvent(id, siteId);
        }
    },
};

/** Sends the events that the user has written, changed and deleted. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarSyncProvider extends CoreOutboxSyncProvider<CalendarSyncResult> {
    static readonly AUTO_SYNCED = 'addon_calendar_autom_synced';

    override readonly syncedEvent = AddonCalendarSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'addon.calendar.calendarevent';
    protected override readonly outboxes = [DELETED_EVENTS, CHANGED_EVENTS];

    /** The site's ids of events that were written on the device, by the ids that they had there. */
    readonly siteIds = new Map<number, number>();

    constructor() {
        super('AddonCalendarSync');
    }

    syncEvents(siteId?: string): Promise<CalendarSyncResult> {
        return this.syncItem(CALENDAR_SYNC_ID, siteId);
    }

    protected override async afterSync(_item: unknown, siteId: string): Promise<void> {
        await AddonCalendar.invalidateEvents(siteId);
    }
}

export const AddonCalendarSync = makeSingleton(AddonCalendarSyncProvider);

const getItem = (id: number): OutboxItem => ({ syncId: CALENDAR_SYNC_ID, blockId: getEventBlockId(id) });

/** Whether the site has an event as this device has sent it, new or changed. */
async function isOwnVersion(id: number, siteId: string): Promise<boolean> {
    const localIds = [...AddonCalendarSync.siteIds].filter(([, onSite]) => onSite === id).map(([localId]) => localId);
    const sent = await Promise.all(
        [id, ...localIds].map(eventId => getSentRows(CHANGED_EVENTS, getItem(eventId), siteId)),
    );
    // The site may show it in another language than it was written in.
    const versions = sent.flat().length ? await readVersions(id, siteId) : [];

    return sent.flat().some(row => versions.some(version => isSameEvent(version, row)));
}

/**
 * Whether the texts of a change can replace those of the site in all languages. If the form had only one, its author has
 * to see the others first. Then the time of the version that they have seen is negative.
 */
const hasSeenLanguages = ({ isfiltered, knowntime }: OfflineCalendarEventRow): boolean =>
    !isfiltered || (knowntime ?? 0) < 0;

function describeOnSite(event: CalendarEventData): string {
    const { timeduration = 0, timestart } = event;

    return describeEvent({
        ...readTexts(event),
        timestart,
        duration: timeduration ? CALENDAR_DURATIONS.UNTIL : CALENDAR_DURATIONS.NONE,
        timedurationuntil: timestart + timeduration,
    });
}

type Texts = Pick<OfflineCalendarEventRow, 'name' | 'location' | 'description'>;

/** The site's event in the user's language, and in all. */
async function readVersions(id: number, siteId?: string): Promise<[CalendarEventData, CalendarEventData]> {
    return Promise.all([
        AddonCalendar.getEventOnSite(id, false, siteId),
        AddonCalendar.getEventOnSite(id, true, siteId),
    ]);
}

/**
 * Adds the languages that the site has of an event to texts from a form that had but one.
 *
 * @returns Nothing when it isn't clear how.
 */
async function findLanguages(
    own: Texts,
    shown: CalendarEventData,
    written: CalendarEventData,
): Promise<Texts | undefined> {
    const [all, one] = [written, shown].map(readTexts);
    const [name, location, description] = await Promise.all([
        putIntoLanguages(all.name, one.name, own.name),
        putIntoLanguages(all.location, one.location, own.location),
        putIntoLanguages(all.description, one.description, own.description),
    ]);

    return name === undefined || location === undefined || description === undefined
        ? undefined
        : { name, location, description };
}

/** As they stand in the form: the site sends plain words as HTML, and takes them as they are typed. */
export const readTexts = ({ name, location, description }: CalendarEventData): Texts => ({
    name: CoreTextUtils.decodeHTMLEntities(name),
    location: CoreTextUtils.decodeHTMLEntities(location),
    description: description ?? '',
});

function isAtSameTime({ name, timestart, eventtype }: CalendarEventData, row: OfflineCalendarEventRow): boolean {
    return (
        timestart === row.timestart &&
        eventtype === row.eventtype &&
        // Sites take typed tags for words, or leave them out.
        [row.name, CoreTextUtils.escapeHTML(row.name)].some(typed => hasSameWords(name, typed))
    );
}

/** Whether the site has the event as the user has changed it. */
function isSameEvent(event: CalendarEventData, row: OfflineCalendarEventRow): boolean {
    const changed = AddonCalendarHelper.formatOfflineEventData(row);

    return (
        isAtSameTime(event, row) &&
        (event.timeduration ?? 0) === changed.timeduration &&
        hasSameWords(event.location ?? '', changed.location ?? '') &&
        isSameContent(event.description ?? '', row.description ?? '')
    );
}

/** The events of the series that are on the device. */
async function getSeries(id: number, siteId: string): Promise<number[]> {
    const db = await CoreSites.getSiteDb(siteId);
    const event = await ignoreErrors(readLocalEvent(id, siteId));
    const rows = event?.repeatid
        ? await db.getRecords<CalendarEventRow>(EVENTS_TABLE, { repeatid: event.repeatid })
        : [];

    return [...new Set([id, ...rows.map(row => row.id)])];
}
