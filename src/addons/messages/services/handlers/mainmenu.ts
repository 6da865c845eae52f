/*
 * Supplies the messages entry of the main menu and keeps its badge, the sum of unread
 * conversations and contact requests. Events about either count store it and update the badge.
 * refreshBadge asks the site again and relies on those same events to bring the numbers; the cron
 * job, pushes, conversations being read and a display that is still loading all start it.
 * initialize has to run first, since it sets up the listening.
 */
import { Injectable } from '@angular/core';
import { CoreMainMenuProvider } from '@core/features/mainmenu/services/mainmenu';
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import type { CronHandler } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';
import { CONTACT_REQUEST_PUSH } from '@core/site-protocol/messages';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { untilCalm } from '@core/utils/calm';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isFalseOrZero } from '@core/utils/values';
import { MESSAGES_FEATURE, MESSAGES_PAGE_NAME } from '../../constants';
import { AddonMessagesEvents } from '../events';

const INTERVAL = 300_000;

/** The messages in the main menu, with the number of unread conversations and of people who want to be contacts. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesMainMenuHandlerService implements MainMenuHandler, CronHandler {
    static readonly PAGE_NAME = MESSAGES_PAGE_NAME;

    /** Under this name the number is kept for the app's icon. */
    static readonly COUNTER_NAME = 'AddonMessagesMainMenuHandlerService';

    readonly name = 'AddonMessages';
    readonly priority = 700;

    /**
     * getDisplayData hands out this very object, and later changes to badge and loading are made
     * in place.
     */
    private readonly data: MainMenuHandlerData = {
        icon: 'fas-comments',
        title: 'addon.messages.messages',
        page: MESSAGES_PAGE_NAME,
        class: 'addon-messages-handler',
        showBadge: true,
        badge: '',
        badgeA11yText: 'addon.messages.unreadconversations',
        loading: true,
    };

    private unreadCount = 0;
    private contactRequestsCount = 0;
    /**
     * The total that was announced last. It is undefined until there has been one, so that even a
     * first 0 is announced.
     */
    private lastTotal?: number;

    /** Keeps the number up to date from now on. */
    initialize(): void {
        CoreEvents.on(
            AddonMessagesEvents.UNREAD_CONVERSATION_COUNTS,
            ({ favourites, individual, group, self, siteId }) => {
                // Counts can arrive for another account and must not get into the badge of this
                // one.
                if (CoreSites.isCurrentSite(siteId)) {
                    // With 2 favourites, 1 individual, 0 group and 1 self, the count is 4.
                    this.unreadCount = favourites + individual + group + self;
                    this.updateBadge(siteId);
                }
            },
        );
        CoreEvents.on(AddonMessagesEvents.CONTACT_REQUESTS_COUNT, ({ count, siteId }) => {
            if (CoreSites.isCurrentSite(siteId)) {
                this.contactRequestsCount = count;
                this.updateBadge(siteId);
            }
        });
        // Lists that show the conversation do it, but there may be none.
        CoreEvents.on(AddonMessagesEvents.READ_CHANGED, ({ siteId }) => void this.refreshBadge(siteId, true));
        CoreEvents.on(CoreEvents.LOGOUT, () => {
            // The last total becomes undefined, not 0, or a first total of 0 for the next account
            // would pass for old news. Setting loading makes the next display read the numbers
            // again.
            [this.unreadCount, this.contactRequestsCount, this.lastTotal] = [0, 0, undefined];
            Object.assign(this.data, { badge: '', loading: true });
        });
        CorePushNotificationsDelegate.on('receive').subscribe(({ notif, name, site }) => {
            // Other pushes change neither number, so they cause no requests.
            if ((isFalseOrZero(notif) || name === CONTACT_REQUEST_PUSH) && CoreSites.isCurrentSite(site)) {
                void this.refreshBadge(site);
            }
        });
        CorePushNotificationsDelegate.registerCounterHandler(AddonMessagesMainMenuHandlerService.COUNTER_NAME);
    }

    async isEnabled(): Promise<boolean> {
        return !!CoreSites.getCurrentSite()?.canUseAdvancedFeature('messaging');
    }

    getDisplayData(): MainMenuHandlerData {
        // Until a refresh has got through, each display asks for one, but only after untilCalm has
        // resolved.
        if (this.data.loading) {
            void untilCalm().then(() => this.refreshBadge());
        }

        return this.data;
    }

    /** The cron job names no account when it is for all of them. */
    execute(siteId = CoreSites.getCurrentSiteId()): void {
        const site = CoreSites.getCurrentSite();

        // Without these checks, the cron job would ask for counts where messages are disabled, or
        // for an account that is not the current one.
        if (
            site &&
            CoreSites.isCurrentSite(siteId) &&
            !site.isFeatureDisabled(MESSAGES_FEATURE) &&
            site.canUseAdvancedFeature('messaging')
        ) {
            void this.refreshBadge(siteId);
        }
    }

    getInterval(): number {
        return INTERVAL;
    }

    isSync(): boolean {
        return false;
    }

    canManualSync(): boolean {
        return true;
    }

    /** Reads the numbers again. What can't be read counts as 0. */
    async refreshBadge(siteId = CoreSites.getCurrentSiteId(), unreadOnly = false): Promise<void> {
        if (!siteId || !CoreSites.isCurrentSite(siteId)) {
            return;
        }

        // The connection can go before this code has come. Then the next refresh brings the numbers.
        const code = await ignoreErrors(import('../messages'));
        if (!code) {
            return;
        }

        const { AddonMessages } = code;
        // When requests are left out, because only unread ones are wanted or group messaging is
        // off, their count stays as it is.
        const refreshRequests = !unreadOnly && AddonMessages.isGroupMessagingEnabled();

        // The events bring the numbers.
        const [isUnreadKnown, areRequestsKnown] = await Promise.all([
            promiseWorks(AddonMessages.refreshUnreadConversationCounts(siteId)),
            !refreshRequests || promiseWorks(AddonMessages.refreshContactRequestsCount(siteId)),
        ]);
        // The account may have changed while the answers were on their way, and this one's numbers
        // must stay out of the new one's badge.
        if (!CoreSites.isCurrentSite(siteId)) {
            return;
        }

        // A success leaves what the event has stored, a failure sets 0. If the events brought 3
        // unread and 2 requests, but reading the requests failed, the total is 3 + 0 = 3.
        this.unreadCount = isUnreadKnown ? this.unreadCount : 0;
        this.contactRequestsCount = areRequestsKnown ? this.contactRequestsCount : 0;
        this.updateBadge(siteId);
        this.data.loading = false;
    }

    private updateBadge(siteId: string): void {
        const total = this.unreadCount + this.contactRequestsCount;

        // The events and refreshBadge both end up here, often with the same total, and it should
        // be announced once.
        if (total === this.lastTotal) {
            return;
        }

        this.lastTotal = total;
        // A total of 0 gives an empty badge, while the event below still carries the 0.
        this.data.badge = total ? String(total) : '';
        CoreEvents.trigger(
            CoreMainMenuProvider.MAIN_MENU_HANDLER_BADGE_UPDATED,
            { handler: AddonMessagesMainMenuHandlerService.COUNTER_NAME, value: total },
            siteId,
        );
    }
}

export const AddonMessagesMainMenuHandler = makeSingleton(AddonMessagesMainMenuHandlerService);
