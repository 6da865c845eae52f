import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { CoreSites } from '@core/services/sites';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';

/** A push notification: what the site sent, with the account that it is for. */
export interface PushNotificationData {
    title: string;
    message: string;

    /** Id of the account; missing when the device has none that fits. */
    site?: string;

    /** "0" for messages of people, "1" for all else. */
    notif?: string | number | boolean;

    /** What kind of notification it is, such as "courserequested". */
    name?: string;

    /** The part of the site that sent it, such as "mod_assign". */
    orvelacomponent?: string;
    courseid?: number | string;

    /** Id of the notification on the site. */
    id?: number;

    /** Address of what it is about. */
    contexturl?: string;

    /** What the sender has added, such as `appurl`, an address that the app opens. */
    customdata?: Record<string, unknown>;
    [field: string]: unknown;
}

/** Opens what some notifications are about. */
export interface PushClickHandler {
    /** Unique name. */
    name: string;

    /** The highest of those that take a notification opens it. */
    priority: number;

    /** By this name sites switch the handler off. */
    featureName?: string;
    handles(notification: PushNotificationData): Promise<boolean>;
    handleClick(notification: PushNotificationData): Promise<void>;
}

/** Finds who opens a notification that the user has tapped. */
@Injectable({ providedIn: 'root' })
export class CorePushNotificationsDelegateService {
    private readonly logger = CoreLogger.getInstance('CorePushNotificationsDelegate');
    private readonly clickHandlers = new Map<string, PushClickHandler>();
    private readonly counterHandlers: Record<string, string> = {};
    private readonly receivedPushes = new Subject<PushNotificationData>();
    private lastClicked?: PushNotificationData;
    private opening?: Promise<unknown>;

    /** Returns false when there is a handler of this name. */
    registerClickHandler(handler: PushClickHandler): boolean {
        if (this.clickHandlers.has(handler.name)) {
            this.logger.log(`Handler '${handler.name}' already registered`);

            return false;
        }

        this.clickHandlers.set(handler.name, handler);

        return true;
    }

    /** Tells the screens of a notification that has come while the app is open. */
    received(notification: PushNotificationData): void {
        this.receivedPushes.next(notification);
    }

    /** The notifications that come from now on. */
    on(_event: 'receive'): Observable<PushNotificationData> {
        return this.receivedPushes;
    }

    /** Counts the badge of a main menu entry on the app's icon, by the entry's name. */
    registerCounterHandler(name: string): void {
        this.counterHandlers[name] = name;
    }

    isCounterHandlerRegistered(name: string): boolean {
        return Object.hasOwn(this.counterHandlers, name);
    }

    getCounterHandlers(): Record<string, string> {
        return this.counterHandlers;
    }

    /** Of several that are tapped quickly, the last one stays. Each may lead to another account, which takes a moment. */
    async clicked(notification: PushNotificationData): Promise<void> {
        this.lastClicked = notification;
        await this.opening;
        if (this.lastClicked !== notification) {
            return;
        }

        const opening = this.open(notification);
        this.opening = ignoreErrors(opening);
        await opening;
    }

    private async open(notification: PushNotificationData): Promise<void> {
        const handlers = await Promise.all(
            [...this.clickHandlers.values()].map(async handler => {
                try {
                    return (await this.isEnabled(handler, notification)) && (await handler.handles(notification))
                        ? [handler]
                        : [];
                } catch (error) {
                    this.logger.error(`'${handler.name}' failed for a notification`, error);

                    return [];
                }
            }),
        );

        await handlers
            .flat()
            .sort((a, b) => b.priority - a.priority)[0]
            ?.handleClick(notification);
    }

    private async isEnabled({ featureName }: PushClickHandler, { site }: PushNotificationData): Promise<boolean> {
        return !featureName || !(await CoreSites.isFeatureDisabled(featureName, site));
    }
}

export const CorePushNotificationsDelegate = makeSingleton(CorePushNotificationsDelegateService);
