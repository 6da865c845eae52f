/*
 * Searches people and messages side by side and opens what the user picks in the split view.
 * `search` empties the three groups and restarts both loaders, whose reads give back functions
 * that put the first page in place. Further pages go through `loadMore`, which appends to a group
 * and moves its offset on. While the page lives, a listener keeps the blocked state of everything
 * found up to date.
 */
import { Component, type OnDestroy, ViewChild } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { openDiscussion } from '../../classes/open-discussion';
import { AddonMessagesFoundMessagesComponent } from '../../components/found-messages/found-messages';
import { AddonMessagesUserListComponent } from '../../components/user-list/user-list';
import { MESSAGES_PAGE_NAME, SEARCH_PAGE_NAME } from '../../constants';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import type { FoundMessage, UserInList } from '../../services/types';

/**
 * The step from one page to the next. Offsets grow by it, however many results a page really
 * brought.
 */
const LIMIT = AddonMessagesProvider.LIMIT_SEARCH;

/** What was found of one kind. */
interface Results<Result> {
    results: Result[];
    canLoadMore: boolean;

    /** How many the next page leaves out. */
    offset: number;
    /**
     * Set when a further page fails, and cleared by the next one that arrives.
     */
    loadMoreError: boolean;
}

/**
 * A function and not a shared constant, because `loadMore` changes a group in place: each group
 * needs an object of its own.
 */
const noResults = <Result>(): Results<Result> => ({ results: [], canLoadMore: false, offset: 0, loadMoreError: false });

