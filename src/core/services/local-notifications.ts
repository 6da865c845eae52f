import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreConstants } from '@core/constants';
import {
    type LocalNotification,
    type LocalNotificationData,
    type LocalNotificationEventName,
    type LocalNotificationLight,
    LocalNotifications,
} from '@core/native/local-notifications';
import { Push } from '@core/native/push';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CorePlatform } from '@core/services/platform';
import { CoreTextUtils } from '@core/services/utils/text';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { CoreFeatures } from '@core/utils/feature';
import { CorePromisedValue } from '@core/utils/promised-value';
import { ignoreErrors } from '@core/utils/promises';
import { CoreQueueRunner } from '@core/utils/queue-runner';
import { APP_SCHEMA, TRIGGERED_TABLE_NAME, type TriggeredRow } from './database/local-notifications';
import { NotificationCodes } from './local-notifications/codes';

type NotificationCallback<Data extends LocalNotificationData> = (data: Data) => void;

const DEFAULT_LIGHT: LocalNotificationLight = { color: 'FF9900', on: 1000, off: 1000 };
const EVENT_NAMES: LocalNotificationEventName[] = ['trigger', 'click', 'clear', 'cancel', 'schedule', 'update'];

/** Schedules the app's own notifications for the features, which know them by an id of their own. */
@Injectable({ providedIn: 'root' })
export class CoreLocalNotificationsProvider {
    private readonly logger = CoreLogger.getInstance('CoreLocalNotificationsProvider');
    private readonly appDB = new CorePromisedValue<SQLiteDB>();
    private readonly codes = new NotificationCodes(this.appDB);
    private readonly queueRunner = new CoreQueueRunner(10);

    /** The newest job of each notification, for the next one to wait for. */
    private readonly lastJobs = new Map<number, Promise<unknown>>();

    private readonly observables = new Map<string, Subject<LocalNotificationData>>();

    async initializeDatabase(): Promise<void> {
        await ignoreErrors(CoreApp.createTablesFromSchema(APP_SCHEMA));

        this.appDB.resolve(CoreApp.getDB());
    }

    async initialize(): Promise<void> {
        await CorePlatform.ready();

        void ignoreErrors(LocalNotifications.requestPermission());

        for (const eventName of EVENT_NAMES) {
            LocalNotifications.on(eventName).subscribe(notification => {
                if (eventName === 'trigger' && notification) {
                    void ignoreErrors(this.trigger(notification));
                }

                void this.notifyEvent(eventName, parseData(notification?.data));
            });
        }

        void this.createDefaultChannel();
        Translate.onLangChange.subscribe(() => this.createDefaultChannel());

        CoreEvents.on(CoreEvents.SITE_DELETED, ({ siteId }) => {
            void ignoreErrors(this.cancelSiteNotifications(siteId));
        });
    }

    /** Whether notifications can be used here, be it through the browser. */
    isAvailable(): boolean {
        return this.isPluginAvailable() || 'Notification' in window;
    }

    /** Whether the phone itself shows them, the app being open or not. */
    isPluginAvailable(): boolean {
        return CorePlatform.isMobile();
    }

    /** Newer versions of Android leave the sound to the system's settings. */
    canDisableSound(): boolean {
        return CorePlatform.isAndroid() && CorePlatform.getPlatformMajorVersion() < 8;
    }

    /**
     * Schedules a notification in place of an earlier one with the same id. One that was shown already is not shown
     * again, unless its time is another one now.
     *
     * @param alreadyUnique Whether the id is unique over the whole app, and not just within component and site.
     */
    async schedule(
        notification: LocalNotification,
        component: string,
        siteId: string,
        alreadyUnique = false,
    ): Promise<void> {
        if (!alreadyUnique) {
            notification.id = await this.getUniqueNotificationId(notification.id ?? 0, component, siteId);
        }

        notification.data = { ...parseData(notification.data), component, siteId };

        if (CorePlatform.isAndroid()) {
            notification.icon ??= 'res://icon';
            notification.smallIcon ??= 'res://smallicon';
            notification.color ??= CoreConstants.CONFIG.notificoncolor;
            notification.led = getLight(notification.led);
        }

        await this.runInOrder('schedule', notification.id ?? 0, () => this.scheduleNotification(notification));
    }

    /** Applies changed settings to everything that is scheduled. */
    async rescheduleAll(): Promise<void> {
        const notifications = await LocalNotifications.getScheduled();

        await Promise.all(
            notifications.map(notification =>
                this.runInOrder('schedule', notification.id ?? 0, () =>
                    this.scheduleNotification({ ...notification, data: parseData(notification.data) }),
                ),
            ),
        );
    }

    async cancel(id: number, component: string, siteId: string): Promise<void> {
        const uniqueId = await this.getUniqueNotificationId(id, component, siteId);

        await this.runInOrder('cancel', uniqueId, () => LocalNotifications.cancel(uniqueId));
    }

    async cancelSiteNotifications(siteId: string): Promise<void> {
        if (!this.isAvailable()) {
            return;
        }

        if (!siteId) {
            throw new Error('No site ID supplied.');
        }

        const notifications = await LocalNotifications.getScheduled();
        const ids = notifications
            .filter(({ data }) => parseData(data).siteId === siteId)
            .map(({ id }) => id ?? 0)
            .filter(id => id);

        await this.queueRunner.run(`cancelSiteNotifications-${siteId}`, () => LocalNotifications.cancel(ids), {
            allowRepeated: true,
        });
    }

