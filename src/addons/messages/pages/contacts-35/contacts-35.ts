/*
 * Shows all contacts in groups, or the people found by a search, with a conversation beside the
 * list on wide screens. The loader runs everything: a search changes its choice, `readContacts`
 * fetches the people and returns a function that puts them on the page. Which conversation is open
 * is learnt from the route of the split view, so the mark also follows the way back. News about a
 * member makes the loaded content outdated.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreShownRows } from '@core/classes/shown-rows';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { nextTick } from '@core/utils/timing';
import { canOpenFirst, openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesUserListComponent } from '../../components/user-list/user-list';
import { OLD_CONTACTS_PAGE_NAME } from '../../constants';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { UserInList } from '../../services/types';

interface ContactGroup {
    /** Language key. */
    title: string;
    /**
     * Not empty once it is on the page, as `readContacts` drops groups without people.
     */
    users: UserInList[];

    /** How many people stand above it. */
    offset: number;
}

/**
 * The keys name the lists in the answer of `getAllContacts`, and their order is the order on the
 * page. The titles also serve to recognise a group, as in `getFirstUser`.
 */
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
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        PAGE_PARTS,
    ],
    templateUrl: './contacts-35.html',
})
export class AddonMessagesContacts35Page implements AfterViewInit, OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected groups: ContactGroup[] = [];
    /**
     * People in all groups together, set along with `groups` so that the two agree.
     */
    protected count = 0;
    protected readonly rows = new CoreShownRows();

    /** What was searched for, if anything. */
    protected query = '';
    protected readonly loader = new CoreLoader({
        choice: { query: '' },
        read: ({ query }) => this.readContacts(query),
        forget: () => AddonMessages.invalidateAllContactsCache(),
        errorText: 'addon.messages.errorwhileretrievingcontacts',
    });
    /**
     * Set by `gotoDiscussion` as well as by the route beside the list; undefined while no
     * conversation is open.
     */
    protected discussionUserId?: number;

    private readonly route = inject(ActivatedRoute);
    private readonly listener: ListenerHandle = CoreEvents.on(
        AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
        ({ contactRequestCreated, contactRemoved, userBlocked, userUnblocked }) => {
            // These changes can move somebody to another group, or in or out of the list. Other
            // news about a member leaves the groups as they are.
            if (contactRequestCreated || contactRemoved || userBlocked || userUnblocked) {
                void this.loader.setOutdated();
            }
        },
        CoreSites.getCurrentSiteId(),
    );

    /**
     * Between the start of loading and the choice of a person there is a wait, during which
     * `ngAfterViewInit` runs and may report a conversation that is already open.
     */
    async ngOnInit(): Promise<void> {
        const chosenId =
            CoreNavigator.getRouteNumberParam('discussionUserId') ?? CoreNavigator.getRouteNumberParam('userId');

        // Not awaited here, because a person named in the route can be opened while the list is
        // still loading. Only the choice of the first person needs the list.
        const isLoaded = this.loader.begin();
        // The place beside the list is drawn first.
        await (chosenId ? nextTick() : isLoaded);
        // Somebody may be open already, as after a reload.
        if (this.discussionUserId) {
            return;
        }
        // A person from the route wins. Otherwise the first one is taken if `canOpenFirst` agrees;
        // with an empty list there is no id and nothing opens.
        const userId = chosenId ?? (canOpenFirst(this.route) ? this.getFirstUser()?.id : undefined);
        if (userId) {
            await this.gotoDiscussion(userId, true);
        }
    }

    ngAfterViewInit(): void {
        // The way back opens and closes conversations, too.
        this.splitView.outletRouteObservable.subscribe(route => {
            this.discussionUserId = CoreNavigator.getRouteNumberParam('userId', { params: route?.params ?? {} });
        });
    }

    ngOnDestroy(): void {
        // The events outlive the page, and would go on reaching its loader.
        this.listener.off();
    }

    protected async search(query: string): Promise<void> {
        await this.loader.choose({ query });
    }

    /** @param replace Nobody has chosen it: the way back leads past the list alone. */
    protected async gotoDiscussion(userId: number, replace = false): Promise<void> {
        // Set before navigating, so that the row is marked without waiting for the route to
        // change.
        this.discussionUserId = userId;
        await openDiscussion(OLD_CONTACTS_PAGE_NAME, { userId }, this.splitView, { replace });
    }

    /** Blocked people stand above strangers, but nobody wants to see their messages first. */
    private getFirstUser(): UserInList | undefined {
        // If blocked people are the only group, the first of them is taken after all. Results of a
        // search have a title of their own and pass as not blocked.
        const group = this.groups.find(({ title }) => title !== GROUPS.blocked) ?? this.groups.at(0);

        return group?.users[0];
    }

    private async readContacts(query: string): Promise<ShowContent> {
        const groups = query
            ? [{ title: 'addon.messages.type_search', users: await AddonMessages.searchContacts(query) }]
            : await this.readGroups();

        // Sorts in place, which is enough: the groups built below keep these same arrays.
        groups.forEach(({ users }) => users.sort((a, b) => a.fullname.localeCompare(b.fullname)));

        // The fields change only in here. If reading fails, no such function is returned and the
        // former groups and query stay together.
        return () => {
            this.query = query;
            this.count = 0;
            this.groups = groups
                .filter(({ users }) => users.length)
                .map(group => {
                    // The count so far is the offset of the next group: groups of 3 and 2 people
                    // get the offsets 0 and 3, and `count` ends at 5.
                    const offset = this.count;
                    this.count += group.users.length;

                    return { ...group, offset };
                });
        };
    }

    private async readGroups(): Promise<Omit<ContactGroup, 'offset'>[]> {
        const contacts = await AddonMessages.getAllContacts();

        // A list that the site leaves out becomes an empty one, so that sorting and filtering need
        // no check.
        return Object.entries(GROUPS).map(([group, title]) => ({ title, users: contacts[group] ?? [] }));
    }
}
