import { Injectable } from '@angular/core';
import { Subject, type Observable } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import {
    CoreNativeLocalNotifications,
    type LocalNotification,
    type LocalNotificationEventName,
} from '@core/native/local-notifications';
import { CoreLogger } from '@core/singletons/logger';
import { timeoutPromise } from '@core/utils/promises';

/** Longest delay that a browser's timer can hold: 24 days. */
const MAX_TIMER_DELAY = 2 ** 31 - 1;

/** How long scheduling waits for a user who is being asked for the permission. */
const PERMISSION_PATIENCE = 500;

/** Shows notifications through the browser, as long as the app is open in it. */
@Injectable({ providedIn: 'root' })
export class LocalNotificationsMock extends CoreNativeLocalNotifications {
    private readonly observables = new Map<LocalNotificationEventName, Subject<LocalNotification | undefined>>();

    /** Sorted by the time to show them. */
    private scheduledNotifications: LocalNotification[] = [];
    private readonly triggeredNotifications: LocalNotification[] = [];
    /** Without those that are scheduled anew. */
    private readonly triggeredIds = new Set<number | undefined>();

    private readonly presentNotifications = new Map<number, Notification>();

    private nextTimeout?: ReturnType<typeof setTimeout>;
    private permission?: Promise<boolean>;

    constructor() {
        super();

        // The service worker receives the clicks on the notifications that it shows.
        navigator.serviceWorker?.addEventListener('message', ({ data }) => {
            const notification: LocalNotification | undefined = data?.clickedNotification;

            if (notification) {
                this.presentNotifications.delete(notification.id ?? 0);
                this.emit('click', notification);
            }
        });
        // Such a click may have started the app.
        navigator.serviceWorker?.controller?.postMessage('take-click');
    }

    on(eventName: LocalNotificationEventName): Observable<LocalNotification | undefined> {
        return this.getSubject(eventName).asObservable();
    }

    /** Asks the user once a run, when there is something to show. */
    hasPermission(): Promise<boolean> {
        this.permission ??= askPermission();

        return this.permission;
    }

    registerPermission(): Promise<boolean> {
        return this.hasPermission();
    }

    /** Belongs to the start, where a question would cover the form for signing in. */
    async requestPermission(): Promise<boolean> {
        return 'Notification' in window && Notification.permission === 'granted';
    }

    async schedule(notifications: LocalNotification | LocalNotification[]): Promise<void> {
        try {
            // Whatever the answer: without permission the browser just doesn't show them.
            await timeoutPromise(this.hasPermission(), PERMISSION_PATIENCE);
        } catch (error) {
            if (!(error as { timeout?: boolean }).timeout) {
                return;
            }
        }

        const newNotifications = [notifications].flat();

        this.scheduledNotifications.push(...newNotifications);
        newNotifications.forEach(notification => {
            this.triggeredIds.delete(notification.id);
            this.emit('schedule', notification);
        });
        this.sortAndWait();
    }

    update(notification: LocalNotification): void {
        const index = this.scheduledNotifications.findIndex(({ id }) => id && id === notification.id);

        if (index < 0) {
            return;
        }

        this.emit('update', notification);
        this.scheduledNotifications[index] = notification;
        this.sortAndWait();
    }

    async cancel(ids: number | number[]): Promise<void> {
        for (const id of [ids].flat()) {
            const notification = this.scheduledNotifications.find(scheduled => scheduled.id === id);

            if (notification) {
                this.scheduledNotifications = this.scheduledNotifications.filter(other => other !== notification);
                this.emit('cancel', notification);
            }
        }

        this.sortAndWait();
    }

    async clear(ids: number | number[]): Promise<void> {
        for (const id of [ids].flat()) {
            const notification = this.presentNotifications.get(id);

            if (notification) {
                this.presentNotifications.delete(id);
                notification.close();
                this.emit('clear', notification);
            }
        }
    }

    async clearAll(): Promise<void> {
        this.presentNotifications.forEach(notification => notification.close());
        this.presentNotifications.clear();
        this.emit('clearall');
    }

    async get(id: number): Promise<LocalNotification> {
        const notification = this.scheduledNotifications.find(scheduled => scheduled.id === id);

        if (!notification) {
            throw new Error('Invalid Notification Id.');
        }

        return notification;
    }

    async getScheduled(): Promise<LocalNotification[]> {
        return [...this.scheduledNotifications];
    }

    async getScheduledIds(): Promise<number[]> {
        return getIds(this.scheduledNotifications);
    }

