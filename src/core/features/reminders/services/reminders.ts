/*
 * Stores reminders in the database of their site and keeps the local notifications in step with
 * them. Adding and updating write the row first and then hand it to `scheduleNotification`, which
 * works out the moment and either schedules or cancels. Removing cancels the notifications and
 * deletes the rows. The default time is kept in the app's configuration for each site; changing it
 * triggers an event, and the listener from `initialize` then schedules the rows that hold the
 * default marker again.
 */
import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreRemindersUnits, REMINDER_UNITS_LABELS } from '../units';
import { type ReminderRow, REMINDERS_TABLE } from './database/reminders';

/**
 * `value` times `unit` gives the seconds back, unless `value` is `DISABLED`: 5400 seconds are 90
 * and `MINUTE`.
 */
export interface ReminderValueAndUnit {
    /** A number of units, or `DISABLED`. */
    value: number;
    /**
     * Only a filler beside `DISABLED`, since `getUnitValueLabel` returns before it reads the unit.
     */
    unit: CoreRemindersUnits;
}

/**
 * Travels with the notification. Each site numbers its reminders in its own table, so the id means
 * something only together with the site.
 */
export type ReminderNotificationData = {
    reminderId: number;
    instanceId: number;
    siteId: string;
};

type ReminderSelector = Partial<ReminderRow>;

/**
 * Adds the event to the shared map of payload types. The key has to equal the text of
 * `DEFAULT_NOTIFICATION_TIME_CHANGED`, or the listener and the trigger lose their typing.
 */
declare module '@core/singletons/events' {
    interface CoreEventsData {
        core_reminders_default_notification_changed: { time: number; siteId?: string };
    }
}

/** Keeps the reminders of all features, and makes a notification of each. */
@Injectable({ providedIn: 'root' })
export class CoreRemindersService {
    /** Stands for the time that the user has set for all reminders without one of their own. */
    static readonly DEFAULT_REMINDER_TIMEBEFORE = -2;

    /** No notification at all. */
    static readonly DISABLED = -1;
    /**
     * Only the first part of the setting's name; `getDefaultTimeSetting` adds the site.
     */
    static readonly DEFAULT_NOTIFICATION_TIME_SETTING = 'CoreRemindersDefaultNotification';
    static readonly DEFAULT_NOTIFICATION_TIME_CHANGED = 'core_reminders_default_notification_changed';

    /**
     * Meant to be called once, as each call adds a listener.
     */
    initialize(): void {
        if (!this.isEnabled()) {
            return;
        }

        // Not awaited, so that reading the reminders of all sites doesn't hold up the start.
        void ignoreErrors(this.scheduleAllNotifications());
        CoreEvents.on(CoreRemindersService.DEFAULT_NOTIFICATION_TIME_CHANGED, async ({ siteId }) => {
            // Rows with a time of their own don't depend on the default, so they are left alone.
            const reminders = await this.getRemindersWithDefaultTime(siteId);

            this.scheduleInBackground(reminders, siteId);
        });
    }

    isEnabled(): boolean {
        return true;
    }

    /** The given record gets its id. */
    async addReminder(reminder: Omit<ReminderRow, 'id'> & { id?: number }, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // The row is inserted first because the notification is scheduled and later cancelled by
        // the row's id.
        reminder.id = await db.insertRecord(REMINDERS_TABLE, reminder);
        await this.scheduleNotification(reminder as ReminderRow, siteId);
    }

    /**
     * Needs the complete row and not just the changes, because the notification is built from the
     * same object.
     */
    async updateReminder(reminder: ReminderRow, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.updateRecords(REMINDERS_TABLE, reminder, { id: reminder.id });
        await this.scheduleNotification(reminder, siteId);
    }

    /** Changes all reminders that the selector fits. */
    async updateReminders(changes: ReminderSelector, selector: ReminderSelector, siteId?: string): Promise<void> {
        const reminders = await this.getReminders(selector, siteId);

        // The changes win over the values read. If one update fails, the promise rejects, but the
        // others are already under way and are not undone.
        await Promise.all(reminders.map(reminder => this.updateReminder({ ...reminder, ...changes }, siteId)));
    }

    getAllReminders(siteId?: string): Promise<ReminderRow[]> {
        return this.getReminders(undefined, siteId);
    }

