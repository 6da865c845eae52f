import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { storeWork } from '@core/classes/outbox/store-work';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import {
    DELETED_EVENTS_TABLE,
    type DeletedCalendarEventRow,
    EVENTS_TABLE,
    type OfflineCalendarEventRow,
} from './database/calendar-offline';

/** An event as the form gives it. */
export type CalendarEventFormData = Omit<OfflineCalendarEventRow, 'id' | 'timecreated' | 'userid'>;

/** Keeps the events that the user has written, changed or deleted until the site knows of it. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarOfflineProvider {
    /** @param eventId Nothing for a new event. */
    async saveEvent(
        eventId: number | undefined,
        data: CalendarEventFormData,
        siteId?: string,
    ): Promise<OfflineCalendarEventRow> {
        const site = await CoreSites.getSite(siteId);
        const timecreated = CoreTimeUtils.now();
        const row = { ...data, id: eventId || -timecreated, timecreated, userid: site.getUserId() };
        await storeWork(site, EVENTS_TABLE, [row]);

        return row;
    }

    async deleteEvent(id: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(EVENTS_TABLE, { id });
    }

    /** Rejects when nothing of it waits. */
    async getEvent(id: number, siteId?: string): Promise<OfflineCalendarEventRow> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord(EVENTS_TABLE, { id });
    }

    /** A change that the site has refused stands in its form only: the calendar shows the event as it is. */
    async getAllEditedEvents(siteId?: string): Promise<OfflineCalendarEventRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<OfflineCalendarEventRow>(EVENTS_TABLE);
        const { waiting, refused } = await sortOut(db, EVENTS_TABLE, rows);

        return [...waiting, ...refused.filter(({ id }) => id < 0)];
    }

    async getAllEditedEventsIds(siteId?: string): Promise<number[]> {
        return (await this.getAllEditedEvents(siteId)).map(({ id }) => id);
    }

    /**
     * Remembers that an event of the site is to be deleted.
     *
     * @param knowntime When it had been changed last, in seconds, as the user has seen it.
     */
    async markDeleted(
        id: number,
        name = '',
        deleteAll = false,
        siteId?: string,
        knowntime: number | null = null,
    ): Promise<DeletedCalendarEventRow> {
        const db = await CoreSites.getSiteDb(siteId);
        const row = { id, name, repeat: deleteAll ? 1 : 0, timemodified: CoreTimeUtils.now(), knowntime };
        await db.insertRecord(DELETED_EVENTS_TABLE, row);

        return row;
    }

    async unmarkDeleted(id: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(DELETED_EVENTS_TABLE, { id });
    }

    /** Those that are to be deleted. If somebody has changed one since, it is still shown, and the user decides again. */
    async getAllDeletedEventsIds(siteId?: string): Promise<number[]> {
        return (await this.getDeletions(siteId)).waiting.map(({ id }) => id);
    }

    /** The deletion of an event that was held back because somebody has changed it. */
    async getRefusedDeletion(id: number, siteId?: string): Promise<DeletedCalendarEventRow | undefined> {
        return (await this.getDeletions(siteId)).refused.find(row => row.id === id);
    }

    async isEventDeleted(id: number, siteId?: string): Promise<boolean> {
        return !!(await ignoreErrors(this.getAllDeletedEventsIds(siteId)))?.includes(id);
    }

    /** Whether anything waits to be sent. */
    async hasOfflineData(siteId?: string): Promise<boolean> {
        const ids = await Promise.all([this.getAllEditedEventsIds(siteId), this.getAllDeletedEventsIds(siteId)]);

        return ids.flat().length > 0;
    }

    private async getDeletions(siteId?: string): ReturnType<typeof sortOut<DeletedCalendarEventRow>> {
        const db = await CoreSites.getSiteDb(siteId);

        return sortOut(db, DELETED_EVENTS_TABLE, await db.getRecords<DeletedCalendarEventRow>(DELETED_EVENTS_TABLE));
    }
}

export const AddonCalendarOffline = makeSingleton(AddonCalendarOfflineProvider);