/** Finds people to write to, and what was written. */
@Component({
    selector: 'page-addon-messages-search',
    imports: [
        AddonMessagesFoundMessagesComponent,
        AddonMessagesUserListComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './search.html',
})
export class AddonMessagesSearchPage implements OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    /** What is searched for. */
    protected query = '';

    // Either can take long or fail without the other.
    protected readonly peopleLoader = new CoreLoader({
        read: () => this.findPeople(),
        errorText: 'addon.messages.errorwhileretrievingusers',
    });
    protected readonly messagesLoader = new CoreLoader({
        read: () => this.findMessages(),
        errorText: 'addon.messages.errorwhileretrievingmessages',
    });
    /**
     * Contacts and others come from the same request but are paged separately, so each has its own
     * offset.
     */
    protected contacts = noResults<UserInList>();
    protected nonContacts = noResults<UserInList>();
    protected messages = noResults<FoundMessage>();
    protected selectedResult?: UserInList | FoundMessage;

    private readonly listener: ListenerHandle = CoreEvents.on(
        AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
        ({ userId, userBlocked, userUnblocked }) => {
            // Changes to contacts and their requests come by the same event and don't concern the
            // block.
            if (!userBlocked && !userUnblocked) {
                return;
            }

            // The array is new but the users in it are the same objects, so the change reaches
            // both lists.
            [...this.contacts.results, ...this.nonContacts.results]
                .filter(({ id }) => id === userId)
                .forEach(user => (user.isblocked = !!userBlocked));
            // Here the person is in `userid`, and several messages can be from the same one.
            this.messages.results
                .filter(({ userid }) => userid === userId)
                .forEach(message => (message.isblocked = !!userBlocked));
        },
        CoreSites.getCurrentSiteId(),
    );

    ngOnDestroy(): void {
        this.listener.off();
    }

    protected get hasResults(): boolean {
        const { contacts, nonContacts, messages } = this;

        // `clearSearch` empties the query and leaves the groups filled, so the query has to be
        // asked as well.
        return !!this.query && [contacts, nonContacts, messages].some(({ results }) => results.length);
    }

    protected async search(query: string): Promise<void> {
        // Set before the loaders restart, since their reads take it from here.
        this.query = query;
        // New objects instead of emptied ones: a `loadMore` still waiting for its answer writes
        // into the old group, which is no longer shown.
        [this.contacts, this.nonContacts, this.messages] = [noResults(), noResults(), noResults()];
        await Promise.all([this.peopleLoader.restart(), this.messagesLoader.restart()]);
    }

    protected async clearSearch(): Promise<void> {
        this.query = '';

        // With a result open beside the list, the page goes back to the search alone.
        if (this.splitView.outletActivated) {
            const parent = CoreNavigator.getRelativePathToParent(`/${MESSAGES_PAGE_NAME}/${SEARCH_PAGE_NAME}`);
            // Takes one slash off the end, so '../' becomes '..'.
            await CoreNavigator.navigate(parent.replace(/\/$/, ''), { reset: true });
        }
    }

    protected loadMoreUsers(isContact: boolean, complete: () => void): Promise<void> {
        return this.loadMore(isContact ? this.contacts : this.nonContacts, complete, async offset => {
            // The answer has both kinds for this offset. Only the kind that was asked for is used,
            // as the other may be at a different page.
            const found = await AddonMessages.searchUsers(this.query, offset);

            return isContact
                ? { results: found.contacts, canLoadMore: found.canLoadMoreContacts }
                : { results: found.nonContacts, canLoadMore: found.canLoadMoreNonContacts };
        });
    }

    protected loadMoreMessages(complete: () => void): Promise<void> {
        return this.loadMore(this.messages, complete, async offset => {
            const { messages, canLoadMore } = await AddonMessages.searchMessages(this.query, undefined, offset);

            return { results: messages, canLoadMore };
        });
    }

    protected async openUser(user: UserInList): Promise<void> {
        this.selectedResult = user;
        await openDiscussion(SEARCH_PAGE_NAME, { userId: user.id }, this.splitView);
    }

    protected async openMessage(message: FoundMessage): Promise<void> {
        const { conversationid, lastmessagedate, userid, messageid } = message;

        this.selectedResult = message;
        // A conversation id of 0 is passed on as undefined, which leaves the person to find the
        // discussion by. The message's id and time go along as parameters.
        await openDiscussion(
            SEARCH_PAGE_NAME,
            { conversationId: conversationid || undefined, userId: userid },
            this.splitView,
            { params: { message: messageid, time: lastmessagedate } },
        );
    }

    /**
     * Changes nothing on the page itself: both groups are set together in the function that the
     * loader gets back. Their offset starts at `LIMIT`, as the first page was read without one.
     */
    private async findPeople(): Promise<ShowContent> {
        const users = await AddonMessages.searchUsers(this.query);

        return () => {
            this.contacts = toResults(users.contacts, users.canLoadMoreContacts, LIMIT);
            this.nonContacts = toResults(users.nonContacts, users.canLoadMoreNonContacts, LIMIT);
        };
    }

    private async findMessages(): Promise<ShowContent> {
        const { messages, canLoadMore } = await AddonMessages.searchMessages(this.query);

        return () => (this.messages = toResults(messages, canLoadMore, LIMIT));
    }

    /**
     * Appends the next page to a group, for people and messages alike. The caller's `read` turns
     * its answer into the common shape.
     */
    private async loadMore<Result>(
        group: Results<Result>,
        complete: () => void,
        read: (offset: number) => Promise<{ results: Result[]; canLoadMore: boolean }>,
    ): Promise<void> {
        try {
            const { results, canLoadMore } = await read(group.offset);

            // Written into the same object, which also clears an earlier error. The results are
            // spread after the answer is there, so they are the group's latest.
            Object.assign(group, toResults([...group.results, ...results], canLoadMore, group.offset));
            // Moved on only after success. With a limit of 50, the first page leaves the offset at
            // 50, the next read asks from 50 and leaves it at 100.
            group.offset += LIMIT;
        } catch {
            // Results and offset stay as they are, so another try asks for the same page.
            group.loadMoreError = true;
        }

        // Reached after a failure too, as the error ends in the catch.
        complete();
    }
}

/**
 * Stands below the class that uses it, which works because its methods run after the whole module
 * has been evaluated.
 */
const toResults = <Result>(results: Result[], canLoadMore: boolean, offset: number): Results<Result> => ({
    results,
    canLoadMore,
    offset,
    loadMoreError: false,
});