    /** The earliest dates first. */
    async getReminders(selector?: ReminderSelector, siteId?: string): Promise<ReminderRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords(REMINDERS_TABLE, selector, 'time');
    }

    /**
     * The marker itself is stored, not the seconds it stands for at the time. That is how these
     * rows can be found when the default changes.
     */
    getRemindersWithDefaultTime(siteId?: string): Promise<ReminderRow[]> {
        return this.getReminders({ timebefore: CoreRemindersService.DEFAULT_REMINDER_TIMEBEFORE }, siteId);
    }

    /** Rejects when there is none with this id. */
    async removeReminder(id: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        // Cancelling needs the component, so the row has to be read before it is deleted.
        const { component } = await db.getRecord<ReminderRow>(REMINDERS_TABLE, { id });

        // A notification that can't be cancelled must not keep the row from being deleted, so this
        // is neither awaited nor allowed to fail.
        void ignoreErrors(this.cancelReminder(id, component, siteId));
        await db.deleteRecords(REMINDERS_TABLE, { id });
    }

    /**
     * Unlike `removeReminder`, this accepts a selector that fits no row. The rows are read before
     * the deletion, which would take the ids needed for cancelling with it.
     */
    async removeReminders(selector: ReminderSelector, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        for (const { id, component } of await this.getReminders(selector, siteId)) {
            void ignoreErrors(this.cancelReminder(id, component, siteId));
        }
        await db.deleteRecords(REMINDERS_TABLE, selector);
    }

    /** Takes the notification back. The reminder stays. */
    async cancelReminder(id: number, component: string, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        await CoreLocalNotifications.cancel(id, component, siteId);
    }

    /** Schedules the notification anew, or takes it back when its time is over or the reminder switched off. */
    async scheduleNotification(reminder: ReminderRow, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const { DEFAULT_REMINDER_TIMEBEFORE, DISABLED } = CoreRemindersService;
        const { id, component, instanceId, time, title } = reminder;
        // The marker has to be resolved before the subtraction, as -2 would otherwise count as two
        // seconds after the date. The default can itself be `DISABLED`, so that check comes later.
        const timeBefore =
            reminder.timebefore === DEFAULT_REMINDER_TIMEBEFORE
                ? await this.getDefaultNotificationTime(siteId)
                : reminder.timebefore;
        const { clock } = await CoreSites.getSite(siteId);
        // Seconds become milliseconds before the site's clock is turned into the device's: a date
        // of 1,000,000 with 3,600 before gives 996,400,000.
        const at = clock.toDeviceTime((time - timeBefore) * 1000);

        // With `DISABLED`, `at` has no meaning, since subtracting -1 puts it a second after the
        // date. A moment that is exactly now counts as over.
        if (timeBefore === DISABLED || at <= Date.now()) {
            await this.cancelReminder(id, component, siteId);

            return;
        }

        const data: ReminderNotificationData = { reminderId: id, instanceId, siteId };

        await CoreLocalNotifications.schedule(
            {
                id,
                title,
                text: CoreTimeUtils.userDate(time * 1000, 'core.strftimedaydatetime'),
                icon: `${CorePlatform.isMobile() ? 'file://' : ''}assets/img/icons/calendar.png`,
                trigger: { at: new Date(at) },
                data: { ...data },
            },
            component,
            siteId,
        );
    }

    /** Phones remember what is scheduled, browsers don't. */
    async scheduleAllNotifications(): Promise<void> {
        await CorePlatform.ready();
        if (CoreLocalNotifications.isPluginAvailable()) {
            return;
        }

        // Covers every site on the device, not just the current one.
        await Promise.all(
            (await CoreSites.getSitesIds()).map(async siteId =>
                this.scheduleInBackground(await this.getAllReminders(siteId), siteId),
            ),
        );
    }

    /** Names a time before something: "2 hours before". */
    getUnitValueLabel(value: number, unit: CoreRemindersUnits, addDefaultLabel = false): string {
        // This and the check for 0 return early, so `addDefaultLabel` has no effect on either
        // label.
        if (value === CoreRemindersService.DISABLED) {
            return Translate.instant('core.settings.disabled');
        }
        if (value === 0) {
            return Translate.instant('core.reminders.atthetime');
        }

        const label = Translate.instant(REMINDER_UNITS_LABELS.before[unit], { $a: value });

        return addDefaultLabel ? Translate.instant('core.defaultvalue', { $a: label }) : label;
    }

    /** Puts seconds in the largest unit that holds them without a rest. */
    static convertSecondsToValueAndUnit(seconds?: number): ReminderValueAndUnit {
        const { DAY, HOUR, MINUTE, WEEK } = CoreRemindersUnits;

        // Both markers are negative, so `DEFAULT_REMINDER_TIMEBEFORE` comes out as `DISABLED` too.
        // To show the default's real length, resolve it with `getDefaultNotificationTime` first.
        if (seconds === undefined || seconds === null || seconds < 0) {
            return { value: CoreRemindersService.DISABLED, unit: MINUTE };
        }

        // The order matters, as `find` takes the first match and a week is also a whole number of
        // days and hours. 7200 gives 2 hours, while 5400 fits no hour and gives 90 minutes. Zero
        // is divisible by every unit, so it skips the search and stays 0 minutes. Seconds that
        // fill no whole minute give a fraction: 90 becomes 1.5.
        const unit = (seconds && [WEEK, DAY, HOUR].find(unit => seconds % unit === 0)) || MINUTE;

        return { value: seconds / unit, unit };
    }

    /** Seconds, or `DISABLED`. */
    async getDefaultNotificationTime(siteId?: string): Promise<number> {
        return CoreConfig.get(
            this.getDefaultTimeSetting(siteId),
            CoreConstants.CONFIG.calendarreminderdefaultvalue || CoreRemindersUnits.HOUR,
        );
    }

    async setDefaultNotificationTime(time: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        // Has to be stored before the event, because the listener's work reads the setting back
        // instead of using the time in the event. Nobody waits for that work, so notifications may
        // still be moving when this method resolves.
        await CoreConfig.set(this.getDefaultTimeSetting(siteId), time);

        CoreEvents.trigger(CoreRemindersService.DEFAULT_NOTIFICATION_TIME_CHANGED, { time }, siteId);
    }

    /**
     * The site is part of the key, so each site keeps its own default: for a site with the id
     * `abc` the key ends in `#abc`.
     */
    private getDefaultTimeSetting(siteId = CoreSites.getCurrentSiteId()): string {
        return `${CoreRemindersService.DEFAULT_NOTIFICATION_TIME_SETTING}#${siteId}`;
    }

    /**
     * Returns at once. Failures are ignored for each reminder on its own, so one that can't be
     * scheduled doesn't stop the rest.
     */
    private scheduleInBackground(reminders: ReminderRow[], siteId?: string): void {
        // Nothing on the page shows it.
        NgZone.runOutsideAngular(() =>
            reminders.forEach(reminder => void ignoreErrors(this.scheduleNotification(reminder, siteId))),
        );
    }
}

export const CoreReminders = makeSingleton(CoreRemindersService);
