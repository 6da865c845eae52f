import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesUserListComponent } from '../../components/user-list/user-list';
import { CONTACTS_PAGE_NAME, MESSAGES_PAGE_NAME, SEARCH_PAGE_NAME } from '../../constants';
import type { MemberInfoChangedData } from '../../services/events';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { UserInList } from '../../services/types';

type ContactsTab = 'confirmed' | 'requests';

class PeopleList {
    users: UserInList[] = [];
    loaded = false;
    canLoadMore = false;
    loadMoreError = false;

    constructor(
        private readonly expire: () => Promise<void>,
        private readonly read: (offset: number) => Promise<{ users: UserInList[]; canLoadMore: boolean }>,
    ) {}

    async fetch(isRefresh: boolean): Promise<void> {
        const offset = isRefresh ? 0 : this.users.length;

        this.loadMoreError = false;
        try {
            if (!offset) {
                await this.expire();
            }

            const { users, canLoadMore } = await this.read(offset);
            this.users = offset ? [...this.users, ...users] : users;
            this.canLoadMore = canLoadMore;
        } catch (error) {
            this.loadMoreError = true;
            void CoreDomUtils.showErrorModalDefault(error, 'addon.messages.errorwhileretrievingcontacts', true);
        } finally {
            this.loaded = true;
        }
    }

    remove(userId: number): void {
        this.users = this.users.filter(({ id }) => id !== userId);
    }
}

/** The user's contacts, and who would like to be one. */
@Component({
    selector: 'page-addon-messages-contacts',
    imports: [
        AddonMessagesUserListComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreSplitViewComponent,
        FormsModule,
        IonSegment,
        IonSegmentButton,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './contacts.html',
})
export class AddonMessagesContactsPage implements OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected selected: ContactsTab = CoreNavigator.getRouteBooleanParam('requests') ? 'requests' : 'confirmed';
    protected requestsBadge = '';
    protected selectedUserId?: number;

    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly listeners: ListenerHandle[];

    protected readonly lists: Record<ContactsTab, PeopleList> = {
        confirmed: new PeopleList(
            () => AddonMessages.invalidateUserContacts(this.siteId),
            async offset => {
                const { contacts, canLoadMore } = await AddonMessages.getUserContacts(offset, undefined, this.siteId);

                return { users: contacts, canLoadMore };
            },
        ),
        requests: new PeopleList(
            () => AddonMessages.invalidateContactRequestsCache(this.siteId),
            async offset => {
                const { requests, canLoadMore } = await AddonMessages.getContactRequests(
                    offset,
                    undefined,
                    this.siteId,
                );

                return { users: requests, canLoadMore };
            },
        ),
    };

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
        // The event brings the number.
        void ignoreErrors(AddonMessages.getContactRequestsCount(this.siteId));
        await this.selectTab(this.selected);
    }

    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
    }

    protected async selectTab(tab: ContactsTab): Promise<void> {
        const list = this.lists[tab];

        this.selected = tab;
        if (list.loaded) {
            return;
        }

        await list.fetch(true);
        if (CoreScreen.isTablet && list.users.length && this.selected === tab) {
            await this.selectUser(list.users[0].id, true);
        }
    }

    protected async refreshData(refresher?: HTMLIonRefresherElement): Promise<void> {
        if (this.selected === 'requests') {
            void ignoreErrors(AddonMessages.refreshContactRequestsCount(this.siteId));
        }

        await this.lists[this.selected].fetch(true);
        void refresher?.complete();
    }

    protected async loadMore(complete: () => void): Promise<void> {
        await this.lists[this.selected].fetch(false);
        complete();
    }

    /** @param replace Nobody has chosen it: the way back leads past the list alone. */
    protected async selectUser(userId: number, replace = false): Promise<void> {
        if (userId === this.selectedUserId && CoreScreen.isTablet) {
            return;
        }

        this.selectedUserId = userId;
        await openDiscussion(CONTACTS_PAGE_NAME, { userId }, this.splitView, { replace });
    }

    protected async gotoSearch(): Promise<void> {
        await CoreNavigator.navigateToSitePath(`${MESSAGES_PAGE_NAME}/${SEARCH_PAGE_NAME}`);
    }

    private memberChanged({ userId, ...change }: MemberInfoChangedData): void {
        const { confirmed, requests } = this.lists;
        const contact = confirmed.users.find(({ id }) => id === userId);

        if (contact && (change.userBlocked || change.userUnblocked)) {
            contact.isblocked = !!change.userBlocked;
        }
        if (change.contactRemoved) {
            confirmed.remove(userId);
        }
        if (change.contactRequestConfirmed) {
            void confirmed.fetch(true);
        }
        if (change.contactRequestConfirmed || change.contactRequestDeclined) {
            requests.remove(userId);
        }
    }
}