    async getTriggeredIds(): Promise<number[]> {
        return getIds(this.triggeredNotifications);
    }

    async isTriggered(id: number): Promise<boolean> {
        return this.triggeredIds.has(id);
    }

    /** All notifications shown since the app started. */
    async getAllTriggered(): Promise<LocalNotification[]> {
        return [...this.triggeredNotifications];
    }

    /** Whether the notification is still on the screen. */
    async isPresent(id: number): Promise<boolean> {
        return this.presentNotifications.has(id);
    }

    private getSubject(eventName: LocalNotificationEventName): Subject<LocalNotification | undefined> {
        let subject = this.observables.get(eventName);

        if (!subject) {
            subject = new Subject();
            this.observables.set(eventName, subject);
        }

        return subject;
    }

    private emit(eventName: LocalNotificationEventName, notification?: LocalNotification): void {
        this.getSubject(eventName).next(notification);
    }

    /** Shows what is due and sets the one timer for what comes next. */
    private sortAndWait(): void {
        this.scheduledNotifications.sort((a, b) => getTime(a) - getTime(b));

        while (this.scheduledNotifications.length && getTime(this.scheduledNotifications[0]) <= Date.now()) {
            this.show(this.scheduledNotifications.shift()!);
        }

        clearTimeout(this.nextTimeout);

        if (this.scheduledNotifications.length) {
            const delay = getTime(this.scheduledNotifications[0]) - Date.now();
            this.nextTimeout = setTimeout(() => this.sortAndWait(), Math.min(delay, MAX_TIMER_DELAY));
        }
    }

    private show(notification: LocalNotification): void {
        const shown = this.createNotification(notification);

        this.triggeredNotifications.push(notification);
        this.triggeredIds.add(notification.id);
        this.emit('trigger', notification);

        if (!shown) {
            this.showThroughWorker(notification).catch(error =>
                CoreLogger.getInstance('LocalNotificationsMock').warn('The notification cannot be shown', error),
            );

            return;
        }

        // The browser closes a notification to put the next one of its component in its place.
        const forget = () => {
            if (notification.id && this.presentNotifications.get(notification.id) === shown) {
                this.presentNotifications.delete(notification.id);
            }
        };

        shown.addEventListener('close', forget);
        shown.addEventListener('click', () => {
            window.focus();
            this.emit('click', notification);
            shown.close();
            forget();
        });

        if (notification.id) {
            this.presentNotifications.set(notification.id, shown);
        }
    }

    private createNotification(notification: LocalNotification): Notification | undefined {
        try {
            return new Notification(notification.title ?? '', getOptions(notification));
        } catch {
            // Browsers of phones let only service workers show notifications.
            return undefined;
        }
    }

    private async showThroughWorker(notification: LocalNotification): Promise<void> {
        const registration = await navigator.serviceWorker.ready;
        const options = getOptions(notification);
        // The worker sends `data` back on a click. Without `renotify`, a notification replaces an older one silently.
        const workerOptions = { ...options, data: notification, renotify: !!options.tag };

        await registration.showNotification(notification.title ?? '', workerOptions);

        // These notifications have no "close" event, so the list is read again.
        const present = await registration.getNotifications();
        this.presentNotifications.clear();
        present.filter(({ data }) => data?.id).forEach(shown => this.presentNotifications.set(shown.data.id, shown));
    }
}

function getOptions({ text, data, icon }: LocalNotification): NotificationOptions {
    return {
        body: [text ?? '']
            .flat()
            .map(line => (typeof line === 'string' ? line : line.message))
            .join(','),
        data,
        icon,
        requireInteraction: true,
        tag: typeof data === 'object' ? data.component : undefined,
    };
}

function getTime({ trigger }: LocalNotification): number {
    return Number(trigger?.at ?? 0);
}

function getIds(notifications: LocalNotification[]): number[] {
    return notifications.map(({ id }) => id ?? 0).filter(id => id > 0);
}

async function askPermission(): Promise<boolean> {
    if (!('Notification' in window)) {
        throw new CoreError('This browser does not support desktop notification');
    }

    if (Notification.permission === 'default' && !navigator.userActivation?.isActive) {
        // Browsers don't ask people who have not done anything, and some take that for a refusal.
        // A click that a script dispatches doesn't count as the user's.
        do {
            await new Promise(resolve => document.addEventListener('click', resolve, { capture: true, once: true }));
        } while (navigator.userActivation?.isActive === false);
    }

    return (await Notification.requestPermission()) === 'granted';
}
