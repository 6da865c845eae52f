import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

/** One notification, as it is scheduled and as events give it back. */
export interface LocalNotification {
    /** Whole number above 0, unique over the whole app. */
    id?: number;

    title?: string;
    text?: string | string[] | LocalNotificationMessage[];

    /** What the one who scheduled it wants back on a click. Can come back as JSON text. */
    data?: LocalNotificationData | string;

    /** When to show it: a date, or milliseconds since 1970. At once when missing. */
    trigger?: { at?: Date | number };

    icon?: string;

    /** How Android cuts the icon, such as "circle". */
    iconType?: string;
    summary?: string;

    /** Addresses of pictures. */
    attachments?: string[];
    smallIcon?: string;
    color?: string;

    /** The phone's light: false for none, its colour, a list of colour, time on and time off, or some of these. */
    led?: false | string | (string | number)[] | Partial<LocalNotificationLight>;

    /** Without this member the system's sound plays; null plays none. */
    sound?: string | null;

    /** Shows it while the app is open too. */
    foreground?: boolean;

    channel?: string;
}

/** A line of a conversation, as Android shows it. */
export interface LocalNotificationMessage {
    message: string;
    person: string;

    /** Address of the person's picture. */
    personIcon?: string;
}

export interface LocalNotificationData {
    component?: string;
    siteId?: string;
    [name: string]: unknown;
}

/** Colour in hexadecimal digits, milliseconds on and off. */
export interface LocalNotificationLight {
    color: string;
    on: number;
    off: number;
}

export type LocalNotificationEventName =
    'trigger' | 'click' | 'clear' | 'clearall' | 'cancel' | 'cancelall' | 'schedule' | 'update';

/** Notifications that the app itself posts on the device, now or later. */
export abstract class CoreNativeLocalNotifications {
    /** Gives the notification concerned; nothing for events about all of them. */
    abstract on(eventName: LocalNotificationEventName): Observable<LocalNotification | undefined>;

    /** Asks the user, unless there is an answer already. */
    abstract requestPermission(): Promise<boolean>;
    abstract hasPermission(): Promise<boolean>;

    /** Resolves when `cancel` would find the notifications. */
    abstract schedule(notifications: LocalNotification | LocalNotification[]): Promise<void>;

    /** Replaces the scheduled notification that has the same id. */
    abstract update(notification: LocalNotification): void;

    /** Takes back notifications that were not shown yet. */
    abstract cancel(ids: number | number[]): Promise<void>;

    /** Takes shown notifications off the screen. */
    abstract clear(ids: number | number[]): Promise<void>;
    abstract clearAll(): Promise<void>;

    /** Rejects when no scheduled notification has the id. */
    abstract get(id: number): Promise<LocalNotification>;
    abstract getScheduled(): Promise<LocalNotification[]>;
    abstract getScheduledIds(): Promise<number[]>;
    abstract getTriggeredIds(): Promise<number[]>;
    abstract isTriggered(id: number): Promise<boolean>;

    /** All that were shown since the app started. */
    abstract getAllTriggered(): Promise<LocalNotification[]>;

    /** Whether the notification is still on the screen. */
    abstract isPresent(id: number): Promise<boolean>;
}

export const LocalNotifications = makeSingleton(CoreNativeLocalNotifications);
