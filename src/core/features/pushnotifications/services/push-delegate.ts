import { Injectable } from '@angular/core';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';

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
    [field: string]: unknown;
}

/** Opens what some notifications are about. */
export interface PushClickHandler {
    /** Unique name. */
    name: string;

    /** The highest of those that take a notification opens it. */
    priority: number;
    handles(notification: PushNotificationData): Promise<boolean>;
    handleClick(notification: PushNotificationData): Promise<void>;
}

/** Finds who opens a notification that the user has tapped. */
@Injectable({ providedIn: 'root' })
export class CorePushNotificationsDelegateService {
    private readonly logger = CoreLogger.getInstance('CorePushNotificationsDelegate');
    private readonly clickHandlers = new Map<string, PushClickHandler>();

    /** Returns false when there is a handler of this name. */
    registerClickHandler(handler: PushClickHandler): boolean {
        if (this.clickHandlers.has(handler.name)) {
            this.logger.log(`Handler '${handler.name}' already registered`);

            return false;
        }

        this.clickHandlers.set(handler.name, handler);

        return true;
    }

    async clicked(notification: PushNotificationData): Promise<void> {
        const handlers = await Promise.all(
            [...this.clickHandlers.values()].map(async handler => {
                try {
                    return (await handler.handles(notification)) ? [handler] : [];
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
}

export const CorePushNotificationsDelegate = makeSingleton(CorePushNotificationsDelegateService);
