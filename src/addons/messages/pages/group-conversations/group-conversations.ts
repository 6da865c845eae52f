/*
 * Shows the user's conversations in sections that open one at a time, and opens a conversation
 * beside the list or in its place. On entry it draws what the device has stored, then reads from
 * the site through `loader`, and at the end may open the first conversation by itself. `isChosen`
 * divides the work: until it is set, a load picks the section to open; afterwards it refreshes the
 * open one. Events from the feature change loaded rows in place or start a quiet load, and
 * `selected` follows the routes so that the list knows what is open beside it.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import {
    AddonMessagesConversationSections,
    type ConversationSection,
    type PagePlace,
} from '../../classes/conversation-sections';
import {
    canOpenFirst,
    type DiscussionPlace,
    isSamePlace,
    onNewMessages,
    openDiscussion,
} from '../../classes/open-discussion';
import { AddonMessagesConversationRowsComponent } from '../../components/conversation-rows/conversation-rows';
import { CONTACTS_PAGE_NAME, CONVERSATIONS_PAGE_NAME, MESSAGES_PAGE_NAME, SEARCH_PAGE_NAME } from '../../constants';
import type { NewMessageData, UpdateConversationListData } from '../../services/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { setLastMessage } from '../../services/messages/format';
import { AddonMessagesOffline } from '../../services/messages-offline';
import { AddonMessagesSyncProvider } from '../../services/messages-sync';
import type { ConversationSummary } from '../../services/types';

/** How long the numbers may keep the first conversations waiting. Milliseconds. */
const SLOW_COUNTS = 3000;

