import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { NotificationKind, NotificationProcessor } from '@addons/notifications/services/types';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreUser } from '@core/features/user/services/user';
import { CoreConfig } from '@core/services/config';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { MESSAGE_PRIVACY, MESSAGE_PRIVACY_PREFERENCE } from '@core/site-protocol/messages';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { MessagePreferences } from '../../services/types';

type State = 'loggedin' | 'loggedoff';

/** Milliseconds without a further change, until the preferences are read anew. */
const UPDATE_DELAY = 5000;

/** Who may write to the user, how he hears of new messages, and what the Enter key does. */
@Component({
    selector: 'page-addon-messages-settings',
    imports: [CoreLoadErrorComponent, CoreLoadingComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './settings.html',
    styleUrl: './settings.scss',
})
export class AddonMessagesSettingsPage implements OnInit, OnDestroy {
    protected preferences?: MessagePreferences;
    protected preferencesLoaded = false;
    protected contactablePrivacy: number | boolean = MESSAGE_PRIVACY.COURSEMEMBER;
    protected isSavingPrivacy = false;
    protected sendOnEnter = false;

    /** Older sites only know whether others than contacts may write. */
    protected readonly advancedContactable = isSiteSince('3.6');

    /** Older sites tell people who are on the site from those who aren't. */
    protected readonly loggedInOffLegacyMode = !isSiteSince('4.0');
    protected readonly groupMessagingEnabled = AddonMessages.isGroupMessagingEnabled();
    protected readonly isMobile = CorePlatform.isMobile();
    protected readonly states: State[] = ['loggedin', 'loggedoff'];
    protected readonly privacyChoices = [
        { value: MESSAGE_PRIVACY.ONLYCONTACTS, text: 'addon.messages.contactableprivacy_onlycontacts' },
        { value: MESSAGE_PRIVACY.COURSEMEMBER, text: 'addon.messages.contactableprivacy_coursemember' },
        ...(CoreSites.getCurrentSite()?.canUseAdvancedFeature('messagingallusers')
            ? [{ value: MESSAGE_PRIVACY.SITE, text: 'addon.messages.contactableprivacy_site' }]
            : []),
    ];

    private updateTimeout?: ReturnType<typeof setTimeout>;

    async ngOnInit(): Promise<void> {
        void this.fetchPreferences();
        this.sendOnEnter = !!(await CoreConfig.get(CoreConstants.SETTINGS_SEND_ON_ENTER, this.isMobile ? 0 : 1));
    }

    ngOnDestroy(): void {
        if (this.updateTimeout) {
            clearTimeout(this.updateTimeout);
            void this.updatePreferences();
        }
    }

    protected async refreshPreferences(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonMessages.invalidateMessagePreferences());
        await this.fetchPreferences();
        void refresher?.complete();
    }

    protected async saveContactablePrivacy(value: number | boolean): Promise<void> {
        const previous = this.contactablePrivacy;
        if (value === previous) {
            return;
        }

        this.contactablePrivacy = value;
        this.isSavingPrivacy = true;
        const isSaved = await this.save([[MESSAGE_PRIVACY_PREFERENCE, String(Number(value))]]);
        this.isSavingPrivacy = false;
        if (!isSaved) {
            this.contactablePrivacy = previous;
        }
    }

    protected async changePreference(
        { preferencekey, processors }: NotificationKind,
        processor: NotificationProcessor,
    ): Promise<void> {
        const value = getNames(processors.filter(({ enabled }) => enabled)) || 'none';
        const names = this.loggedInOffLegacyMode ? this.states : ['enabled'];

        processor.updating = true;
        if (!(await this.save(names.map(name => [`${preferencekey}_${name}`, value])))) {
            processor.enabled = !processor.enabled;
        }
        processor.updating = false;
    }

    protected async changePreferenceLegacy(
        { preferencekey, processors }: NotificationKind,
        processor: NotificationProcessor,
        name: State,
    ): Promise<void> {
        const state = processor[name]!;
        const value = getNames(processors.filter(other => other[name]?.checked));

        state.updating = true;
        if (!(await this.save([[`${preferencekey}_${state.name}`, value]]))) {
            state.checked = !state.checked;
        }
        state.updating = false;
    }

    protected sendOnEnterChanged(sendOnEnter: boolean): void {
        this.sendOnEnter = sendOnEnter;
        void ignoreErrors(CoreConfig.set(CoreConstants.SETTINGS_SEND_ON_ENTER, sendOnEnter ? 1 : 0));
        CoreEvents.trigger(CoreEvents.SEND_ON_ENTER_CHANGED, { sendOnEnter }, CoreSites.getCurrentSiteId());
    }

    /** A switch has its new position already when it tells of it. */
    protected switched(event: Event): boolean {
        return (event as CustomEvent<{ checked: boolean }>).detail.checked;
    }

    private async fetchPreferences(): Promise<void> {
        try {
            const preferences = await AddonMessages.getMessagePreferences();

            if (this.groupMessagingEnabled) {
                this.simplify(preferences);
            }
            this.preferences = preferences;
            this.contactablePrivacy = preferences.blocknoncontacts;
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        } finally {
            this.preferencesLoaded = true;
        }
    }

    /** Leaves only the news of messages, with one switch for each way. */
    private simplify({ components }: MessagePreferences): void {
        for (const component of components) {
            component.notifications = component.notifications.filter(
                ({ preferencekey }) => preferencekey === AddonMessagesProvider.NOTIFICATION_PREFERENCES_KEY,
            );

            if (this.loggedInOffLegacyMode) {
                component.notifications
                    .flatMap(({ processors }) => processors)
                    .forEach(processor => (processor.enabled = this.states.some(name => processor[name]?.checked)));
            }
        }
    }

    private async save(preferences: [string, string][]): Promise<boolean> {
        try {
            await Promise.all(preferences.map(([name, value]) => CoreUser.updateUserPreference(name, value)));
            this.updatePreferencesAfterDelay();

            return true;
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);

            return false;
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
        await ignoreErrors(AddonMessages.invalidateMessagePreferences());
        await ignoreErrors(AddonMessages.getMessagePreferences());
    }
}

const isSiteSince = (release: string): boolean => !!CoreSites.getCurrentSite()?.isVersionGreaterEqualThan(release);

const getNames = (processors: NotificationProcessor[]): string => processors.map(({ name }) => name).join();
