/*
 * Shows a forum's discussions as a list and keeps it up to date while the user writes, rates,
 * reads or changes them. The list itself is held by a source that other pages of the forum share;
 * a manager ties it to the split view, and a listener copies its items into the fields for the
 * template. Loading reads the forum first, then rights, waiting answers and discussions together,
 * and returns a function that puts the results on the screen. Groups and rights that come too late
 * are added afterwards. Events from elsewhere in the app either change a listed record in place or
 * cause a refresh.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { readList, type ShowContent } from '@core/classes/loader/loader';
import type { SyncResult } from '@core/classes/outbox/outbox';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadFailureComponent } from '@core/components/load-error/load-failure';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainActivityComponent,
    type WorkOfScreen,
} from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreUser } from '@core/features/user/services/user';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { CoreScreen } from '@core/services/screen';
import { FORUM_SORT_ORDER_PREFERENCE } from '@core/site-protocol/forum';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { hasDiscussionMenu, openDiscussionMenu } from '../../classes/discussion-actions';
import { AddonModForumDiscussionsManager } from '../../classes/discussions-manager';
import {
    AddonModForumDiscussionsSource,
    type ForumListItem,
    isOfflineDiscussion,
    isOnlineDiscussion,
    type ListedOfflineDiscussion,
} from '../../classes/discussions-source';
import { PATH_IN_COURSE } from '../../component';
import { getAvailabilityMessage, isCutoffDateReached } from '../../services/availability';
import { AddonModForum } from '../../services/forum';
import { AddonModForumSync } from '../../services/forum-sync';
import type { ForumDiscussionRecord, ForumRecord, ForumRights } from '../../services/types';

/** The discussions of a forum; on tablets with one of them, or the form for a new one, beside the list. */
@Component({
    selector: 'addon-mod-forum-index',
    imports: [
        CoreComboboxComponent,
        CoreCourseModuleInfoComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadFailureComponent,
        CoreLoadingComponent,
        CorePlainNamePipe,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        FORM_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModForumIndexComponent
    extends CoreCourseModuleMainActivityComponent
    implements AfterViewInit, OnInit, OnDestroy
{
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected override readonly service = AddonModForum;

    protected override fetchContentDefaultError = 'addon.mod_forum.errorgetforum';
    protected readonly sortOrders = AddonModForum.getAvailableSortOrders();

    /** Older sites list the discussions of all groups. */
    protected readonly canChangeGroup = AddonModForum.isGetDiscussionPostsAvailable();
    /**
     * The same object that the source puts at the head of its first page, so opening it selects an
     * item that is in the list.
     */
    protected readonly newDiscussion = AddonModForumDiscussionsSource.NEW_DISCUSSION;

    protected forum?: ForumRecord;
    protected discussions?: AddonModForumDiscussionsManager;
    protected availabilityMessage?: string;

    /** Discussions that the site doesn't have yet. */
    protected offlineDiscussions: ListedOfflineDiscussion[] = [];
    protected onlineDiscussions: ForumDiscussionRecord[] = [];
    protected canAddDiscussion = false;
    protected canPin = false;
    protected showQAMessage = false;
    protected loadMoreError = false;

    private readonly route = inject(ActivatedRoute);
    private listeners: ListenerHandle[] = [];
    private stopListening?: () => void;

    protected get source(): AddonModForumDiscussionsSource | undefined {
        return this.discussions?.getSource();
    }

    /**
     * The manager has to exist before the first load, because fetchContent relies on it.
     */
    protected override prepare(): void {
        super.prepare();

        // These are the arguments of the source's constructor. With the prefix 'mod_forum/' the
        // path of discussion 15 becomes 'mod_forum/15'; without it, just '15'.
        const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModForumDiscussionsSource, [
            this.courseId,
            this.module.id,
            this.courseContentsPage ? PATH_IN_COURSE : '',
        ]);
        this.discussions = new AddonModForumDiscussionsManager(source, this.route);
        // The two lists of the template are filled only through this listener, so every change of
        // the source's items has to go through it.
        this.stopListening = source.addListener({ onItemsUpdated: items => this.showItems(items) });
        // The handles are kept because the listeners would otherwise outlive the page. All of them
        // hear only events of this site.
        this.listeners = [
            CoreEvents.on('addon_mod_forum_change_discussion_status', data => this.followChange(data), this.siteId),
            CoreEvents.on('addon_mod_forum_mark_read', data => this.followReading(data), this.siteId),
            CoreEvents.on('addon_mod_forum_new_discussion', data => void this.followNewDiscussion(data), this.siteId),
            CoreEvents.on('addon_mod_forum_reply_discussion', data => void this.followReply(data), this.siteId),
            CoreEvents.on('core_rating_saved', data => void this.followRating(data), this.siteId),
            CoreEvents.on('core_rating_synced', data => void this.followRating(data), this.siteId),
        ];
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();
        // The user may have left while the first load was running, and then there is no split view
        // to start with.
        if (!this.isDestroyed) {
            await this.discussions!.start(this.splitView);
        }
    }

    ngAfterViewInit(): void {
        // The split view exists only from here on. Its menu side, which holds the list, is what
        // this page treats as its scrolling content.
        this.content = this.splitView.menuContent;
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.listeners.forEach(listener => listener.off());
        // The source is shared and can live on after this page, so it must not keep calling
        // showItems.
        this.stopListening?.();
        this.discussions?.destroy();
    }

    protected async open(item: ForumListItem): Promise<void> {
        await this.discussions?.select(item);
    }

    /**
     * Loads the next page for the infinite scroll. The error is shown in the list instead of being
     * thrown, and the next attempt clears it.
     */
    protected async loadMore(complete: () => void): Promise<void> {
        this.loadMoreError = false;
        try {
            await this.discussions?.load();
        } catch {
            this.loadMoreError = true;
        } finally {
            // Also after a failure, or the scroll would go on waiting.
            complete();
        }
    }

    protected async tryAgain(): Promise<void> {
        await this.showLoadingAndFetch();
    }

    /**
     * The group is set before loading, since loadForum validates it and the list is read for it.
     * If the load fails, the old group is put back.
     */
    protected async changeGroup(groupId: number): Promise<void> {
        const source = this.source!;
        const shown = source.groupId;

        source.groupId = groupId;
        await this.showLoadingAndFetch();
        if (this.loader.hasFailed) {
            // The list is still that of the group before.
            source.groupId = shown;
            // The failed load may have left the answer for the other group in
            // canAddDiscussionToGroup, so it is asked again for the restored one.
            await source.loadSelectedGroupData();
        }
    }

    protected async changeSortOrder(value: number): Promise<void> {
        if (value !== this.source!.sortOrder) {
            // The source's sortOrder isn't set here, because loadForum replaces it with the
            // selected order on each load. The preference therefore has to be stored before the
            // load begins.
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

    protected override async fetchContent(refresh = false, sync = false): Promise<ShowContent> {
        const { discussions } = this;
        const source = discussions!.getSource();
        // Has to finish first: it sets the forum, the group and the order that the calls below
        // depend on.
        const forum = await source.loadForum();
        const options = { cmId: forum.cmid };
        // Kept as a promise of its own, so that an answer that misses the short wait can still be
        // used. Each part ignores its own errors, so one that fails doesn't take the other with
        // it.
        const readingRights = Promise.all([
            ignoreErrors(AddonModForum.canAddDiscussion(forum.id, undefined, options)),
            ignoreErrors(AddonModForum.getAccessInformation(forum.id, options)),
        ]);
        const [rights, hasOfflineAnswers] = await Promise.all([
            waitBriefly(readingRights, CoreSites.getCurrentSite()),
            AddonModForumSync.hasAnswers(forum.id, this.module.id, this.siteId),
            source.loadSelectedGroupData(),
            // Whoever hasn't asked for it may have scrolled down.
            readList(discussions!, {}, { isQuiet: refresh && !sync }),
        ]);

        // Nothing in the component's fields changes before all of the above has been read. If one
        // of the required reads fails, this function isn't returned, and the fields stay as they
        // were.
        return () => {
            this.forum = forum;
            this.description = forum.intro;
            this.showRights(forum, rights);
            if (!rights) {
                // The late answer is dropped if another load has put a different forum record in
                // place meanwhile.
                void readingRights.then(late => this.forum === forum && this.showRights(forum, late));
            }
            // A load can only raise this flag, so that it doesn't hide other waiting work already
            // found; followRating works it out anew.
            this.hasOffline ||= hasOfflineAnswers;
            this.loadMoreError = false;
            this.dataRetrieved.emit(forum);
            if (!source.groupInfo) {
                void this.waitForGroups(source);
            }
        };
    }

    protected override async invalidateContent(): Promise<void> {
        // The forum is unknown until the first load has succeeded, and then there is no access
        // information to drop.
        await Promise.all([
            this.source?.invalidateCache(),
            this.forum && AddonModForum.invalidateAccessInformation(this.forum.id),
            CoreUser.invalidateUserPreference(FORUM_SORT_ORDER_PREFERENCE),
        ]);
    }

    protected override getWork(): WorkOfScreen {
        return {
            service: AddonModForumSync.instance,
            syncId: AddonModForumSync.getForumSyncId(this.module.instance ?? 0),
        };
    }

    /** Also answers and ratings, which belong to single discussions. */
    protected override async sync(): Promise<SyncResult> {
        return AddonModForumSync.syncForum(this.module.instance ?? 0, this.module.id, this.siteId);
    }

    /**
     * The event can be about another forum or another user of the site, so both have to match.
     */
    protected override isRefreshSyncNeeded({
        forumId,
        userId,
    }: CoreEventsData['addon_mod_forum_autom_synced']): boolean {
        return forumId === this.forum?.id && userId === CoreSites.getCurrentSiteUserId();
    }

    /** @param rights Missing as long as the site hasn't told them. */
    private showRights(forum: ForumRecord, [permissions, access]: ForumRights = []): void {
        // The forum's record may be from before the date.
        this.canAddDiscussion =
            !!forum.cancreatediscussions && !(isCutoffDateReached(forum) && access?.cancanoverridecutoff === false);
        this.canPin = !!permissions?.canpindiscussions;
        this.availabilityMessage = getAvailabilityMessage(forum, access?.cancanoverridecutoff);
        // As long as the access information is missing, the message is shown in such a forum.
        this.showQAMessage = forum.type === 'qanda' && !access?.canviewqandawithoutposting;
    }

    /** It takes the site long to tell of them. So far the discussions of all are shown. */
    private async waitForGroups(source: AddonModForumDiscussionsSource): Promise<void> {
        // Asks again without the time limit that loadForum has.
        const info = await ignoreErrors(CoreGroups.getActivityGroupInfo(this.module.id));

        // Without groups there is nothing to choose from. Another load may have found them during
        // the wait, or the page may be gone.
        if (info?.groups.length && !source.groupInfo && !this.isDestroyed) {
            // The next load may have to wait for them as long.
            source.groupInfo = info;
            // If this load gets no group information in time either, loadForum falls back on what
            // was just stored in the source.
            await this.loadContent(true);
        }
    }

    private showItems(items: ForumListItem[]): void {
        // The form for a new discussion passes neither filter, so it is in none of the two lists.
        this.offlineDiscussions = items.filter(isOfflineDiscussion);
        this.onlineDiscussions = items.filter(isOnlineDiscussion);
    }

    private async followNewDiscussion(data: CoreEventsData['addon_mod_forum_new_discussion']): Promise<void> {
        const { cmId, discussionIds = [], discTimecreated, groupId = 0 } = data;
        const { discussions, source } = this;
        if (cmId !== this.module.id || !source) {
            return;
        }

        this.checkCompletion();
        // With group 4 shown, a discussion in group 6 only makes the stored list outdated. If
        // either number is 0, as for all participants, the discussion may belong in the shown
        // list, which is then read again.
        if (groupId > 0 && source.groupId > 0 && groupId !== source.groupId) {
            // It is in a list that isn't shown.
            await ignoreErrors(source.invalidateList());
        } else {
            await this.refreshContent(false);
        }

        // Asked after the wait above, during which the page may have been left.
        if (CoreScreen.isTablet && !this.isDestroyed) {
            // A discussion that the site has is found by its id, one that still waits by the time
            // it was created. If the list has neither, null is passed on.
            await discussions?.select(
                discussions.items.find(item =>
                    isOnlineDiscussion(item)
                        ? discussionIds.includes(item.discussion)
                        : isOfflineDiscussion(item) && item.timecreated === discTimecreated,
                ) ?? null,
            );
        }
    }

    /**
     * The refresh brings the changed number of answers and the new order, if the list is sorted by
     * the last post.
     */
    private async followReply({ cmId }: { cmId: number }): Promise<void> {
        if (cmId === this.module.id) {
            this.checkCompletion();
            await this.refreshContent(false);
        }
    }

    /** Ratings that wait are work of the forum, too. */
    private async followRating({ instanceId }: { instanceId: number }): Promise<void> {
        if (instanceId === this.module.id && this.forum) {
            // Assigned rather than only raised, so the flag goes off once the last rating has been
            // sent. The device is asked only if no discussion waits.
            this.hasOffline =
                this.offlineDiscussions.length > 0 ||
                (await AddonModForumSync.hasAnswers(this.forum.id, instanceId, this.siteId));
        }
    }

    private followChange({ forumId, discussionId, post, ...change }: ChangeData): void {
        const discussion = this.onlineDiscussions.find(item => item.discussion === discussionId);

        // Events of other forums come here too, and a discussion beyond the loaded pages has no
        // row to change.
        if (forumId !== this.forum?.id || !discussion) {
            return;
        }
        if (change.deleted) {
            // A post without a parent is the first of its discussion, so the whole discussion goes
            // at once. When only an answer was deleted the row stays, and the refresh below
            // updates it.
            if (!post?.hasparent) {
                this.source?.remove(discussionId);
            }
            void this.refreshContent(false);
        } else {
            const { locked, pinned, starred } = discussion;
            Object.assign(discussion, { locked, pinned, starred, ...change });
        }
    }

    private followReading({ moduleId, discussionId }: CoreEventsData['addon_mod_forum_mark_read']): void {
        const discussion = this.onlineDiscussions.find(item => item.discussion === discussionId);

        if (moduleId === this.module.id && discussion) {
            // The listed record itself is changed, so the badge goes away without another request
            // to the site.
            discussion.numunread = 0;
        }
    }
}

type ChangeData = CoreEventsData['addon_mod_forum_change_discussion_status'];