    /** Makes an id that is unique over the whole app of one that is unique within its component and site. */
    getUniqueNotificationId(notificationId: number, component: string, siteId: string): Promise<number> {
        return this.codes.getUniqueId(notificationId, component, siteId);
    }

    /** Keeps the ids of scheduled notifications valid when a component gets another name. */
    updateComponentName(oldName: string, newName: string): Promise<void> {
        return this.codes.renameComponent(oldName, newName);
    }

    /** Whether the notification was shown at the very time for which it is scheduled. */
    async isTriggered(notification: LocalNotification, useQueue = true): Promise<boolean> {
        const id = notification.id ?? 0;

        try {
            const db = await this.appDB;
            const stored = await db.getRecord<TriggeredRow>(TRIGGERED_TABLE_NAME, { id });

            return stored.at === (getTriggerTime(notification) ?? 0);
        } catch {
            const isTriggered = () => LocalNotifications.isTriggered(id);

            return useQueue
                ? this.queueRunner.run(`isTriggered-${id}`, isTriggered, { allowRepeated: true })
                : isTriggered();
        }
    }

    /** Remembers that a notification was shown. */
    async trigger(notification: LocalNotification): Promise<void> {
        const db = await this.appDB;

        await db.insertRecord(TRIGGERED_TABLE_NAME, {
            id: notification.id ?? 0,
            at: getTriggerTime(notification) ?? Date.now(),
        });
    }

    async removeTriggered(id: number): Promise<void> {
        const db = await this.appDB;

        await db.deleteRecords(TRIGGERED_TABLE_NAME, { id });
    }

    registerClick<Data extends LocalNotificationData>(
        component: string,
        callback: NotificationCallback<Data>,
    ): ListenerHandle {
        return this.registerObserver('click', component, callback);
    }

    /** Calls back with a notification's data when that event happens to a notification of the component. */
    registerObserver<Data extends LocalNotificationData>(
        eventName: LocalNotificationEventName,
        component: string,
        callback: NotificationCallback<Data>,
    ): ListenerHandle {
        this.logger.debug(`Register observer '${component}' for event '${eventName}'.`);

        const key = getObservableKey(eventName, component);
        const observable = this.observables.get(key) ?? new Subject<LocalNotificationData>();
        this.observables.set(key, observable);

        const subscription = observable.subscribe(data => callback(data as Data));

        return { off: () => subscription.unsubscribe() };
    }

    private async notifyEvent(eventName: LocalNotificationEventName, data: LocalNotificationData): Promise<void> {
        if (data.component) {
            // A click on a notification may have started the app.
            await ignoreErrors(CoreFeatures.register());
            const observable = this.observables.get(getObservableKey(eventName, data.component));

            if (observable) {
                NgZone.run(() => observable.next(data));
            }
        }
    }

    private async scheduleNotification(notification: LocalNotification): Promise<void> {
        const id = notification.id ?? 0;
        const triggered = await this.isTriggered(notification, false);

        await ignoreErrors(LocalNotifications.cancel(id));

        if (triggered) {
            return;
        }

        if (await this.isSoundEnabled()) {
            delete notification.sound;
        } else {
            notification.sound = null;
        }

        notification.foreground = true;

        await ignoreErrors(this.removeTriggered(id));
        await LocalNotifications.schedule(notification);
    }

    private async isSoundEnabled(): Promise<boolean> {
        return (
            !this.canDisableSound() ||
            !!(await CoreConfig.get<number | boolean>(CoreConstants.SETTINGS_NOTIFICATION_SOUND, true))
        );
    }

    private async createDefaultChannel(): Promise<void> {
        if (!CorePlatform.isAndroid()) {
            return;
        }

        try {
            await Push.createChannel('default-channel-id', Translate.instant('addon.calendar.calendarreminders'), 4);
        } catch (error) {
            this.logger.error('Error changing channel name', error);
        }
    }

    /** Runs a job once the earlier ones of the same notification are done, so that a cancel is never overtaken. */
    private async runInOrder(name: string, id: number, run: () => Promise<void>): Promise<void> {
        const previousJob = this.lastJobs.get(id);
        const job = Promise.allSettled([previousJob]).then(() =>
            this.queueRunner.run(`${name}-${id}`, run, { allowRepeated: true }),
        );
        this.lastJobs.set(id, job);

        try {
            await job;
        } finally {
            if (this.lastJobs.get(id) === job) {
                this.lastJobs.delete(id);
            }
        }
    }
}

export const CoreLocalNotifications = makeSingleton(CoreLocalNotificationsProvider);

function getObservableKey(eventName: string, component: string): string {
    return `${eventName}#${component}`;
}

function getTriggerTime({ trigger }: LocalNotification): number | undefined {
    return trigger?.at === undefined ? undefined : Number(trigger.at);
}

/** The data can come back from the phone as text. */
function parseData(data: LocalNotification['data']): LocalNotificationData {
    const parsed = typeof data === 'string' ? CoreTextUtils.parseJSON<unknown>(data, {}) : data;

    return typeof parsed === 'object' && parsed !== null ? (parsed as LocalNotificationData) : {};
}

function getLight(led: LocalNotification['led']): false | LocalNotificationLight {
    if (led === false) {
        return false;
    }

    const { color, on, off } =
        typeof led === 'string'
            ? { color: led }
            : Array.isArray(led)
              ? ({ color: led[0], on: led[1], off: led[2] } as Partial<LocalNotificationLight>)
              : (led ?? {});

    return { color: color || DEFAULT_LIGHT.color, on: on || DEFAULT_LIGHT.on, off: off || DEFAULT_LIGHT.off };
}