/** The user's conversations, one of them beside the list where there is room. */
@Component({
    selector: 'page-addon-messages-group-conversations',
    imports: [
        AddonMessagesConversationRowsComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        CoreMainMenuUserButtonComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './group-conversations.html',
    styleUrl: './group-conversations.scss',
})
export class AddonMessagesGroupConversationsPage implements AfterViewInit, OnInit, OnDestroy {
    /**
     * Angular fills this in when the view is created, so `ngOnInit` may use it only after its
     * first await.
     */
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected readonly sections = new AddonMessagesConversationSections();
    protected readonly loader = new CoreLoader({
        // Both places read from offset 0; the difference matters to `setPage`. It counts once a
        // section has been chosen: until then `openFirstSection` reads first pages, whatever kind
        // of load it is.
        read: (_, { isQuiet }) => this.readSections(isQuiet ? 'newest' : 'first'),
        // The contact requests are all that has to be forgotten here, as `fetchSection` and
        // `fetchCounts` invalidate their own data right before they read it.
        forget: () => AddonMessages.invalidateContactRequestsCountCache(this.siteId),
        errorText: 'addon.messages.errorwhileretrievingdiscussions',
    });
    protected contactRequestsCount = 0;

    /** What is open beside the list. */
    protected selected: DiscussionPlace = {};

    private readonly route = inject(ActivatedRoute);
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly deepLinks = new CoreMainMenuDeepLinkManager();
    private listeners: ListenerHandle[] = [];
    private subscriptions: Subscription[] = [];

    /** The user has chosen what is open. */
    private isChosen = false;
    /**
     * Asked after an await, when the page may be gone while its work goes on.
     */
    private isDestroyed = false;

    async ngOnInit(): Promise<void> {
        // Before the first await, so that events which arrive during the load are heard.
        this.listen();
        // After a reload, the conversation beside the list is there already.
        this.select(this.route.snapshot.firstChild?.params);
        // Awaited, so that the older stored rows can't be drawn over the answer of the site.
        await this.showStored();
        await this.loader.load();
        // Whoever has left during the load must not be led anywhere by this page.
        if (this.isDestroyed) {
            return;
        }

        // Opens something by itself only if no route has named a conversation, nothing is in the
        // outlet yet and `canOpenFirst` agrees. With no open section, or an empty one, there is no
        // `first` and the list stays alone.
        const first = this.sections.expanded?.conversations[0];
        if (first && !this.hasSelection() && !this.splitView.outletActivated && canOpenFirst(this.route)) {
            await this.gotoConversation(first, true);
        }
        this.deepLinks.treatLink();
    }

    ngAfterViewInit(): void {
        // The way back opens conversations, too.
        this.splitView.outletRouteObservable.subscribe(route => this.select(route?.params));
    }

    /**
     * Ionic calls this on the first entry too. `isLoaded` is still false then, which keeps a
     * second load from running beside the one in `ngOnInit`.
     */
    ionViewWillEnter(): void {
        // Whoever comes back from a conversation finds the list as it is now. The stored one doesn't know what they have read.
        if (this.loader.isLoaded && CoreNetwork.isOnline()) {
            void this.loader.load({ isQuiet: true });
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
        this.subscriptions.forEach(subscription => subscription.unsubscribe());
    }

    /**
     * Closes the section if it is the open one. Otherwise it opens at once, with the rows it has,
     * and its first page is read afresh.
     */
    protected async toggle(section: ConversationSection): Promise<void> {
        // Set before any await: a first load that is still under way sees it in `readSections` or
        // `expandFirst` and leaves the user's choice alone.
        this.isChosen = true;
        if (this.sections.expanded === section) {
            this.sections.expanded = undefined;

            return;
        }

        this.sections.expanded = section;
        // A section with rows keeps showing them while it is read, so it doesn't count as loading.
        section.loading = !section.conversations.length;
        try {
            // Not awaited, as the rows don't depend on the numbers; a failure can't escape from
            // it.
            void this.fetchCounts();
            await this.fetchSection(section);
        } catch (error) {
            // An empty section closes again when its read fails, unless the user has gone on to
            // another one. One that has rows stays open with them.
            if (!section.conversations.length && this.sections.expanded === section) {
                this.sections.expanded = undefined;
            }
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.messages.errorwhileretrievingdiscussions', true);
            }
        } finally {
            section.loading = false;
        }
    }

    /**
     * A failure is kept in the section instead of being thrown, so the rows loaded so far stay.
     */
    protected async loadMoreConversations(section: ConversationSection, complete?: () => void): Promise<void> {
        try {
            await this.fetchSection(section, 'next');
        } catch {
            section.loadMoreError = true;
        } finally {
            // Called after a failure as well, or whoever waits for it would wait forever.
            complete?.();
        }
    }

    /** @param replace Nobody has chosen it: the way back leads past the list alone. */
    protected async gotoConversation(conversation: Partial<ConversationSummary>, replace = false): Promise<void> {
        const { id, userid } = conversation;

        // The conversation's id goes before the person: `{ id: 7, userid: 4 }` selects
        // conversation 7, while `{ userid: 4 }`, which the listener for opening passes when it
        // finds no row, selects by person. Only with an id does the conversation itself travel
        // along in the parameters.
        this.selected = id ? { conversationId: id } : { userId: userid };
        await openDiscussion(CONVERSATIONS_PAGE_NAME, this.selected, this.splitView, {
            params: id ? { conversation } : undefined,
            replace,
        });
    }

    protected async gotoContacts(): Promise<void> {
        await CoreNavigator.navigateToSitePath(`${MESSAGES_PAGE_NAME}/${CONTACTS_PAGE_NAME}`);
    }

    protected async gotoSearch(): Promise<void> {
        await CoreNavigator.navigateToSitePath(`${MESSAGES_PAGE_NAME}/${SEARCH_PAGE_NAME}`);
    }

    /**
     * Several sources call this: the snapshot, the query parameters and the outlet's route.
     * Parameters that name neither a conversation nor a person leave the selection as it was, so
     * one source can't wipe out what another has set.
     */
    private select(params: Params = {}): void {
        const conversationId = CoreNavigator.getRouteNumberParam('conversationId', { params });
        const userId = CoreNavigator.getRouteNumberParam('userId', { params });

        if (conversationId || userId) {
            this.selected = { conversationId, userId };
        }
    }

    private hasSelection(): boolean {
        return !!this.selected.conversationId || !!this.selected.userId;
    }

    /** Shows what the device has until the site answers. */
    private async showStored(): Promise<void> {
        const { sections } = this;
        // A failure here counts as having nothing stored: the list then waits for the site.
        const stored = await ignoreErrors(AddonMessages.getStoredConversations(sections.all, this.siteId));
        if (!stored) {
            return;
        }

        await this.loader.run(async () => {
            // Messages that still wait to be sent are in no stored page, so `setPage` gets them
            // separately.
            const waiting = await AddonMessagesOffline.getAllMessages(this.siteId);
            sections.setCounts(stored.counts);
            sections.setUnread(stored.unread);
            // Pages belong to sections by position: `pages[0]` is for `all[0]`. The array handed
            // to `getStoredConversations` above therefore has to keep its order.
            await Promise.all(
                sections.all.map((section, index) => sections.setPage(section, stored.pages[index], waiting)),
            );

            // `isChosen` stays unset, so the answer of the site may still open another section
            // than the stored numbers suggest.
            return () => (sections.expanded = sections.getFirst());
        });
    }

    /**
     * Until a section is chosen, the numbers get a head start of at most `SLOW_COUNTS`: if they
     * take 5000 ms, the choice is made after 3000 ms with what is known by then, and they are
     * filled in later.
     */
    private async readSections(place: PagePlace): Promise<void> {
        const { expanded } = this.sections;
        // Started before the branches, so that the numbers are read alongside the rows.
        const counts = this.fetchCounts();

        if (this.isChosen) {
            // If the user has closed every section, the numbers are all there is to wait for.
            await (expanded ? this.fetchSection(expanded, place) : counts);

            return;
        }

        // What is unread decides which section opens first.
        await Promise.race([counts, wait(SLOW_COUNTS)]);
        // The user may have used `toggle` during the wait. It reads what it needs itself.
        if (!this.isChosen) {
            await this.openFirstSection();
        }
    }

    /**
     * Reads in one of two orders. With something selected, its section has to be found first,
     * which takes the rows of all sections. Without, the first section is shown as soon as it is
     * there and the others follow.
     */
    private async openFirstSection(): Promise<void> {
        const { sections } = this;

        if (this.hasSelection()) {
            // Each read is kept under its section, so that the outcome of the one that opens can
            // be asked for below.
            const reads = new Map(sections.all.map(section => [section, this.fetchSection(section)]));
            // Waits for all of them without throwing, so a failed section doesn't hide a
            // conversation found in another. If the section to open is the one that failed,
            // awaiting its read again below passes the error on to the loader.
            await Promise.allSettled(reads.values());
            const selected = sections.find(this.selected.conversationId, this.selected.userId);
            // The selected conversation may lie beyond the first pages or be new. Then the usual
            // first section opens.
            const first = selected ? sections.getSectionFor(selected) : sections.getFirst();
            // The others are read again when they are opened.
            await reads.get(first);
            this.expandFirst(first);
        } else {
            // Kept in a variable because `getFirst` may answer differently after the read, and the
            // section that opens has to be the one that was read.
            const first = sections.getFirst();
            await this.fetchSection(first);
            this.expandFirst(first);
            // Without a connection another one may be the first.
            const others = sections.all.filter(section => section !== first);
            // Neither awaited nor reported: the open section is complete without them, and
            // `toggle` reads a section again anyway.
            void ignoreErrors(Promise.all(others.map(section => this.fetchSection(section))));
        }
    }

    /** The user may have opened another one meanwhile. */
    private expandFirst(section: ConversationSection): void {
        if (!this.isChosen) {
            this.sections.expanded = section;
            // From here on, later loads refresh this section instead of choosing again.
            this.isChosen = true;
        }
    }

    /** Never rejects: the conversations can do without their number. */
    private async fetchCounts(): Promise<void> {
        const { siteId, sections } = this;

        // The other numbers come by their events.
        void ignoreErrors(AddonMessages.getContactRequestsCount(siteId));
        // Awaited before the read below, which could otherwise be answered with the old numbers.
        await ignoreErrors(AddonMessages.invalidateConversationCounts(siteId));
        // The second result is dropped on purpose: unread numbers reach `setUnread` through the
        // event that `listen` subscribes to.
        const [counts] = await Promise.all([
            ignoreErrors(AddonMessages.getConversationCounts(siteId)),
            ignoreErrors(AddonMessages.refreshUnreadConversationCounts(siteId)),
        ]);
        // When the read has failed, the former numbers stay.
        if (counts) {
            sections.setCounts(counts);
        }
    }

    /**
     * Reads one page and hands it to `setPage` together with the waiting messages. Errors go to
     * the caller, which decides whether they are shown, kept in the section or dropped.
     */
    private async fetchSection(section: ConversationSection, place: PagePlace = 'first'): Promise<void> {
        const { siteId } = this;

        await AddonMessages.invalidateConversations(siteId);
        // With 40 conversations loaded, 'next' asks from offset 40. If the list has been begun
        // anew meanwhile and `loadedCount` is 20 when the answer comes, 40 <= 20 fails and the
        // page is dropped, as it would leave a gap after the 20th.
        const offset = place === 'next' ? section.loadedCount : 0;
        const page = await AddonMessages.getConversations(section.type, section.favourites, offset, siteId);
        // Only now: a message that was on its way may have arrived meanwhile.
        const waiting = await AddonMessagesOffline.getAllMessages(siteId);
        // Whoever has begun the list anew needs the page after that.
        if (place !== 'next' || offset <= section.loadedCount) {
            await this.sections.setPage(section, page, waiting, place);
        }
    }

    private listen(): void {
        const { siteId, sections } = this;

        // The handles are kept for `ngOnDestroy`; without that, a page that is gone would go on
        // reacting.
        this.listeners = [
            CoreEvents.on(AddonMessagesProvider.NEW_MESSAGE_EVENT, data => this.messageWritten(data), siteId),
            CoreEvents.on(
                AddonMessagesProvider.READ_CHANGED_EVENT,
                ({ conversationId, userId }) => this.conversationRead(sections.find(conversationId, userId)),
                siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.OPEN_CONVERSATION_EVENT,
                ({ userId }) => void this.gotoConversation(sections.find(undefined, userId) ?? { userid: userId }),
                siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT,
                data => this.conversationChanged(data),
                siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT,
                ({ count }) => (this.contactRequestsCount = count),
                siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.UNREAD_CONVERSATION_COUNTS_EVENT,
                counts => sections.setUnread(counts),
                siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
                ({ userId, userBlocked, userUnblocked }) => {
                    const conversation = sections.find(undefined, userId);
                    // The event also tells of contact requests and removed contacts, which must
                    // not touch the block. With `userUnblocked` alone, `!!userBlocked` gives
                    // false.
                    if (conversation && (userBlocked || userUnblocked)) {
                        conversation.isblocked = !!userBlocked;
                    }
                },
                siteId,
            ),
            CoreEvents.on<string, object>(
                AddonMessagesSyncProvider.AUTO_SYNCED,
                () => void this.loader.load({ isQuiet: true }),
                siteId,
            ),
        ];
        // New messages start no load until the first one is done, so the two don't run side by
        // side.
        this.subscriptions = [
            // It also comes when a page beside the list opens.
            this.route.queryParams.subscribe(params => this.select(params)),
            onNewMessages(siteId, () => this.loader.isLoaded && void this.loader.load({ isQuiet: true })),
        ];
    }

    /**
     * Brings the last message of a row up to date without asking the site, where the row is known.
     */
    private messageWritten(data: NewMessageData): void {
        const { conversationId, userId, message, timecreated, isPending } = data;
        const { sections } = this;
        const { expanded } = sections;
        // Closed sections are left alone, since `toggle` reads them when they open.
        if (!expanded || sections.getSectionFor(data) !== expanded) {
            return;
        }

        const conversation = sections.find(conversationId, userId, [expanded]);
        if (!conversation) {
            // An empty conversation is in no list.
            if (message || timecreated) {
                // The event has too little for a whole row, so a conversation that is not in the
                // open section comes with a new read.
                void this.loader.load({ isQuiet: true });
            }

            return;
        }

        // The event counts in milliseconds, the rows in seconds: 5000 becomes 5.
        const time = timecreated / 1000;
        if (
            conversation.lastmessage === message &&
            conversation.lastmessagedate === time &&
            !!conversation.lastmessagepending === isPending
        ) {
            // The row shows this already, so it is neither sorted nor scrolled. The pending state
            // is compared as well, because a message that has been sent may differ in nothing
            // else.
            return;
        }

        // Compared before `setLastMessage` changes the row. If the last message was deleted and
        // the one before it takes its place, 90 against 100, the row moves but the list doesn't
        // jump to the top. A row without a date counts as 0.
        const isNewer = time > (conversation.lastmessagedate ?? 0);
        setLastMessage(conversation, data);
        // Sorts a copy and assigns the result, so the old array keeps its order.
        expanded.conversations = AddonMessages.sortConversations([...expanded.conversations]);
        if (isNewer) {
            void this.splitView.menuContent.scrollToTop();
        }
    }

    /**
     * A conversation that isn't loaded, or has nothing unread, needs no change.
     */
    private conversationRead(conversation?: ConversationSummary): void {
        if (conversation?.unreadcount) {
            conversation.unreadcount = 0;
            conversation.isread = true;
        }
    }

    private conversationChanged({ conversationId, action, value }: UpdateConversationListData): void {
        // Conversations that were never loaded have no row to change; they come with their new
        // state when they are read.
        const conversation = this.sections.find(conversationId);
        if (!conversation) {
            return;
        }

        if (action === 'mute') {
            conversation.ismuted = value;
        } else if (action === 'delete') {
            this.sections.remove(conversation);
        } else {
            // Has to be asked before `move`, after which the row may be in another section.
            const wasOpen = this.sections.expanded?.conversations.includes(conversation);

            // `move` is given nothing but the conversation, so the flag has to be right before the
            // call.
            conversation.isfavourite = value;
            this.sections.move(conversation);
            // On a tablet the list follows the conversation that is open beside it, so that its
            // row stays in sight. Starring some other row leaves the open section as it is.
            if (wasOpen && isSamePlace(conversation, this.selected) && CoreScreen.isTablet) {
                this.sections.expanded = this.sections.getSectionFor(conversation);
                // The new section may have had no rows until now. If the read fails, the moved row
                // is still there.
                void ignoreErrors(this.fetchSection(this.sections.expanded));
            }
        }
    }
}
