import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { FORUM_SORT_ORDERS } from '@core/site-protocol/forum';
import { allPromises } from '@core/utils/promises';
import { AddonModForum, AddonModForumProvider } from '../services/forum';
import type { ForumDiscussionRecord, ForumRecord } from '../services/types';

/** The discussions of a forum, in the order and of the group that the user has chosen. Its pages share it. */
export class AddonModForumDiscussionsSource extends CoreRoutedItemsManagerSource<ForumDiscussionRecord> {
    forum?: ForumRecord;
    groupInfo?: ActivityGroupInfo;

    /** 0 for all participants. */
    groupId = 0;
    sortOrder: number = FORUM_SORT_ORDERS.LASTPOST_DESC;

    constructor(
        readonly courseId: number,
        readonly cmId: number,
    ) {
        super();
    }

    get usesGroups(): boolean {
        return !!this.groupInfo && (this.groupInfo.separateGroups || this.groupInfo.visibleGroups);
    }

    /** Reads what has to be known before the discussions. */
    async loadForum(): Promise<ForumRecord> {
        const [forum, groupInfo, sortOrder] = await Promise.all([
            AddonModForum.getForum(this.courseId, this.cmId),
            CoreGroups.getActivityGroupInfo(this.cmId),
            AddonModForum.getSelectedSortOrder(),
        ]);

        this.forum = forum;
        this.groupInfo = groupInfo;
        this.groupId = CoreGroups.validateGroupId(this.groupId, groupInfo);
        this.sortOrder = sortOrder.value;

        return forum;
    }

    async invalidateCache(): Promise<void> {
        const { forum, courseId, cmId } = this;

        await allPromises([
            AddonModForum.invalidateForumData(courseId),
            CoreGroups.invalidateActivityGroupInfo(cmId),
            forum && AddonModForum.invalidateDiscussionsList(forum.id),
            forum && AddonModForum.invalidateCanAddDiscussion(forum.id),
        ]);
    }

    override getItemPath({ discussion }: ForumDiscussionRecord): string {
        return String(discussion);
    }

    override getItemQueryParams(discussion: ForumDiscussionRecord): Params {
        return { discussion };
    }

    override getPageLength(): number {
        return AddonModForumProvider.DISCUSSIONS_PER_PAGE;
    }

    protected override async loadPageItems(page: number): Promise<LoadedItemsPage<ForumDiscussionRecord>> {
        const { id, cmid, type } = this.forum ?? (await this.loadForum());
        const { sortOrder, groupId } = this;
        const { discussions, canLoadMore } = await AddonModForum.getDiscussions(id, {
            cmId: cmid,
            ...{ sortOrder, groupId, page },
        });

        // Such a forum is about what is asked, not about who asks.
        if (type === 'single') {
            discussions.forEach(discussion => (discussion.userfullname = false));
        }

        return {
            items: this.usesGroups ? await AddonModForum.formatDiscussionsGroups(cmid, discussions) : discussions,
            hasMoreItems: canLoadMore,
        };
    }
}

/** Leads from one discussion to the next. */
export class AddonModForumDiscussionsSwipeManager extends CoreSwipeNavigationItemsManager<
    ForumDiscussionRecord,
    AddonModForumDiscussionsSource
> {}
