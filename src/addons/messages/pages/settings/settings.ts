/*
 * Lets the user change who may write to them, which notifications they get of messages and whether
 * Enter sends. The first two are read through `loader`, and their changes are also made in the
 * stored preferences with `editMessagePreferences`. The Enter key is a setting of the app, which
 * `ngOnInit` reads from `CoreConfig` on its own.
 */
import { Component, type OnInit } from '@angular/core';
import { AddonNotificationsSwitchesComponent } from '@addons/notifications/components/notification-switches';
import type { NotificationKind, NotificationsComponent } from '@addons/notifications/services/types';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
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

/** Who may write to the user, how he hears of new messages, and what the Enter key does. */
@Component({
    selector: 'page-addon-messages-settings',
    imports: [AddonNotificationsSwitchesComponent, CoreLoadedComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './settings.html',
})
export class AddonMessagesSettingsPage implements OnInit {
    /** What the site tells the user of messages, once it is known. */
    protected kinds?: NotificationKind[];
    protected readonly loader = new CoreLoader({
        read: () => this.readPreferences(),
        // Without this, a reload could be answered with the preferences read before.
        forget: () => AddonMessages.invalidateMessagePreferences(),
        hasForm: true,
    });
    /**
     * Holds until the preferences are read. A boolean comes from sites without the finer choices.
     */
    protected contactablePrivacy: number | boolean = MESSAGE_PRIVACY.COURSEMEMBER;
    protected sendOnEnter = false;

    /** Older sites only know whether others than contacts may write. */
    protected readonly advancedContactable = isSiteSince('3.6');

    protected readonly groupMessagingEnabled = AddonMessages.isGroupMessagingEnabled();
    protected readonly hasTouchKeyboard = CorePlatform.hasTouchKeyboard();
    /**
     * The last choice is offered only where the current site has the feature for it.
     */
    protected readonly privacyChoices = [
        { value: MESSAGE_PRIVACY.ONLYCONTACTS, text: 'addon.messages.contactableprivacy_onlycontacts' },
        { value: MESSAGE_PRIVACY.COURSEMEMBER, text: 'addon.messages.contactableprivacy_coursemember' },
        ...(CoreSites.getCurrentSite()?.canUseAdvancedFeature('messagingallusers')
            ? [{ value: MESSAGE_PRIVACY.SITE, text: 'addon.messages.contactableprivacy_site' }]
            : []),
    ];

    private readonly siteId = CoreSites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        // Until the user has chosen, Enter sends where there is no touch keyboard. The setting is
        // kept as 0 or 1, hence the `!!`.
        this.sendOnEnter = !!(await CoreConfig.get(
            CoreConstants.SETTINGS_SEND_ON_ENTER,
            this.hasTouchKeyboard ? 0 : 1,
        ));
    }

    /**
     * An arrow function in a field, so that it keeps its `this` when it is handed on as a value.
     */
    protected readonly store = (edit: (components: NotificationsComponent[]) => void): Promise<void> =>
        AddonMessages.editMessagePreferences(({ components }) => edit(components), this.siteId);

    protected async saveContactablePrivacy(value: number | boolean): Promise<void> {
        const previous = this.contactablePrivacy;
        // Putting the old value back after a failure may make the control report a change again;
        // this ends it there instead of sending once more.
        if (value === previous) {
            return;
        }

        // Shown before the site has agreed, and taken back below if it refuses.
        this.contactablePrivacy = value;
        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            // The preference is sent as a number in text: true becomes '1', and 2 becomes '2'.
            await CoreUser.updateUserPreference(MESSAGE_PRIVACY_PREFERENCE, String(Number(value)));
            // The site has the new value by now. A failure to note it in the stored preferences
            // must not reach the catch, which would put the old choice back on the page.
            await ignoreErrors(
                AddonMessages.editMessagePreferences(stored => (stored.blocknoncontacts = value), this.siteId),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            this.contactablePrivacy = previous;
        } finally {
            // Runs after success and failure, or the loading message would stay over the page.
            await modal.dismiss();
        }
    }

    protected sendOnEnterChanged(sendOnEnter: boolean): void {
        this.sendOnEnter = sendOnEnter;
        // Not awaited: the page and the listeners of the event below take the new value even if it
        // can't be kept.
        void ignoreErrors(CoreConfig.set(CoreConstants.SETTINGS_SEND_ON_ENTER, sendOnEnter ? 1 : 0));
        CoreEvents.trigger(CoreEvents.SEND_ON_ENTER_CHANGED, { sendOnEnter }, CoreSites.getCurrentSiteId());
    }

    /** A switch has its new position already when it tells of it. */
    protected switched(event: Event): boolean {
        return (event as CustomEvent<{ checked: boolean }>).detail.checked;
    }

    private async readPreferences(): Promise<ShowContent> {
        const preferences = await AddonMessages.getMessagePreferences();
        // Each component has its own list of notifications; they become one flat list.
        const kinds = preferences.components.flatMap(({ notifications }) => notifications);

        return () => {
            // With group messaging, just the kind with this key is left. Otherwise all kinds are
            // shown.
            this.kinds = this.groupMessagingEnabled
                ? kinds.filter(
                      ({ preferencekey }) => preferencekey === AddonMessagesProvider.NOTIFICATION_PREFERENCES_KEY,
                  )
                : kinds;
            this.contactablePrivacy = preferences.blocknoncontacts;
        };
    }
}

/**
 * Without a current site the answer is false.
 */
const isSiteSince = (release: string): boolean => !!CoreSites.getCurrentSite()?.isVersionGreaterEqualThan(release);
