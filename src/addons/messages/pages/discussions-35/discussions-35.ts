/*
 * Lists the people the user has written with, newest first, or the messages found by a search. One
 * loader serves both: its query decides what is read, and each read hands back a function that
 * puts the result on the page. Events change a listed person in place where they can and otherwise
 * mark the list as outdated. The selected user comes from the route or from opening a discussion.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreShownRows } from '@core/classes/shown-rows';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { canOpenFirst, type DiscussionPlace, onNewMessages, openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesConversationRowsComponent } from '../../components/conversation-rows/conversation-rows';
import { AddonMessagesFoundMessagesComponent } from '../../components/found-messages/found-messages';
import { DISCUSSIONS_PAGE_NAME, MESSAGES_PAGE_NAME, OLD_CONTACTS_PAGE_NAME } from '../../constants';
import type { NewMessageData } from '../../services/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { setLastMessage } from '../../services/messages/format';
import type { ConversationSummary, FoundMessage, LegacyDiscussion } from '../../services/types';

/** Whom the user has written with, on sites without conversations. */
@Component({
    selector: 'page-addon-messages-discussions-35',
    imports: [
        AddonMessagesConversationRowsComponent,
        AddonMessagesFoundMessagesComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        CoreMainMenuUserButtonComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './discussions-35.html',
})
export class AddonMessagesDiscussions35Page implements OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected discussions: ConversationSummary[] = [];
    protected readonly rows = new CoreShownRows();
    protected readonly loader = new CoreLoader({
        choice: { query: '' },
        // An empty query stands for the list itself, so clearing the search leads back to the
        // discussions.
        read: ({ query }) => (query ? this.search(query) : this.readDiscussions()),
        // allSettled lets a failure with one cache neither stop the other nor become an error of
        // the refresh.
        forget: () =>
            Promise.allSettled([
                AddonMessages.invalidateDiscussionsCache(this.siteId),
                AddonMessages.invalidateUnreadConversationCounts(this.siteId),
            ]),
        errorText: 'addon.messages.errorwhileretrievingdiscussions',
    });

    /** What is open beside the list. */
    protected selected: DiscussionPlace = {};

    /** What was found, while a search is shown. */
    protected results?: FoundMessage[];
    protected query = '';

    private readonly route = inject(ActivatedRoute);
    /**
     * Taken once, so that requests and listeners keep to the site on which the page was opened.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly deepLinks = new CoreMainMenuDeepLinkManager();
    private listeners: ListenerHandle[] = [];
    private subscriptions: Subscription[] = [];

    async ngOnInit(): Promise<void> {
        // Comes before the loading, because the route gives its current parameters as soon as it
        // is subscribed to. A user named there is thus selected before the check below.
        this.listen();
        await this.loader.begin();

        const first = this.discussions.at(0);
        // People without any message have no date. As they are sorted to the end, a first entry
        // without one means that there is no discussion to open.
        if (!this.selected.userId && first?.lastmessagedate && canOpenFirst(this.route)) {
            await this.gotoDiscussion(first.userid!, { replace: true });
        }
        // Waits for the navigation above, which would otherwise come after that of the link.
        this.deepLinks.treatLink();
    }

    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
        this.subscriptions.forEach(subscription => subscription.unsubscribe());
    }

    protected async searchMessage(query: string): Promise<void> {
        await this.loader.choose({ query });
    }

    protected async gotoDiscussion(
        userId: number,
        options?: Pick<NavigationOptions, 'params' | 'replace'>,
    ): Promise<void> {
        // Set before the navigation, so that the selection doesn't have to wait for the discussion
        // to open.
        this.selected = { userId };
        await openDiscussion(DISCUSSIONS_PAGE_NAME, this.selected, this.splitView, options);
    }

    protected async gotoContacts(): Promise<void> {
        // Only on a tablet does the selection go along to the contacts; elsewhere no parameters
        // are passed.
        const params = CoreScreen.isTablet ? { discussionUserId: this.selected.userId } : undefined;

        await CoreNavigator.navigateToSitePath(`${MESSAGES_PAGE_NAME}/${OLD_CONTACTS_PAGE_NAME}`, { params });
    }

    private async search(query: string): Promise<ShowContent> {
        const { messages } = await AddonMessages.searchMessages(query, undefined, 0, undefined, this.siteId);

        // Results and query are set together, so the query on the page is the one that the results
        // belong to.
        return () => {
            this.results = messages;
            this.query = query;
        };
    }

    private async readDiscussions(): Promise<ShowContent> {
        // Only for the badge of the menu.
        void ignoreErrors(AddonMessages.getUnreadConversationCounts(this.siteId));
        // The discussions come as an object with user ids as keys, so each entry is a pair of an
        // id, as a string, and its record.
        const discussions = Object.entries(await AddonMessages.getDiscussions(this.siteId)).map(toConversation);

        return () => {
            // Having no results, as opposed to an empty list of them, ends the display of a
            // search.
            this.results = undefined;
            // Dates 30, none and 50 end up as 50, 30, none, because a missing date counts as 0.
            this.discussions = discussions.sort((a, b) => (b.lastmessagedate ?? 0) - (a.lastmessagedate ?? 0));
        };
    }

    private listen(): void {
        const { siteId } = this;

        this.listeners = [
            CoreEvents.on(AddonMessagesProvider.NEW_MESSAGE_EVENT, data => this.messageWritten(data), siteId),
            CoreEvents.on(
                AddonMessagesProvider.READ_CHANGED_EVENT,
                ({ userId }) => {
                    // The record is changed in place and nothing is read from the site. A user who
                    // isn't listed is passed over.
                    const discussion = this.find(userId);
                    if (discussion) {
                        discussion.unreadcount = 0;
                    }
                },
                siteId,
            ),
        ];
        this.subscriptions = [
            // It also comes when a page beside the list opens.
            this.route.queryParams.subscribe(params => {
                const userId = CoreNavigator.getRouteNumberParam('userId', { params });
                // Parameters without a user leave the selection as it is.
                this.selected = userId ? { userId } : this.selected;
            }),
            onNewMessages(siteId, () => void this.loader.setOutdated()),
        ];
    }

    private find(userId?: number): ConversationSummary | undefined {
        // A missing id or 0 finds nobody.
        return userId ? this.discussions.find(({ userid }) => userid === userId) : undefined;
    }

    /**
     * Somebody listed with a message gets the new one at once. Somebody unlisted, or listed
     * without any message, makes the list outdated instead, provided that the event names a user
     * and has a text or a time.
     */
    private messageWritten(data: NewMessageData): void {
        const discussion = this.find(data.userId);

        if (discussion?.lastmessagedate) {
            setLastMessage(discussion, data);
        } else if (data.userId && (data.message || data.timecreated)) {
            void this.loader.setOutdated();
        }
    }
}

/** The same record as on newer sites, for the same lists. */
function toConversation([userId, discussion]: [string, LegacyDiscussion]): ConversationSummary {
    const { fullname, profileimageurl, unread, message } = discussion;
    // The id was a key of an object and so a string, while find compares it strictly with numbers.
    const id = Number(userId);

    // There is no conversation here, so id is 0 and userid tells the records apart. The name is
    // escaped, while otherUser keeps the plain one. Times are divided by 1000, so 990000 becomes
    // 990; without a message the date stays undefined instead of becoming NaN, and ngOnInit and
    // messageWritten rely on that.
    return {
        id: 0,
        type: CONVERSATION_TYPES.INDIVIDUAL,
        name: CoreTextUtils.escapeHTML(fullname),
        userid: id,
        otherUser: { id, fullname, profileimageurl },
        unreadcount: unread,
        lastmessage: message?.message,
        lastmessagedate: message && message.timecreated / 1000,
        lastmessagepending: message?.pending,
        sentfromcurrentuser: message?.isOwn,
        members: [],
        messages: [],
    };
}
