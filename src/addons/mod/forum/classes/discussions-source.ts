import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { FORUM_SORT_ORDERS } from '@core/site-protocol/forum';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { waitBriefly } from '@core/utils/wait-briefly';
import type { ForumOfflineDiscussionRow } from '../services/database/offline';
import { AddonModForum, AddonModForumProvider } from '../services/forum';
import { AddonModForumOffline, joinGroups } from '../services/forum-offline';
import type { ForumDiscussionRecord, ForumRecord } from '../services/types';

/** Stands in the list for the form that starts a discussion. */
export interface NewDiscussionForm {
    isForm: true;
}

export type ListedOfflineDiscussion = ForumOfflineDiscussionRow & { groupname?: string };

/** What the list of a forum leads to. */
export type ForumListItem = NewDiscussionForm | ListedOfflineDiscussion | ForumDiscussionRecord;

/**
 * The discussions of a forum, in the order and of the group that the user has chosen. First come the form for a new one and
 * what the site doesn't have yet. The pages of the forum share it.
 */
export class AddonModForumDiscussionsSource extends CoreRoutedItemsManagerSource<ForumListItem> {
    static readonly NEW_DISCUSSION: NewDiscussionForm = { isForm: true };

    forum?: ForumRecord;
    groupInfo?: ActivityGroupInfo;

    /** 0 for all participants. */
    groupId = 0;
    canAddDiscussionToGroup = true;
    sortOrder: number = FORUM_SORT_ORDERS.LASTPOST_DESC;

    /** Without a connection the list has only what the device knows. */
    errorLoadingDiscussions = false;

    /** @param pathPrefix Of the discussions' pages, where they are below a page that isn't the forum's own. */
    constructor(
        readonly courseId: number,
        readonly cmId: number,
        private readonly pathPrefix = '',
    ) {
        super();
    }

    get usesGroups(): boolean {
        return !!this.groupInfo && (this.groupInfo.separateGroups || this.groupInfo.visibleGroups);
    }

    /** Reads what has to be known before the discussions. */
    async loadForum(): Promise<ForumRecord> {
        const [forum, groupInfo = this.groupInfo, sortOrder] = await Promise.all([
            AddonModForum.getForum(this.courseId, this.cmId),
            // Reading goes on without it, and the form for a new discussion asks again.
            waitBriefly(ignoreErrors(CoreGroups.getActivityGroupInfo(this.cmId)), CoreSites.getCurrentSite()),
            AddonModForum.getSelectedSortOrder(),
        ]);

        this.forum = forum;
        this.groupInfo = groupInfo;
        this.groupId = groupInfo ? CoreGroups.validateGroupId(this.groupId, groupInfo) : this.groupId;
        this.sortOrder = sortOrder.value;

        return forum;
    }

    /** Finds out whether the user may start a discussion in the selected group. */
    async loadSelectedGroupData(): Promise<void> {
        const { forum, groupId } = this;
        // Of all participants, the form offers the groups that the user may write to.
        const answer =
            forum &&
            groupId > 0 &&
            (await waitBriefly(
                ignoreErrors(AddonModForum.canAddDiscussion(forum.id, groupId, { cmId: forum.cmid })),
                CoreSites.getCurrentSite(),
            ));

        if (groupId === this.groupId) {
            // Should the site not have told, it does when the discussion is sent.
            this.canAddDiscussionToGroup = answer ? answer.status : true;
        }
    }

    async invalidateCache(): Promise<void> {
        const { forum, courseId, cmId } = this;

        await allPromises([
            AddonModForum.invalidateForumData(courseId),
            CoreGroups.invalidateActivityGroupInfo(cmId),
            this.invalidateList(),
            forum && AddonModForum.invalidateCanAddDiscussion(forum.id),
        ]);
    }

    /** Has the next load ask the site. What is shown stays. */
    async invalidateList(): Promise<void> {
        if (this.forum) {
            await AddonModForum.invalidateDiscussionsList(this.forum.id);
        }
    }

