import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesUserListComponent } from '../../components/user-list/user-list';
import { OLD_CONTACTS_PAGE_NAME } from '../../constants';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { UserInList } from '../../services/types';

interface ContactGroup {
    /** Language key. */
    title: string;
    users: UserInList[];
}

const GROUPS = {
    online: 'addon.messages.type_online',
    offline: 'addon.messages.type_offline',
    blocked: 'addon.messages.type_blocked',
    strangers: 'addon.messages.type_strangers',
};

/** The user's contacts, on sites without conversations. */
@Component({
    selector: 'page-addon-messages-contacts-35',
    imports: [
        AddonMessagesUserListComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        PAGE_PARTS,
    ],
    templateUrl: './contacts-35.html',
})
export class AddonMessagesContacts35Page implements OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected groups: ContactGroup[] = [];
    protected searchString = '';
    protected loaded = false;
    protected loadingMessage = '';
    protected discussionUserId?: number;

    private readonly listener: ListenerHandle = CoreEvents.on(
        AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
        ({ contactRequestCreated, contactRemoved, userBlocked, userUnblocked }) => {
            if (contactRequestCreated || contactRemoved || userBlocked || userUnblocked) {
                void this.refreshData();
            }
        },
        CoreSites.getCurrentSiteId(),
    );

    async ngOnInit(): Promise<void> {
        const chosenId =
            CoreNavigator.getRouteNumberParam('discussionUserId') ?? CoreNavigator.getRouteNumberParam('userId');

        // Before the list is drawn, nothing can open beside it.
        await this.fetchData();
        const userId = chosenId ?? (CoreScreen.isTablet ? this.groups[0]?.users[0]?.id : undefined);
        if (userId) {
            await this.gotoDiscussion(userId, true);
        }
    }

    ngOnDestroy(): void {
        this.listener.off();
    }

    protected async refreshData(refresher?: HTMLIonRefresherElement): Promise<void> {
        if (this.searchString) {
            await this.performSearch(this.searchString);
        } else {
            await ignoreErrors(AddonMessages.invalidateAllContactsCache());
            await this.fetchData();
        }
        void refresher?.complete();
    }

    protected async search(query: string): Promise<void> {
        this.loadingMessage = Translate.instant('core.searching');
        this.loaded = false;
        await this.performSearch(query);
    }

    protected async clearSearch(): Promise<void> {
        if (this.searchString) {
            this.searchString = '';
            this.loaded = false;
            await this.fetchData();
        }
    }

    /** @param replace Nobody has chosen it: the way back leads past the list alone. */
    protected async gotoDiscussion(userId: number, replace = false): Promise<void> {
        this.discussionUserId = userId;
        await openDiscussion(OLD_CONTACTS_PAGE_NAME, { userId }, this.splitView, { replace });
    }

    private async fetchData(): Promise<void> {
        this.loadingMessage = Translate.instant('core.loading');
        await this.show(async () => {
            const contacts = await AddonMessages.getAllContacts();

            return Object.entries(GROUPS).map(([group, title]) => ({ title, users: contacts[group] ?? [] }));
        });
    }

    private async performSearch(query: string): Promise<void> {
        await this.show(async () => {
            const users = await AddonMessages.searchContacts(query);
            this.searchString = query;

            return [{ title: 'addon.messages.type_search', users }];
        });
    }

    private async show(read: () => Promise<ContactGroup[]>): Promise<void> {
        try {
            const groups = await read();

            groups.forEach(({ users }) => users.sort((a, b) => a.fullname.localeCompare(b.fullname)));
            this.groups = groups.filter(({ users }) => users.length);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.messages.errorwhileretrievingcontacts', true);
        } finally {
            this.loaded = true;
        }
    }
}
