import { Component, type OnDestroy, type OnInit } from '@angular/core';
import {
    AddonMessageOutputDelegate,
    type MessageOutputDisplayData,
    type MessageProcessor,
} from '@addons/messageoutput/services/messageoutput-delegate';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreUser } from '@core/features/user/services/user';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreConfig } from '@core/services/config';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { NOTIFICATION_PREFERENCES_PAGE, PUSH_PROCESSOR } from '@core/site-protocol/notifications';
import { ignoreErrors } from '@core/utils/promises';
import { AddonNotifications } from '../../services/notifications';
import { AddonNotificationsHelper } from '../../services/notifications-helper';
import type {
    NotificationKind,
    NotificationPreferences,
    NotificationProcessor,
    NotificationsComponent,
} from '../../services/types';

type State = 'loggedin' | 'loggedoff';

/** Milliseconds without a further change, until the preferences are read anew. */
const UPDATE_DELAY = 5000;

/** What the site tells the user, and on which ways. */
@Component({
    selector: 'page-addon-notifications-settings',
    imports: [CoreLoadErrorComponent, CoreLoadingComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './settings.html',
    styleUrl: './settings.scss',
})
export class AddonNotificationsSettingsPage implements OnInit, OnDestroy {
    preferences?: NotificationPreferences;
    components: NotificationsComponent[] = [];
    preferencesLoaded = false;
    currentProcessorName = PUSH_PROCESSOR as string;
    processorHandlers: MessageOutputDisplayData[] = [];
    notificationSound: boolean | number = false;
    readonly canChangeSound = CoreLocalNotifications.canDisableSound();

    /** Older sites tell people who are on the site from those who aren't. */
    readonly loggedInOffLegacyMode = !CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('4.0');

    protected readonly states: State[] = ['loggedin', 'loggedoff'];
    private updateTimeout?: ReturnType<typeof setTimeout>;
    private readonly logView = CoreTime.once(() =>
        CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_message_get_user_notification_preferences',
            name: Translate.instant('addon.notifications.notificationpreferences'),
            data: { category: 'notifications' },
            url: NOTIFICATION_PREFERENCES_PAGE,
        }),
    );

    async ngOnInit(): Promise<void> {
        if (this.canChangeSound) {
            this.notificationSound = await CoreConfig.get<boolean | number>(
                CoreConstants.SETTINGS_NOTIFICATION_SOUND,
                true,
            );
        }

        void this.fetchPreferences();
    }

    ngOnDestroy(): void {
        if (this.updateTimeout) {
            clearTimeout(this.updateTimeout);
            void this.updatePreferences();
        }
    }

    async fetchPreferences(): Promise<void> {
        try {
            const preferences = await AddonNotifications.getNotificationPreferences();
            const processor =
                preferences.processors.find(({ name }) => name === this.currentProcessorName) ??
                preferences.processors.at(0);
            if (!processor) {
                throw new CoreError('No processor found');
            }

            preferences.enableall = !preferences.disableall;
            this.preferences = AddonNotificationsHelper.formatPreferences(preferences);
            this.loadProcessor(processor);
            this.logView();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }

        this.preferencesLoaded = true;
    }

    loadProcessor(processor?: MessageProcessor): void {
        if (!processor) {
            return;
        }

        this.currentProcessorName = processor.name;
        this.components = AddonNotificationsHelper.getProcessorComponents(
            processor.name,
            this.preferences?.components ?? [],
        );

        const entry =
            processor.hassettings && processor.supported
                ? AddonMessageOutputDelegate.getDisplayData(processor)
                : undefined;
        this.processorHandlers = entry ? [entry] : [];
    }

    changeProcessor(name: string): void {
        this.loadProcessor(this.preferences?.processors.find(processor => processor.name === name));
    }

    async openExtraPreferences({ page, pageParams }: MessageOutputDisplayData): Promise<void> {
        await CoreNavigator.navigateToSitePath(page, { params: pageParams });
    }

    async changePreference(notification: NotificationKind): Promise<void> {
        const processor = this.getProcessor(notification);
        if (!processor) {
            return;
        }

        await this.sendChange(
            processor,
            `${notification.preferencekey}_enabled`,
            notification.processors.filter(({ enabled }) => enabled),
            () => (processor.enabled = !processor.enabled),
        );
    }

    async changePreferenceLegacy(notification: NotificationKind, stateName: State): Promise<void> {
        const state = this.getProcessor(notification)?.[stateName];
        if (!state) {
            return;
        }

        await this.sendChange(
            state,
            `${notification.preferencekey}_${state.name}`,
            notification.processors.filter(processor => processor[stateName]?.checked),
            () => (state.checked = !state.checked),
        );
    }

    async enableAll(enable: boolean): Promise<void> {
        const { preferences } = this;
        if (!preferences) {
            return;
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            await CoreUser.updateUserPreferences([], !enable);
            this.updatePreferencesAfterDelay();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            preferences.enableall = !preferences.enableall;
        } finally {
            void modal.dismiss();
        }
    }

    async changeNotificationSound(enabled: boolean): Promise<void> {
        await ignoreErrors(CoreConfig.set(CoreConstants.SETTINGS_NOTIFICATION_SOUND, enabled ? 1 : 0));
        CoreEvents.trigger(CoreEvents.NOTIFICATION_SOUND_CHANGED, { enabled }, CoreSites.getCurrentSiteId());
        void CoreLocalNotifications.rescheduleAll();
    }

    async refreshPreferences(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonNotifications.invalidateNotificationPreferences());
        await this.fetchPreferences();
        void refresher?.complete();
    }

    protected getProcessor({ processorsByName }: NotificationKind): NotificationProcessor | undefined {
        return processorsByName?.[this.currentProcessorName];
    }

    /** A switch has its new position already when it tells of it. */
    protected switched(event: Event): boolean {
        return (event as CustomEvent<{ checked: boolean }>).detail.checked;
    }

    private async sendChange(
        control: { updating?: boolean },
        preference: string,
        chosen: NotificationProcessor[],
        turnBack: () => void,
    ): Promise<void> {
        control.updating = true;

        try {
            await CoreUser.updateUserPreference(preference, chosen.map(({ name }) => name).join() || 'none');
            this.updatePreferencesAfterDelay();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            turnBack();
        } finally {
            control.updating = false;
        }
    }

    private updatePreferencesAfterDelay(): void {
        clearTimeout(this.updateTimeout);
        this.updateTimeout = setTimeout(() => {
            this.updateTimeout = undefined;
            void this.updatePreferences();
        }, UPDATE_DELAY);
    }

    /** Only for the next time: what is shown is newer. */
    private async updatePreferences(): Promise<void> {
        await ignoreErrors(AddonNotifications.invalidateNotificationPreferences());
        await ignoreErrors(AddonNotifications.getNotificationPreferences());
    }
}
