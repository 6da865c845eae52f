/*
 * Lets the user choose which notifications arrive on which way of delivery, turn them all off, and
 * switch the sound on this device. `readPreferences` loads the preferences and picks a processor,
 * and `loadProcessor` derives from it the components and extra settings to show. The switches save
 * to the site themselves and use `store` only to bring the cached preferences into line.
 * `enableAll` does both steps on its own.
 */
import { Component, type OnInit } from '@angular/core';
import {
    AddonMessageOutputDelegate,
    type MessageOutputDisplayData,
    type MessageProcessor,
} from '@addons/messageoutput/services/messageoutput-delegate';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreUser } from '@core/features/user/services/user';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreConfig } from '@core/services/config';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { NOTIFICATION_PREFERENCES_PAGE, PUSH_PROCESSOR } from '@core/site-protocol/notifications';
import { ignoreErrors } from '@core/utils/promises';
import { AddonNotificationsSwitchesComponent } from '../../components/notification-switches';
import { AddonNotifications } from '../../services/notifications';
import { AddonNotificationsHelper } from '../../services/notifications-helper';
import type { NotificationPreferences, NotificationsComponent } from '../../services/types';

/** How long the page waits for ways of delivery that plug-ins bring. Milliseconds. */
const SLOW_PLUGINS = 2000;

/** What the site tells the user, and on which ways. */
@Component({
    selector: 'page-addon-notifications-settings',
    imports: [AddonNotificationsSwitchesComponent, CoreLoadedComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './settings.html',
})
export class AddonNotificationsSettingsPage implements OnInit {
    preferences?: NotificationPreferences;
    /**
     * Holds what `getProcessorComponents` gives for the current processor, and is replaced
     * whenever another one is loaded.
     */
    components: NotificationsComponent[] = [];
    protected readonly loader = new CoreLoader({
        read: () => this.readPreferences(),
        forget: () => AddonNotifications.invalidateNotificationPreferences(),
        hasForm: true,
        logView: () => this.logView(),
    });
    /**
     * Push is the first choice. `loadProcessor` overwrites this, so later reads keep to the
     * processor that was chosen last.
     */
    currentProcessorName = PUSH_PROCESSOR as string;
    processorHandlers: MessageOutputDisplayData[] = [];
    /**
     * A number once it has been saved, as 1 or 0, and a boolean when only the default is there.
     */
    notificationSound: boolean | number = false;
    readonly canChangeSound = CoreLocalNotifications.canDisableSound();

    /**
     * Kept from the start, because `store` may run after the page has closed, when another site
     * could be the current one.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        if (this.canChangeSound) {
            this.notificationSound = await CoreConfig.get<boolean | number>(
                CoreConstants.SETTINGS_NOTIFICATION_SOUND,
                true,
            );
        }
    }

    /**
     * An arrow function, since it is handed to the switches as an input and would lose `this` as a
     * method.
     */
    protected readonly store = (edit: (components: NotificationsComponent[]) => void): Promise<void> =>
        AddonNotifications.editNotificationPreferences(({ components }) => edit(components), this.siteId);

    private async readPreferences(): Promise<ShowContent> {
        // The plug-ins are waited for alongside the request, so the two delays don't add up.
        const [preferences] = await Promise.all([
            AddonNotifications.getNotificationPreferences(),
            untilSitePluginsLoaded(SLOW_PLUGINS),
        ]);
        // Falls back to the first processor when the site doesn't offer the current one, for
        // example when push is missing.
        const processor =
            preferences.processors.find(({ name }) => name === this.currentProcessorName) ??
            preferences.processors.at(0);
        // Only an empty list of processors leads here, as the fallback takes whatever comes first.
        if (!processor) {
            throw new CoreError('No processor found');
        }

        return () => {
            // The site stores the opposite of what the page shows: `disableall` true gives
            // `enableall` false.
            preferences.enableall = !preferences.disableall;
            // Has to come before `loadProcessor`, which takes the components from
            // `this.preferences`.
            this.preferences = AddonNotificationsHelper.formatPreferences(preferences);
            this.loadProcessor(processor);
            // On a slow site, what plug-ins add to it comes later.
            void untilSitePluginsLoaded().then(() => this.changeProcessor(this.currentProcessorName));
        };
    }

    private logView(): void {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_message_get_user_notification_preferences',
            name: Translate.instant('addon.notifications.notificationpreferences'),
            data: { category: 'notifications' },
            url: NOTIFICATION_PREFERENCES_PAGE,
        });
    }

    loadProcessor(processor?: MessageProcessor): void {
        // `changeProcessor` passes undefined for an unknown name or before the preferences are
        // there. What is shown then stays.
        if (!processor) {
            return;
        }

        this.currentProcessorName = processor.name;
        this.components = AddonNotificationsHelper.getProcessorComponents(
            processor.name,
            this.preferences?.components ?? [],
        );

        // Extra settings appear only when the processor has some and the app supports it.
        const entry =
            processor.hassettings && processor.supported
                ? AddonMessageOutputDelegate.getDisplayData(processor)
                : undefined;
        // Holds one entry or none, so the settings of the processor before don't linger.
        this.processorHandlers = entry ? [entry] : [];
    }

    changeProcessor(name: string): void {
        // Also called once late plug-ins have loaded, to look up the display data of the same
        // processor again.
        this.loadProcessor(this.preferences?.processors.find(processor => processor.name === name));
    }

    async openExtraPreferences({ page, pageParams }: MessageOutputDisplayData): Promise<void> {
        await CoreNavigator.navigateToSitePath(page, { params: pageParams });
    }

    async enableAll(enable: boolean): Promise<void> {
        // Kept in a constant, so that a failure sets back the same object even if the preferences
        // were read again meanwhile.
        const { preferences } = this;
        if (!preferences) {
            return;
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            // No single preference is sent, just the overall state, turned round: enabling sends
            // false for disabling all.
            await CoreUser.updateUserPreferences([], !enable);
            // The site has accepted the change by now. A failure in the cache is ignored, as it
            // would otherwise turn the switch back.
            await ignoreErrors(
                AddonNotifications.editNotificationPreferences(stored => (stored.disableall = !enable), this.siteId),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            // Flipping restores the old position only because `enableall` is expected to hold the
            // new one when this method is called.
            preferences.enableall = !preferences.enableall;
        } finally {
            void modal.dismiss();
        }
    }

    async changeNotificationSound(enabled: boolean): Promise<void> {
        // Saved before the event is sent, so that listeners and the rescheduling that read the
        // setting find the new value.
        await ignoreErrors(CoreConfig.set(CoreConstants.SETTINGS_NOTIFICATION_SOUND, enabled ? 1 : 0));
        CoreEvents.trigger(CoreEvents.NOTIFICATION_SOUND_CHANGED, { enabled }, CoreSites.getCurrentSiteId());
        void CoreLocalNotifications.rescheduleAll();
    }

    /** A switch has its new position already when it tells of it. */
    protected switched(event: Event): boolean {
        // Reads the position from the event itself, so the result doesn't depend on whether a
        // bound field has been updated yet.
        return (event as CustomEvent<{ checked: boolean }>).detail.checked;
    }
}
