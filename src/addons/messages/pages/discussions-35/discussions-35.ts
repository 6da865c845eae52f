import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { isFalseOrZero } from '@core/utils/values';
import { openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesFoundMessagesComponent } from '../../components/found-messages/found-messages';
import { DISCUSSIONS_PAGE_NAME, MESSAGES_PAGE_NAME, OLD_CONTACTS_PAGE_NAME } from '../../constants';
import type { NewMessageData } from '../../services/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { FoundMessage, LegacyDiscussion } from '../../services/types';

/** Whom the user has written with, on sites without conversations. */
@Component({
    selector: 'page-addon-messages-discussions-35',
    imports: [
        AddonMessagesFoundMessagesComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreMainMenuUserButtonComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './discussions-35.html',
})
export class AddonMessagesDiscussions35Page implements OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected discussions: LegacyDiscussion[] = [];
    protected loaded = false;
    protected loadingMessage = '';
    protected discussionUserId?: number;

    /** What was found, while a search is shown. */
    protected results?: FoundMessage[];
    protected query = '';

    private readonly route = inject(ActivatedRoute);
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly deepLinks = new CoreMainMenuDeepLinkManager();
    private listeners: ListenerHandle[] = [];
    private subscriptions: Subscription[] = [];

    async ngOnInit(): Promise<void> {
        this.listen();
        await this.fetchData();

        const userId = this.discussions[0]?.message?.user;
        if (!this.discussionUserId && userId && CoreScreen.isTablet) {
            await this.gotoDiscussion(userId);
        }
        this.deepLinks.treatLink();
    }

    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
        this.subscriptions.forEach(subscription => subscription.unsubscribe());
    }

    protected async refreshData(refresher?: HTMLIonRefresherElement, refreshUnreadCounts = true): Promise<void> {
        await ignoreErrors(
            allPromises([
                AddonMessages.invalidateDiscussionsCache(this.siteId),
                refreshUnreadCounts && AddonMessages.invalidateUnreadConversationCounts(this.siteId),
            ]),
        );
        await this.fetchData();
        void refresher?.complete();
    }

    protected async searchMessage(query: string): Promise<void> {
        this.loadingMessage = Translate.instant('core.searching');
        this.loaded = false;
        try {
            const { messages } = await AddonMessages.searchMessages(query, undefined, 0, undefined, this.siteId);

            [this.results, this.query] = [messages, query];
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.messages.errorwhileretrievingmessages', true);
        } finally {
            this.loaded = true;
        }
    }

    protected async clearSearch(): Promise<void> {
        this.results = undefined;
        this.loaded = false;
        await this.fetchData();
    }

    protected async gotoDiscussion(userId: number, messageId?: number): Promise<void> {
        this.discussionUserId = userId;
        await openDiscussion(
            DISCUSSIONS_PAGE_NAME,
            { userId },
            this.splitView,
            messageId ? { message: messageId } : undefined,
        );
    }

    protected async gotoContacts(): Promise<void> {
        const params =
            CoreScreen.isTablet && this.discussionUserId ? { discussionUserId: this.discussionUserId } : undefined;

        await CoreNavigator.navigateToSitePath(`${MESSAGES_PAGE_NAME}/${OLD_CONTACTS_PAGE_NAME}`, { params });
    }

    private async fetchData(): Promise<void> {
        this.loadingMessage = Translate.instant('core.loading');
        try {
            await Promise.all([
                this.fetchDiscussions(),
                // Only for the badge of the menu.
                AddonMessages.getUnreadConversationCounts(this.siteId),
            ]);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.messages.errorwhileretrievingdiscussions', true);
        } finally {
            this.loaded = true;
        }
    }

    private async fetchDiscussions(): Promise<void> {
        const discussions = Object.values(await AddonMessages.getDiscussions(this.siteId));

        this.discussions = discussions.sort((a, b) => (b.message?.timecreated ?? 0) - (a.message?.timecreated ?? 0));
    }

    private listen(): void {
        const { siteId } = this;

        this.listeners = [
            CoreEvents.on(AddonMessagesProvider.NEW_MESSAGE_EVENT, data => this.messageWritten(data), siteId),
            CoreEvents.on(
                AddonMessagesProvider.READ_CHANGED_EVENT,
                ({ userId }) => {
                    const discussion = this.find(userId);
                    if (discussion) {
                        discussion.unread = false;
                    }
                },
                siteId,
            ),
        ];
        this.subscriptions = [
            // It also comes when a page beside the list opens.
            this.route.queryParams.subscribe(params => {
                this.discussionUserId =
                    CoreNavigator.getRouteNumberParam('userId', { params }) ?? this.discussionUserId;
            }),
            CorePlatform.resume.subscribe(() => this.loaded && !this.results && void this.refreshData()),
            CorePushNotificationsDelegate.on('receive').subscribe(({ notif, site }) => {
                if (isFalseOrZero(notif) && site === siteId) {
                    void this.refreshData(undefined, false);
                }
            }),
        ];
    }

    private find(userId?: number): LegacyDiscussion | undefined {
        return userId ? this.discussions.find(({ message }) => message?.user === userId) : undefined;
    }

    private messageWritten({ userId, message, timecreated, isPending }: NewMessageData): void {
        const discussion = this.find(userId);

        if (discussion?.message) {
            Object.assign(discussion.message, { message, timecreated, pending: isPending });
        } else if (userId && (message || timecreated)) {
            void this.refreshData();
        }
    }
}