    /** Takes a discussion out that is gone. */
    remove(discussionId: number): void {
        this.setItems(
            (this.getItems() ?? []).filter(item => !isOnlineDiscussion(item) || item.discussion !== discussionId),
            !this.isCompleted(),
        );
    }

    override getItemPath(item: ForumListItem): string {
        if (isOnlineDiscussion(item)) {
            return `${this.pathPrefix}${item.discussion}`;
        }

        return `${this.pathPrefix}new/${isOfflineDiscussion(item) ? item.timecreated : 0}`;
    }

    override getItemQueryParams(item: ForumListItem): Params {
        return {
            // The forum's own page has it in its address.
            cmId: this.pathPrefix ? this.cmId : undefined,
            discussion: isOnlineDiscussion(item) ? item : undefined,
            groupId: isNewDiscussionForm(item) && this.usesGroups ? this.groupId : undefined,
        };
    }

    override getPageLength(): number {
        return AddonModForumProvider.DISCUSSIONS_PER_PAGE;
    }

    protected override async loadPageItems(
        page: number,
        before: ForumListItem[],
    ): Promise<LoadedItemsPage<ForumListItem>> {
        const forum = this.forum ?? (await this.loadForum());
        const own: ForumListItem[] = page
            ? []
            : [AddonModForumDiscussionsSource.NEW_DISCUSSION, ...(await this.loadOfflineDiscussions(forum))];
        const { items, hasMoreItems } = await this.loadOnlineDiscussions(forum, page);
        // What was written since the last page has moved some of its discussions to this one.
        const known = new Set(before.filter(isOnlineDiscussion).map(({ discussion }) => discussion));

        return { items: [...own, ...items.filter(({ discussion }) => !known.has(discussion))], hasMoreItems };
    }

    private async loadOfflineDiscussions({ id, cmid }: ForumRecord): Promise<ListedOfflineDiscussion[]> {
        const rows = await AddonModForumOffline.getNewDiscussions(id);
        const discussions: ListedOfflineDiscussion[] = this.usesGroups
            ? await AddonModForum.formatDiscussionsGroups(cmid, rows)
            : rows;

        return joinGroups(discussions)
            .map(group => ({ ...group[0], groupname: group.flatMap(({ groupname }) => groupname ?? []).join(', ') }))
            .reverse();
    }

    private async loadOnlineDiscussions(
        { id, cmid, type }: ForumRecord,
        page: number,
    ): Promise<LoadedItemsPage<ForumDiscussionRecord>> {
        const { sortOrder, groupId } = this;

        try {
            const { discussions, canLoadMore } = await AddonModForum.getDiscussions(id, {
                cmId: cmid,
                sortOrder,
                groupId,
                page,
            });
            this.errorLoadingDiscussions = false;

            // Such a forum is about what is asked, not about who asks.
            if (type === 'single') {
                discussions.forEach(discussion => (discussion.userfullname = false));
            }

            return {
                items: this.usesGroups ? await AddonModForum.formatDiscussionsGroups(cmid, discussions) : discussions,
                hasMoreItems: canLoadMore,
            };
        } catch (error) {
            if (page || isRefusedBySite(error)) {
                throw error;
            }
            this.errorLoadingDiscussions = true;

            return { items: [], hasMoreItems: false };
        }
    }
}

/** Leads from one discussion to the next. */
export class AddonModForumDiscussionsSwipeManager extends CoreSwipeNavigationItemsManager<
    ForumListItem,
    AddonModForumDiscussionsSource
> {
    protected override skipItemInSwipe(item: ForumListItem): boolean {
        return isNewDiscussionForm(item);
    }
}

export const isNewDiscussionForm = (item: ForumListItem): item is NewDiscussionForm => 'isForm' in item;

export const isOnlineDiscussion = (item: ForumListItem): item is ForumDiscussionRecord => 'discussion' in item;

/** Whether the site doesn't have the discussion yet. */
export const isOfflineDiscussion = (item: ForumListItem): item is ListedOfflineDiscussion =>
    !isNewDiscussionForm(item) && !isOnlineDiscussion(item);
