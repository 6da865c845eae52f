/*
 * Shows two lists under tabs, confirmed contacts and requests, with a conversation beside them on
 * wide screens. Both tabs share one paged list and one loader, whose choice says which of them is
 * read. Events keep the page up to date: one carries the number of requests for the badge, another
 * tells of changes to a member, which are applied to the loaded rows where possible and otherwise
 * lead to a new reading. The open person is known from the route of the split view.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import type { Subscription } from 'rxjs';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { canOpenFirst, openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesUserListComponent } from '../../components/user-list/user-list';
import { CONTACTS_PAGE_NAME, MESSAGES_PAGE_NAME, SEARCH_PAGE_NAME } from '../../constants';
import type { MemberInfoChangedData } from '../../services/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { UserInList } from '../../services/types';

type ContactsTab = 'confirmed' | 'requests';

/** The user's contacts, and who would like to be one. */
@Component({
    selector: 'page-addon-messages-contacts',
    imports: [
        AddonMessagesUserListComponent,
        CoreLoadedComponent,
        CoreSplitViewComponent,
        FormsModule,
        IonSegment,
        IonSegmentButton,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './contacts.html',
})
export class AddonMessagesContactsPage implements AfterViewInit, OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    /**
     * A count of 3 becomes "3", and 0 becomes an empty text, so that no zero is shown.
     */
    protected requestsBadge = '';
    protected selectedUserId?: number;

    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly route = inject(ActivatedRoute);
    private readonly listeners: ListenerHandle[];
    private links?: Subscription;

    /**
     * The site is asked from the number of rows in hand, not from page times size. With 50 rows
     * loaded and 2 of them removed since, the next page starts at 48; starting at 50 would skip
     * two people who have moved up.
     */
    protected readonly people = new CorePages<UserInList, { tab: ContactsTab }>(
        async (page, { tab }, before) => {
            const { siteId } = this;
            // Some may have been removed from the list since the last page.
            const offset = before.length;

            if (tab === 'requests') {
                // Only page 0 drops the cache, so later pages cost no further invalidation. If
                // dropping it fails, the list is read nonetheless.
                await ignoreErrors(page ? undefined : AddonMessages.invalidateContactRequestsCache(siteId));
                const { requests, canLoadMore } = await AddonMessages.getContactRequests(offset, undefined, siteId);

                return { items: requests, hasMoreItems: canLoadMore };
            }

            await ignoreErrors(page ? undefined : AddonMessages.invalidateUserContacts(siteId));
            const { contacts, canLoadMore } = await AddonMessages.getUserContacts(offset, undefined, siteId);

            return { items: contacts, hasMoreItems: canLoadMore };
        },
        ({ id }) => id,
    );
    /**
     * The first tab comes from the route, so a link to the requests does not load the contacts
     * first.
     */
    protected readonly loader = new CoreLoader<{ tab: ContactsTab }>({
        list: this.people,
        choice: { tab: CoreNavigator.getRouteBooleanParam('requests') ? 'requests' : 'confirmed' },
        // The count is refreshed without being waited for: the rows need not wait for the badge,
        // and a failure there does not spoil the reload.
        forget: async () => void ignoreErrors(AddonMessages.refreshContactRequestsCount(this.siteId)),
        errorText: 'addon.messages.errorwhileretrievingcontacts',
    });

    /**
     * Listening starts before `ngOnInit` asks for the number of requests, as the answer is picked
     * up from the event and not from the call.
     */
    constructor() {
        this.listeners = [
            CoreEvents.on(
                AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT,
                ({ count }) => (this.requestsBadge = count ? String(count) : ''),
                this.siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
                data => this.memberChanged(data),
                this.siteId,
            ),
        ];
    }

    async ngOnInit(): Promise<void> {
        // A link or a notification may ask for them while the page is open.
        this.links = followParams(this.route).subscribe(params => {
            // Works in one direction only: parameters without `requests` leave the chosen tab
            // alone.
            if (CoreNavigator.getRouteBooleanParam('requests', { params })) {
                void this.selectTab('requests');
            }
        });
        // The event brings the number.
        void ignoreErrors(AddonMessages.getContactRequestsCount(this.siteId));
        // The wait also gives `ngAfterViewInit` time to report a conversation that is already
        // open, which the check below relies on.
        await this.loader.begin();
        // Somebody may be open already, as after a reload.
        if (!this.selectedUserId) {
            await this.selectFirst();
        }
    }

    ngAfterViewInit(): void {
        // The way back opens and closes conversations, too.
        this.splitView.outletRouteObservable.subscribe(route => {
            // Without a route beside the list the parameters are empty, and no row stays marked.
            this.selectedUserId = CoreNavigator.getRouteNumberParam('userId', { params: route?.params ?? {} });
        });
    }

    /**
     * Both the events and the route parameters are followed by hand, so both have to be let go by
     * hand.
     */
    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
        this.links?.unsubscribe();
    }

    /**
     * The first person is opened only after `choose` has answered with yes; before that, `people`
     * may still hold the rows of the other tab.
     */
    protected async selectTab(tab: ContactsTab): Promise<void> {
        if (await this.loader.choose({ tab })) {
            await this.selectFirst();
        }
    }

    /**
     * Does nothing for an empty list, or where `canOpenFirst` forbids it.
     */
    private async selectFirst(): Promise<void> {
        const [first] = this.people.items;
        if (first && canOpenFirst(this.route)) {
            await this.selectUser(first.id, true);
        }
    }

    /** @param replace Nobody has chosen it: the way back leads past the list alone. */
    protected async selectUser(userId: number, replace = false): Promise<void> {
        // On a tablet the conversation already stands beside the list, so there is nothing to do.
        // On a phone it covers the list, and a tap on the same person has to open it again.
        if (userId === this.selectedUserId && CoreScreen.isTablet) {
            return;
        }

        this.selectedUserId = userId;
        await openDiscussion(CONTACTS_PAGE_NAME, { userId }, this.splitView, { replace });
    }

    protected async gotoSearch(): Promise<void> {
        await CoreNavigator.navigateToSitePath(`${MESSAGES_PAGE_NAME}/${SEARCH_PAGE_NAME}`);
    }

    /**
     * Applies what it can to the rows in hand, which keeps the loaded pages. An id that is not
     * among them changes no row.
     */
    private memberChanged({ userId, ...change }: MemberInfoChangedData): void {
        const { people } = this;
        const isRequest = this.loader.choice.tab === 'requests';
        const person = people.items.find(({ id }) => id === userId);

        if (person && (change.userBlocked || change.userUnblocked)) {
            // An event with only `userUnblocked` has no `userBlocked`, which gives false here.
            person.isblocked = !!change.userBlocked;
        }
        // A request leaves its list whether it is accepted or declined, but a contact only when
        // removed. The shorter list also lowers the offset of the next page.
        if (isRequest ? change.contactRequestConfirmed || change.contactRequestDeclined : change.contactRemoved) {
            people.items = people.items.filter(({ id }) => id !== userId);
        }
        // A newly confirmed contact has no row yet that could be changed, so the contacts have to
        // be read again. Under requests, removing the row above is enough.
        if (!isRequest && change.contactRequestConfirmed) {
            void this.loader.setOutdated();
        }
    }
}
