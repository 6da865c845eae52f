/*
 * Starts the phone's push service, listens to it and hands the work on: ids and account changes to
 * `PushRegistration`, unread counts to `PushCounters`, incoming pushes through `readPush` to the
 * delegate. `initialize` opens the tables and prepares the channel first, then starts the service
 * and ties the app's events to these paths. A push id from the phone and a login both lead to
 * registration with the current site, whichever comes first. A push is either taken as tapped and
 * opened, or shown as a local notification whose tap comes back here.
 */
import { Injectable } from '@angular/core';
import type { Subscription } from 'rxjs';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreMainMenuProvider } from '@core/features/mainmenu/services/mainmenu';
import { Push, type PushMessage, type PushOptions } from '@core/native/push';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreConfig } from '@core/services/config';
import { openAppTable } from '@core/services/database/open-app-table';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { ApplicationInit, NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { asyncInstance } from '@core/utils/async-instance';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import {
    APP_SCHEMA,
    BADGE_TABLE_NAME,
    PENDING_UNREGISTER_TABLE_NAME,
    type PendingUnregisterRow,
    type PushBadgeRow,
} from './database/pushnotifications';
import { PushCounters } from './push/counters';
import { PUSH_CHANNEL, readPush, toLocalNotification } from './push/reception';
import { PushRegistration, type RegisterActions, type RegisterData } from './push/registration';
import { CorePushNotificationsDelegate, type PushNotificationData } from './push-delegate';

/** Importance of a channel whose notifications make a sound. */
const HIGH_IMPORTANCE = 4;

/** Connects the phone's push service with the sites, and what comes of it with the features. */
@Injectable({ providedIn: 'root' })
export class CorePushNotificationsProvider {
    /** Under which pushes are shown by the app itself. */
    static readonly COMPONENT = 'CorePushNotificationsProvider';

    private readonly logger = CoreLogger.getInstance('CorePushNotificationsProvider');
    private readonly badgesTable = asyncInstance<CoreDatabaseTable<PushBadgeRow>>();
    private readonly pendingTable = asyncInstance<CoreDatabaseTable<PendingUnregisterRow>>();
    /**
     * Built after the table fields, because property initializers run from top to bottom.
     */
    private readonly counters = new PushCounters(this.badgesTable);
    private readonly registration = new PushRegistration(this.pendingTable);
    /**
     * Those of the latest start only; `registerDevice` replaces them as a whole.
     */
    private subscriptions: Subscription[] = [];

    async initialize(): Promise<void> {
        // Registration and counts need the tables, so no event is listened to before they are
        // open.
        await Promise.all([this.initializeDatabase(), this.initializeDefaultChannel()]);

        // The error may be dropped here, since `registerDevice` has logged it before rejecting.
        const register = (): void => void ignoreErrors(this.registerDevice());
        register();

        // The sound is part of the options given at the start, so a change takes effect through a
        // new start.
        CoreEvents.on(CoreEvents.NOTIFICATION_SOUND_CHANGED, register);
        // The push id may have come while nobody was signed in; then the login is what brings it
        // to the site.
        CoreEvents.on(CoreEvents.LOGIN, () => this.registerOnCurrentSite());
        CoreEvents.on<string, CoreSite>(CoreEvents.SITE_DELETED, async site => {
            // The two don't depend on each other: counts are cleaned even if the device can't be
            // unregistered, and each failure is logged.
            const outcomes = await Promise.allSettled([
                this.unregisterDeviceOnOrvela(site),
                this.cleanSiteCounters(site.getId()),
            ]);

            for (const outcome of outcomes) {
                if (outcome.status === 'rejected') {
                    this.logger.warn("Can't unregister device", outcome.reason);
                }
            }
        });
        // A menu entry without a registered counter may send its badge here as well; the counters
        // answer 0 and store nothing.
        CoreEvents.on<string, { handler: string; value: number; siteId?: string }>(
            CoreMainMenuProvider.MAIN_MENU_HANDLER_BADGE_UPDATED,
            ({ handler, value, siteId }) => void ignoreErrors(this.updateAddonCounter(handler, value, siteId)),
        );

        const { COMPONENT } = CorePushNotificationsProvider;
        // Notifications that the app has shown itself come back this way, not through
        // `onMessageReceived`. Their data has been through `readPush` already, so the account is
        // known.
        CoreLocalNotifications.registerClick(COMPONENT, data => {
            void this.logEvent('orvela_notification_open', data);
            void this.notificationClicked(data as unknown as PushNotificationData);
        });
        CoreLocalNotifications.registerObserver('clear', COMPONENT, data =>
            this.logEvent('orvela_notification_dismiss', data),
        );
    }

    async initializeDatabase(): Promise<void> {
        // One after the other: both look whether the schema is there.
        this.badgesTable.setInstance(await openAppTable(APP_SCHEMA, BADGE_TABLE_NAME, ['siteid', 'addon']));
        this.pendingTable.setInstance(await openAppTable(APP_SCHEMA, PENDING_UNREGISTER_TABLE_NAME, ['siteid']));
    }

    async initializeDefaultChannel(): Promise<void> {
        // The channel is made through the phone's plugin, which has to wait for the platform.
        await CorePlatform.ready();

        void this.createDefaultChannel();
        // The channel's name is a translated text, so it is set again in each new language.
        Translate.onLangChange.subscribe(() => this.createDefaultChannel());
    }

    // The phone's own service, and the sites that send through it.

    /** Begins to listen to the phone's service. Again, after the sound was switched on or off. */
    async registerDevice(): Promise<void> {
        try {
            // Started before the old subscriptions are dropped: if this fails, the listeners of
            // the previous start stay in place.
            const { notification, registration, error } = await Push.init(await this.getOptions());

            // Otherwise each push would come once for every start.
            this.subscriptions.forEach(subscription => subscription.unsubscribe());
            this.subscriptions = [
                notification.subscribe(message =>
                    NgZone.run(() => {
                        // Runs inside Angular's zone, so that changes made from the plugin's
                        // callbacks reach the screens.
                        if (!('registrationType' in message)) {
                            this.logger.log('Received a notification');
                            // A push for an account that isn't on the device rejects; it ends in
                            // the log and doesn't disturb the ones after it.
                            void this.onMessageReceived(message).catch(error =>
                                this.logger.warn('A notification was dropped', error),
                            );
                        }
                    }),
                ),
                registration.subscribe(({ registrationId }) =>
                    NgZone.run(() => {
                        // Set before the next call, which does nothing while there is no push id.
                        this.registration.pushId = registrationId;
                        this.registerOnCurrentSite();
                    }),
                ),
                error.subscribe(problem => this.logger.warn('Error with Push plugin', problem)),
            ];
        } catch (error) {
            this.logger.warn('The push service could not be started', error);

            // Passed on so that a caller who waits learns of the failure; the log alone wouldn't
            // tell it.
            throw error;
        }
    }

    async getOptions(): Promise<PushOptions> {
        // The setting counts only where the app can switch the sound off. If nothing is stored the
        // sound is on; a stored 0 or false turns it off.
        const sound =
            !CoreLocalNotifications.canDisableSound() ||
            !!(await CoreConfig.get<number | boolean>(CoreConstants.SETTINGS_NOTIFICATION_SOUND, true));

        return {
            android: { sound, icon: 'smallicon', iconColor: CoreConstants.CONFIG.notificoncolor },
            ios: { alert: 'true', badge: true, sound },
            windows: { sound },
        };
    }

    getRequiredRegisterData(): RegisterData {
        // Throws, and doesn't return undefined, as long as the phone has given no id.
        return this.registration.getRequiredRegisterData();
    }

    /** By which the phone's service finds the device; none in browsers. */
    getPushId(): string | undefined {
        return this.registration.pushId;
    }

    getPublicKey(): Promise<string | undefined> {
        return this.registration.getPublicKey();
    }

    getRegisterDeviceActions(
        data: RegisterData & { publickey?: string },
        site: CoreSite,
        forceUnregister?: boolean,
    ): Promise<RegisterActions> {
        // Only compares with the stored row and reports what is due; nothing is sent or changed.
        return this.registration.getActions(data, site, forceUnregister);
    }

    canRegisterOnOrvela(): boolean {
        // Both are needed: the id names the installation to the site, and `unregister` rejects
        // outside the phone app.
        return !!this.registration.pushId && CorePlatform.isMobile();
    }

    registerDeviceOnOrvela(siteId?: string, forceUnregister?: boolean): Promise<void> {
        // Without a site id the choice is left to `CoreSites.getSite`. Rejects when the site
        // refuses or can't be reached, and a later call then tries again.
        return this.registration.register(siteId, forceUnregister);
    }

    updatePublicKeyOnOrvela(site: CoreSite, data: RegisterData & { publickey?: string }): Promise<unknown> {
        return this.registration.updatePublicKey(site, data);
    }

    unregisterDeviceOnOrvela(site?: CoreSite): Promise<void> {
        // May resolve before the site knows: without a connection the removal is stored and
        // `retryUnregisters` repeats it.
        return this.registration.unregister(site);
    }

    retryUnregisters(siteId?: string): Promise<void> {
        return this.registration.retryUnregisters(siteId);
    }

    // What the phone receives.

    /** Shows a push that comes while the app is open, and opens one that the user has tapped. */
    async onMessageReceived(message: PushMessage): Promise<void> {
        // Rejects before anything is shown or opened if the account isn't on this device.
        const data = await readPush(message);

        // A push without the `foreground` mark is taken as one that the user has tapped.
        if (!isTrueOrOne(data['foreground'])) {
            await this.notificationClicked(data);

            return;
        }

        const notification = toLocalNotification(data, message);
        // Neither waited for nor allowed to fail the call: the screens are told below even if the
        // phone can't show the notification.
        void ignoreErrors(
            CoreLocalNotifications.schedule(
                notification,
                CorePushNotificationsProvider.COMPONENT,
                data.site ?? '',
                true,
            ),
        );
        await this.notifyReceived(message, data);
    }

    async notificationClicked(data: PushNotificationData): Promise<void> {
        // A tap can be what starts the app, so it is held back until the start is done and the
        // features have had the chance to register their handlers.
        await ApplicationInit.donePromise;

        // Not waited for: this method resolves when the tap has been handed over, not when its
        // page is open.
        void CorePushNotificationsDelegate.clicked(data);
    }

    async notifyReceived(_message: PushMessage, data: PushNotificationData): Promise<void> {
        // Holds a push back in the same way as a tap. The subject doesn't keep values, so a screen
        // that subscribes later misses it.
        await ApplicationInit.donePromise;

        CorePushNotificationsDelegate.received(data);
    }

    /** The older form of `CoreAnalytics.logEvent`. */
    async logEvent(eventName: string, data: Record<string, unknown>): Promise<void> {
        // Other names count as events of push notifications and keep their data as it is.
        if (eventName !== 'view_item' && eventName !== 'view_item_list') {
            return CoreAnalytics.logEvent({ type: CoreAnalyticsEventType.PUSH_NOTIFICATION, eventName, data });
        }

        // For `view_item` with the data `{ name: 'News', orvelaaction: 'view', id: 5 }`, the event
        // gets the name `News`, `ws` becomes `view`, and the data left is `orvelaaction` and `id`.
        const name = String(data['name'] ?? '');
        // Removes the field from the caller's own object, so the name isn't sent twice; a caller
        // that needs it afterwards has to keep a copy.
        delete data['name'];

        return CoreAnalytics.logEvent({
            type: eventName === 'view_item' ? CoreAnalyticsEventType.VIEW_ITEM : CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: String(data['orvelaaction'] ?? ''),
            name,
            data,
        });
    }

    async enableAnalytics(enable: boolean): Promise<void> {
        await CoreAnalytics.enableAnalytics(enable);
    }

    // What is unread: by feature and site, by site, and on the app's icon.

    updateAddonCounter(addon: string, value: number, siteId?: string): Promise<number> {
        // Resolves after the feature's row, the site's total and the icon have been brought up to
        // date in turn. An unregistered name gives 0 whatever the value is.
        return this.counters.updateAddon(addon, value, siteId);
    }

    updateSiteCounter(siteId: string): Promise<number> {
        // Adds up the stored counts anew, so calling it again without a change gives the same
        // total.
        return this.counters.updateSite(siteId);
    }

    updateAppCounter(): Promise<number> {
        // Gives the total also where there is no icon to set.
        return this.counters.updateApp();
    }

    getAddonBadge(siteId: string, addon?: string): Promise<number> {
        // Without a feature's name this is the site's total; a missing row gives 0.
        return this.counters.get(siteId, addon);
    }

    saveAddonBadge(value: number, siteId?: string, addon?: string): Promise<number> {
        // Writes the one row and nothing else: the totals and the icon stay as they are until
        // `updateSiteCounter` is called.
        return this.counters.save(value, siteId, addon);
    }

    cleanSiteCounters(siteId: string): Promise<void> {
        // Resolves once the rows are deleted; the icon follows a moment later.
        return this.counters.clean(siteId);
    }

    getSiteCounter(siteId: string): Promise<number> {
        // Reads the stored total and doesn't add up the features.
        return this.counters.get(siteId);
    }

    protected async createDefaultChannel(): Promise<void> {
        // Notification channels exist on Android alone.
        if (!CorePlatform.isAndroid()) {
            return;
        }

        try {
            // The id stays the same from call to call, so a further call renames the channel
            // instead of adding another.
            await Push.createChannel(PUSH_CHANNEL, Translate.instant('core.misc'), HIGH_IMPORTANCE);
        } catch (error) {
            // Kept in here because both callers leave the promise alone; a failure would otherwise
            // go unhandled.
            this.logger.error('Error changing push channel name', error);
        }
    }

    private registerOnCurrentSite(): void {
        // Called for a login and for a new push id. Whichever comes first finds the other missing
        // and does nothing; the second one registers.
        if (CoreSites.isLoggedIn() && this.canRegisterOnOrvela()) {
            // Calling it often costs little: if the stored row equals the present data, the site
            // isn't contacted.
            this.registerDeviceOnOrvela().catch(error => this.logger.error("Can't register device", error));
        }
    }
}

export const CorePushNotifications = makeSingleton(CorePushNotificationsProvider);
