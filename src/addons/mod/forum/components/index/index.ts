import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainActivityComponent,
    type WorkOfScreen,
} from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreUser } from '@core/features/user/services/user';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { FORUM_SORT_ORDER_PREFERENCE } from '@core/site-protocol/forum';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { hasDiscussionMenu, openDiscussionMenu } from '../../classes/discussion-actions';
import { AddonModForumDiscussionsSource } from '../../classes/discussions-source';
import { getAvailabilityMessage } from '../../services/availability';
import type { ForumOfflineDiscussionRow } from '../../services/database/offline';
import { AddonModForum, AddonModForumProvider } from '../../services/forum';
import { AddonModForumOffline } from '../../services/forum-offline';
import { AddonModForumSync } from '../../services/forum-sync';
import { AddonModForumModuleHandlerService } from '../../services/handlers/module';
import type { ForumDiscussionRecord, ForumRecord } from '../../services/types';

/** The discussions of a forum. */
@Component({
    selector: 'addon-mod-forum-index',
    imports: [
        BASIC_PARTS,
        CoreComboboxComponent,
        CoreCourseModuleInfoComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        FORM_PARTS,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModForumIndexComponent extends CoreCourseModuleMainActivityComponent implements OnInit, OnDestroy {
    override component = AddonModForumProvider.COMPONENT;
    override pluginName = 'forum';

    protected override fetchContentDefaultError = 'addon.mod_forum.errorgetforum';
    protected readonly sortOrders = AddonModForum.getAvailableSortOrders();

    protected forum?: ForumRecord;
    protected discussions?: CoreListItemsManager<ForumDiscussionRecord, AddonModForumDiscussionsSource>;
    protected availabilityMessage?: string;

    /** Discussions that the site doesn't have yet. */
    protected offlineDiscussions: ForumOfflineDiscussionRow[] = [];
    protected canPin = false;
    protected loadMoreError = false;

    private readonly route = inject(ActivatedRoute);
    private listeners: ListenerHandle[] = [];

    constructor() {
        super('AddonModForumIndexComponent');
    }

    protected get source(): AddonModForumDiscussionsSource | undefined {
        return this.discussions?.getSource();
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();

        this.discussions = new CoreListItemsManager(
            CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModForumDiscussionsSource, [
                this.courseId,
                this.module.id,
            ]),
            this.route,
        );
        this.listeners = [
            CoreEvents.on('addon_mod_forum_change_discussion_status', data => this.followChange(data), this.siteId),
            CoreEvents.on('addon_mod_forum_mark_read', data => this.followReading(data), this.siteId),
            CoreEvents.on('addon_mod_forum_new_discussion', data => this.followWriting(data), this.siteId),
            CoreEvents.on('addon_mod_forum_reply_discussion', data => this.followWriting(data), this.siteId),
        ];

        await this.loadContent(false, true);
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.listeners.forEach(listener => listener.off());
        this.discussions?.destroy();
    }

    protected async openDiscussion(discussion: ForumDiscussionRecord): Promise<void> {
        await this.openPage(this.source!.getItemPath(discussion), this.source!.getItemQueryParams(discussion));
    }

    /** @param timeCreated Of a discussion that waits to be sent. */
    protected async openForm(timeCreated = 0): Promise<void> {
        await this.openPage(`new/${timeCreated}`, { groupId: this.source?.groupId || undefined });
    }

    protected async loadMore(complete: () => void): Promise<void> {
        this.loadMoreError = false;
        try {
            await this.discussions?.load();
        } catch (error) {
            this.loadMoreError = true;
            void CoreDomUtils.showErrorModalDefault(error, this.fetchContentDefaultError, true);
        } finally {
            complete();
        }
    }

    protected async changeGroup(groupId: number): Promise<void> {
        this.source!.groupId = groupId;
        await this.showLoadingAndFetch();
    }

    protected async changeSortOrder(value: number): Promise<void> {
        if (value !== this.source!.sortOrder) {
            await CoreUser.setUserPreference(FORUM_SORT_ORDER_PREFERENCE, String(value));
            await this.showLoadingAndFetch();
        }
    }

    protected hasMenu(discussion: ForumDiscussionRecord): boolean {
        return hasDiscussionMenu(discussion, this.canPin);
    }

    protected async openMenu(event: Event | undefined, discussion: ForumDiscussionRecord): Promise<void> {
        await openDiscussionMenu(event, discussion, {
            forumId: this.forum!.id,
            cmId: this.module.id,
            canPin: this.canPin,
        });
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const { discussions } = this;
        const source = discussions!.getSource();
        const forum = await source.loadForum();
        const [permissions, offlineDiscussions] = await Promise.all([
            ignoreErrors(AddonModForum.canAddDiscussion(forum.id, undefined, { cmId: forum.cmid })),
            ignoreErrors(AddonModForumOffline.getNewDiscussions(forum.id), []),
            discussions!.reload(),
        ]);

        return () => {
            this.forum = forum;
            this.offlineDiscussions = offlineDiscussions;
            this.description = forum.intro;
            this.canPin = !!permissions?.canpindiscussions;
            this.availabilityMessage = getAvailabilityMessage(forum);
            this.loadMoreError = false;
            this.dataRetrieved.emit(forum);
        };
    }

    protected override async invalidateContent(): Promise<void> {
        await Promise.all([
            this.source?.invalidateCache(),
            this.forum && AddonModForum.invalidateAccessInformation(this.forum.id),
            CoreUser.invalidateUserPreference(FORUM_SORT_ORDER_PREFERENCE),
        ]);
    }

    protected override async logActivity(): Promise<void> {
        if (this.forum) {
            await AddonModForum.logView(this.forum.id);
            this.analyticsLogEvent('mod_forum_view_forum');
        }
    }

    protected override getWork(): WorkOfScreen {
        return {
            service: AddonModForumSync.instance,
            syncId: AddonModForumSync.getForumSyncId(this.module.instance ?? 0),
        };
    }

    private async openPage(path: string, params: object): Promise<void> {
        const { PAGE_NAME } = AddonModForumModuleHandlerService;

        await CoreNavigator.navigateToSitePath([PAGE_NAME, this.courseId, this.module.id, path].join('/'), { params });
    }

    private followWriting({ cmId }: { cmId: number }): void {
        if (cmId === this.module.id) {
            void this.refreshContent(false);
        }
    }

    private followChange({ forumId, discussionId, ...change }: ChangeData): void {
        const discussion = this.discussions?.items.find(item => item.discussion === discussionId);

        if (forumId !== this.forum?.id || !discussion) {
            return;
        }
        if (change.deleted) {
            void this.refreshContent(false);
        } else {
            const { locked, pinned, starred } = discussion;
            Object.assign(discussion, { locked, pinned, starred, ...change });
        }
    }

    private followReading({ moduleId, discussionId }: CoreEventsData['addon_mod_forum_mark_read']): void {
        const discussion = this.discussions?.items.find(item => item.discussion === discussionId);

        if (moduleId === this.module.id && discussion) {
            discussion.numunread = 0;
        }
    }
}

type ChangeData = CoreEventsData['addon_mod_forum_change_discussion_status'];
