/*
 * Shows the form for a discussion and sends it, whether it is new or a stored one named by the
 * route's creation time. Loading fetches the forum, then the groups, then the stored rows, and
 * each step relies on the one before. A sync may send the stored discussion while the form is
 * open: listeners collect what was sent, and the next delivery changes that on the site where it
 * can instead of adding it again. Sending leaves a result behind, which is passed to the list when
 * the user returns to it. In a split view the page can stay open and start afresh.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, DestroyRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { nameDraft } from '@core/features/editor/classes/draft-name';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { type CanLeave, endWithPage } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { FORUM_ALL_PARTICIPANTS } from '@core/site-protocol/forum';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { AddonModForumDiscussionsSource, AddonModForumDiscussionsSwipeManager } from '../../classes/discussions-source';
import {
    AddonModForumPostFormComponent,
    hasChanged,
    type PostChoices,
    type PostDraft,
} from '../../components/post-form/post-form';
import { sendChange } from '../../classes/send-post';
import { FORUM_COMPONENT } from '../../component';
import type { ForumOfflineDiscussionRow } from '../../services/database/offline';
import { AddonModForum } from '../../services/forum';
import { AddonModForumOffline, getFilesFolder, joinGroups, readOptions } from '../../services/forum-offline';
import { AddonModForumSync, getFormName } from '../../services/forum-sync';
import type { ForumRecord } from '../../services/types';

/** What the list is told of a discussion that was sent or stored. */
type NewDiscussionData = Omit<CoreEventsData['addon_mod_forum_new_discussion'], 'forumId' | 'cmId'>;

/**
 * Besides real groups, this can be the entry for all participants, which `realGroups` leaves out
 * by its id.
 */
interface OfferedGroup {
    id: number;
    name: string;
}

/** Starts a discussion, or changes one that waits to be sent. */
@Component({
    selector: 'page-addon-mod-forum-new-discussion',
    imports: [
        AddonModForumPostFormComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSwipeNavigationDirective,
        CoreUnsentWorkComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './new-discussion.html',
    styleUrl: './new-discussion.scss',
})
export class AddonModForumNewDiscussionPage implements CanLeave, OnInit, OnDestroy {
    @ViewChild(AddonModForumPostFormComponent) protected formComponent?: AddonModForumPostFormComponent;

    readonly keepsDraft = true;

    /**
     * Set by `load`. The methods that read it with `!` count on that having succeeded.
     */
    protected forum?: ForumRecord;
    protected isLoaded = false;

    /** Tells the drafts of different discussions apart. */
    protected editorId = '';
    /**
     * Stays empty where the activity has neither separate nor visible groups; `canPost` then rests
     * on the permissions alone.
     */
    protected groups: OfferedGroup[] = [];
    protected canPost = false;
    /** Why there is no form. */
    protected failure = '';
    protected canPin = false;
    protected canAttach = true;

    protected readonly sync = AddonModForumSync.instance;
    protected draft = getEmptyDraft();

    /** Nothing where there are no groups. */
    protected groupId?: number;
    protected isForAllGroups = false;
    protected isSubscribed = true;
    protected isPinned = false;

    /** Whether the fields that few people need are open. */
    protected isAdvanced = false;

    /** The discussion that waits, while it is changed. */
    protected stored?: ForumOfflineDiscussionRow;

    /** Leads to the discussions before and after it. */
    protected discussions?: AddonModForumDiscussionsSwipeManager;

    private courseId!: number;
    private cmId!: number;
    /**
     * 0 stands for a new discussion. Otherwise it is the key by which the stored row and the
     * events about it are recognised, even after `stored` has been cleared.
     */
    private timeCreated = 0;
    private originalData: PostDraft = { ...this.draft };
    private siteId = '';
    private forceLeave = false;
    /**
     * While this is set, events of sent discussions aren't collected and `leaveIfSent` does
     * nothing, because `deliver` handles the outcome itself.
     */
    private isSending = false;
    /**
     * The creation time of a new discussion whose sending hasn't succeeded yet. Keeping it lets
     * the next try find the rows that the last one may have stored.
     */
    private timeSent?: number;

    /** Tells a discussion that waits for several groups from others. */
    private allGroups?: number;

    /** Lets the stored discussion go, which stays on the device for now. */
    private letGo?: () => void;
    /**
     * Written by `deliver` and read by `showSent`, so it only means something after a delivery.
     */
    private result: NewDiscussionData = {};
    private listeners: ListenerHandle[] = [];

    /** What the site has got of the discussion since the form was opened: one for each group. */
    private sent: CoreEventsData['addon_mod_forum_discussion_sent'][] = [];
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack({ isForm: true });
    private readonly destroyRef = inject(DestroyRef);

    /** The list that it stands beside. */
    private readonly splitView = inject(CoreSplitViewComponent, { optional: true });

    /**
     * `load` runs again after a failure or for the next discussion, but the view is logged once
     * for each page.
     */
    private readonly logView = CoreTime.once(() =>
        CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_forum_add_discussion',
            name: Translate.instant('addon.mod_forum.addanewdiscussion'),
            data: { id: this.forum?.id, category: 'forum' },
            url: '/mod/forum/post.php',
        }),
    );

    protected get groupName(): string | undefined {
        return this.groups.find(({ id }) => id === this.groupId)?.name;
    }

    /** The groups of the user that can have a discussion of their own. */
    protected get realGroups(): OfferedGroup[] {
        return this.groups.filter(({ id }) => id > 0);
    }

    async ngOnInit(): Promise<void> {
        try {
            this.siteId = CoreSites.getRequiredCurrentSite().getId();
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.timeCreated = CoreNavigator.getRouteNumberParam('timeCreated') ?? 0;
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void this.goBack();

            return;
        }

        if (this.timeCreated) {
            this.discussions = new AddonModForumDiscussionsSwipeManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModForumDiscussionsSource, [
                    this.courseId,
                    this.cmId,
                    this.route.snapshot.data['discussionsPathPrefix'],
                ]),
            );
            void this.discussions.start();
        }
        // Registered before loading, so a discussion that is sent meanwhile isn't missed. The
        // first listener only collects; the second reacts once a sync of the forum has ended, and
        // passes over events that concern a single discussion.
        this.listeners = [
            CoreEvents.on(
                'addon_mod_forum_discussion_sent',
                sent => {
                    const { allGroups } = readOptions(sent.row);
                    // The rows of a discussion for several groups can have different times but
                    // share `allGroups`. It has to be checked for a value first, or two
                    // discussions without one would match as `undefined === undefined`.
                    const isOpen =
                        sent.row.timecreated === this.timeCreated || (allGroups && allGroups === this.allGroups);
                    if (isOpen && !this.isSending) {
                        this.sent.push(sent);
                    }
                },
                this.siteId,
            ),
            CoreEvents.on(
                'addon_mod_forum_autom_synced',
                ({ forumId, discussionId }) => forumId === this.forum?.id && !discussionId && void this.leaveIfSent(),
                this.siteId,
            ),
        ];

        await this.load();
    }

    ngOnDestroy(): void {
        // Comes first, so that a `leaveIfSent` that is still waiting for the rows stops instead of
        // acting on a closed page.
        this.forceLeave = true;
        this.listeners.forEach(listener => listener.off());
        this.discussions?.destroy();
        this.release();
    }

    async canLeave(): Promise<boolean> {
        if (!this.forceLeave) {
            if (hasChanged(this.draft, this.originalData)) {
                // The answer isn't read: only a rejection keeps the user on the page, and then
                // neither the draft nor the files are touched.
                await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            }
            this.formComponent?.forget();
        }
        // The callback reads the draft when it runs, so it clears the files that the form has by
        // then.
        endWithPage(this.destroyRef, () => CoreFileUploader.clearTmpFiles(this.draft.files));

        return true;
    }

    /** Asks the site anew where the user may write. What is in the form stays. */
    protected async refreshGroups(refresher?: HTMLIonRefresherElement): Promise<void> {
        // Failures are ignored so that the refresh goes on with what can still be loaded.
        await ignoreErrors(
            allPromises([
                CoreGroups.invalidateActivityGroupInfo(this.cmId),
                this.forum && AddonModForum.invalidateCanAddDiscussion(this.forum.id),
            ]),
        );
        try {
            // With a form on screen only the groups are loaded again. A full `load` would put the
            // stored text over what the user has typed. After a failure there is no form to
            // protect.
            if (this.forum && !this.failure) {
                await this.loadGroups(this.forum);
            } else {
                await this.load();
            }
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_forum.errorgetforum', true);
        }
        await refresher?.complete();
    }

    protected async load(): Promise<void> {
        this.isLoaded = false;
        this.failure = '';
        try {
            this.forum = await AddonModForum.getForum(this.courseId, this.cmId);
            await this.loadGroups(this.forum);
            // Has to follow `loadGroups`, because the stored row's group replaces the one chosen
            // there. If the row is gone, this may start another `load` from within, with the time
            // set to 0.
            if (this.timeCreated) {
                await this.loadStored();
            }
            // Needs `stored` to be settled: a waiting discussion gets a name from its time, a new
            // one gets the name without a time.
            const name = getFormName(this.stored?.timecreated);
            const { cmid } = this.forum;
            this.editorId = await nameDraft(
                this.destroyRef,
                ['module', cmid, name, undefined],
                this.siteId,
                FORUM_COMPONENT,
            );
            this.logView();
        } catch (error) {
            // Errors end here as a text for the page, so callers of `load` don't have to catch
            // them.
            this.failure = CoreDomUtils.getFailureText(error, 'addon.mod_forum.errorgetforum');
        } finally {
            this.isLoaded = true;
        }
    }

    /**
     * Resolves with true when nothing is left waiting on the device. The flag is reset on failure
     * too, or later syncs would go unnoticed.
     */
    protected readonly send = async (): Promise<boolean> => {
        this.isSending = true;
        try {
            return await this.deliver();
        } finally {
            this.isSending = false;
        }
    };

    protected restoreChoices({ groupId, isForAllGroups, isSubscribed, isPinned }: PostChoices): void {
        // A restored group counts only if it is still offered. With groups 5 and 8, a restored 6
        // leaves the present choice as it is.
        this.groupId = this.groups.find(({ id }) => id === groupId)?.id ?? this.groupId;
        // One real group isn't enough: the choice of all groups is dropped unless there are at
        // least two.
        this.isForAllGroups = !!isForAllGroups && this.realGroups.length > 1;
        this.isSubscribed = !!isSubscribed;
        this.isPinned = !!isPinned;
        this.showAdvanced();
    }

    /** Nobody is to overlook what they have chosen. */
    private showAdvanced(): void {
        // This can only open the fields, so it never closes what the user has opened.
        this.isAdvanced ||= this.isForAllGroups || this.isPinned || !this.isSubscribed || this.draft.files.length > 0;
    }

    protected async discard(): Promise<void> {
        await CoreDomUtils.showDeleteConfirm();
        // The rows are looked up after the user has agreed, since a sync may have changed them
        // meanwhile. A discussion for several groups has one row for each, and all of them go.
        await Promise.all((await this.findStored()).map(row => AddonModForumOffline.delete(row, this.siteId)));
        this.formComponent?.forget();
        await this.returnToList();
    }

    /** It isn't sent while somebody changes it. */
    protected async hold(): Promise<void> {
        if (this.stored && !this.letGo) {
            // The hold is taken before waiting, so no further sync can begin in between, and a
            // second call finds `letGo` set and does nothing.
            this.letGo = CoreSync.hold(FORUM_COMPONENT, getFilesFolder(this.stored), this.siteId);
            await AddonModForumSync.waitForSync(this.syncId, this.siteId);
            // The sync that was waited for may have sent this very discussion.
            await this.leaveIfSent();
        }
    }

    /** Beside the list, it opens what is new. Until then there is room for the next discussion. */
    protected async returnToList(result: NewDiscussionData = {}): Promise<void> {
        const { forum, cmId, splitView } = this;

        // From here on a sync may send the discussion again, whether or not the page stays.
        this.release();
        // Staying is possible only beside an open list on a wide screen. Once `forceLeave` is set,
        // `canLeave` asks nothing.
        if (!splitView?.outletActivated || CoreScreen.isMobile) {
            this.forceLeave = true;
        }
        // Triggered before going back, so the list hears of the result in either case.
        CoreEvents.trigger('addon_mod_forum_new_discussion', { forumId: forum!.id, cmId, ...result }, this.siteId);
        if (this.forceLeave) {
            await this.goBack();

            return;
        }

        // Without this, the coming `load` would look for a row that may be gone. A discussion that
        // still waits keeps its time and is loaded again.
        if (!result.discTimecreated) {
            this.timeCreated = 0;
        }
        // Everything that ties the form to the last discussion is cleared before `load`, or events
        // and files of that one would be taken for the next. The group stays, and `loadGroups`
        // prefers it.
        this.stored = undefined;
        this.sent = [];
        this.allGroups = undefined;
        this.isForAllGroups = false;
        this.isAdvanced = false;
        this.draft = getEmptyDraft();
        this.originalData = getEmptyDraft();
        await this.load();
    }

    protected showSent(): Promise<void> {
        return this.returnToList(this.result);
    }

    private async deliver(): Promise<boolean> {
        // Must come before the draft is sent, because its files may have left the device. A
        // failure here doesn't stop the sending.
        await ignoreErrors(this.followSentFiles());
        const { draft, isForAllGroups, groupId } = this;
        const forum = this.forum!;
        // What the site refuses stays on the device: the next try takes its place.
        const changed = await this.changeSent(forum);
        // When both times are undefined, the parameter's default applies and `timeCreated` is
        // looked up. That is the case after a sync has sent the discussion and `stored` was
        // cleared.
        const replaced = await this.findStored(this.stored?.timecreated ?? this.timeSent);
        // The site has the new text and no row waits, so adding the discussion would double it. If
        // some groups still wait, their rows go on to `addNewDiscussion`.
        if (changed.length && !replaced.length) {
            this.result = { discussionIds: changed, groupId: isForAllGroups ? undefined : groupId };
            void CoreDomUtils.showSaved(true);

            return true;
        }
        // Takes the time of the waiting rows, then that of an earlier try, then the present. If
        // the call below throws, `timeSent` remains for the next try.
        const timecreated = replaced.at(0)?.timecreated ?? (this.timeSent ??= CoreTimeUtils.now());
        const groupIds = isForAllGroups ? this.getAllGroupIds(replaced) : [groupId ?? FORUM_ALL_PARTICIPANTS];
        const { ids, isWaiting, isRefusedSomewhere } = await AddonModForum.addNewDiscussion(
            {
                forumid: forum.id,
                name: forum.name,
                courseid: this.courseId,
                subject: draft.subject,
                message: draft.message ?? '',
                files: draft.files,
                timecreated,
                options: {
                    discussionsubscribe: this.isSubscribed,
                    discussionpinned: this.isPinned || undefined,
                },
            },
            groupIds,
            this.siteId,
            replaced,
        );

        // Reached only when nothing was thrown, so the next new discussion gets a time of its own.
        this.timeSent = undefined;
        // The time is passed on only while something waits; `returnToList` takes it as the sign
        // that a row is still on the device.
        this.result = {
            discussionIds: ids,
            discTimecreated: isWaiting ? timecreated : undefined,
            groupId: isForAllGroups ? undefined : groupId,
        };
        if (ids.length) {
            CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'forum' });
        }
        if (isRefusedSomewhere) {
            void CoreDomUtils.showErrorModal('addon.mod_forum.errorposttoallgroups', true);
        } else {
            void CoreDomUtils.showSaved(!isWaiting);
        }

        return !isWaiting;
    }

    /** Changes the discussion on the site where it was sent while the user was editing it. Resolves with the ids. */
    private async changeSent(forum: ForumRecord): Promise<number[]> {
        const { draft, isForAllGroups, groupId = FORUM_ALL_PARTICIPANTS, sent } = this;
        // A discussion sent to group 5 isn't changed if the user has since picked group 8. It then
        // counts as not sent, and `deliver` adds a new one for group 8.
        const isMeant = (row: ForumOfflineDiscussionRow): boolean => isForAllGroups || row.groupid === groupId;
        // Where the site can't update posts the list stays empty, which makes `deliver` add
        // another discussion with the changed text.
        const ids = AddonModForum.isUpdatePostAvailable()
            ? sent.flatMap(({ row, discussionId }) => (discussionId && isMeant(row) ? [discussionId] : []))
            : [];
        const changed: number[] = [];

        for (const id of ids) {
            // The change has to start from the post as the site has it now, not from a copy on the
            // device.
            const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK };
            const { posts } = await AddonModForum.getDiscussionPosts(id, options, true);
            // The post that opens a discussion is the one without a parent.
            const first = posts.find(({ parentid }) => !parentid);

            if (first) {
                await sendChange(first, draft, forum);
                changed.push(id);
            }
        }

        return changed;
    }

    /** Some groups may have got the discussion already. */
    private getAllGroupIds(stored: ForumOfflineDiscussionRow[]): number[] {
        // If a discussion for groups 5, 8 and 9 has reached 5 and has rows left for 8 and 9, only
        // [8, 9] is returned. Rows that weren't meant for all groups don't limit it, so every real
        // group is taken.
        return stored.some(row => readOptions(row).allGroups)
            ? stored.map(({ groupid }) => groupid)
            : this.realGroups.map(({ id }) => id);
    }

    /** Finds out where the user may start a discussion. */
    private async loadGroups({ id }: ForumRecord): Promise<void> {
        const options = { cmId: this.cmId };
        // The permissions may fail to load without stopping the form: they are then undefined, and
        // the defaults below allow writing and attaching.
        const [info, permissions] = await Promise.all([
            CoreGroups.getActivityGroupInfo(this.cmId),
            ignoreErrors(AddonModForum.canAddDiscussion(id, undefined, options)),
        ]);
        const real = info.groups.filter(group => group.id > 0);

        this.canPin = !!permissions?.canpindiscussions;
        this.canAttach = permissions?.cancreateattachment ?? true;

        // Without groups `groupId` isn't set here, and `deliver` falls back to all participants.
        if (!info.separateGroups && !info.visibleGroups) {
            // Should the site not have told, it does when the discussion is sent.
            this.canPost = permissions?.status ?? true;

            return;
        }
        // Whoever may write to all participants is offered every real group without further
        // questions. Otherwise the site is asked about each group.
        if (permissions?.status) {
            this.groups = [{ id: FORUM_ALL_PARTICIPANTS, name: Translate.instant('core.allparticipants') }, ...real];
        } else {
            const isOffered = await Promise.all(
                real.map(async group => {
                    const answer = await ignoreErrors(AddonModForum.canAddDiscussion(id, group.id, options));

                    // A question that failed counts as yes, so a group is left out only when the
                    // site has refused it.
                    return answer?.status ?? true;
                }),
            );
            // `Promise.all` keeps the order of its input, so the answers line up with the groups
            // by index.
            this.groups = real.filter((_, index) => isOffered[index]);
        }

        // A group chosen earlier wins over the route, which keeps the choice through a refresh. A
        // missing or 0 route parameter means all participants.
        const chosen = this.groupId ?? (CoreNavigator.getRouteNumberParam('groupId') || FORUM_ALL_PARTICIPANTS);
        // With groups 5 and 8, a choice of 8 stays and a choice of 6 becomes 5. With no groups at
        // all it becomes undefined, and `canPost` is false.
        this.groupId = (this.groups.find(group => group.id === chosen) ?? this.groups[0])?.id;
        this.canPost = this.groups.length > 0;
    }

    private async loadStored(): Promise<void> {
        const rows = await this.findStored();
        // `rows` can hold the rows of several groups; the form is filled from the one that the
        // route names.
        const stored = rows.find(({ timecreated }) => timecreated === this.timeCreated);
        if (!stored) {
            // The site has it by now.
            await this.returnToList();

            return;
        }

        const { discussionsubscribe, discussionpinned } = readOptions(stored);
        const files = await AddonModForumOffline.getFiles(stored, this.siteId);
        this.stored = stored;
        this.groupId = stored.groupid;
        // More than one row left means that it was written for several groups.
        this.isForAllGroups = rows.length > 1;
        this.isSubscribed = !!discussionsubscribe;
        this.isPinned = !!discussionpinned;
        this.allGroups = readOptions(stored).allGroups;
        this.draft = { subject: stored.subject, message: stored.message, files };
        this.showAdvanced();
        // The list of files is copied too, so adding to one list in place doesn't alter the other
        // and hide the change from `hasChanged`.
        this.originalData = { ...this.draft, files: [...files] };
    }

    /** What is left of the discussion on the device: a row for each group. */
    private async findStored(time = this.timeCreated): Promise<ForumOfflineDiscussionRow[]> {
        const rows = await AddonModForumOffline.getNewDiscussions(this.forum!.id, this.siteId);

        // Rows that belong together are joined first, so the time of any one of them finds them
        // all. No match gives an empty list, which callers read as nothing waiting.
        return joinGroups(rows).find(group => group.some(({ timecreated }) => timecreated === time)) ?? [];
    }

    /** What has been changed since stays in the form. */
    private async leaveIfSent(): Promise<void> {
        const isOver = (): boolean => !this.stored || this.isSending || this.forceLeave;
        // Checked again after the wait, because the user may have pressed send or left the page
        // while the rows were being read.
        if (isOver() || (await this.findStored()).length || isOver()) {
            return;
        }

        const isChanged = hasChanged(this.draft, this.originalData);
        if (isChanged) {
            // Not awaited, so the form is usable at once. `deliver` runs it again and waits, in
            // case the user sends before this has ended.
            void ignoreErrors(this.followSentFiles());
        }
        // Only the row is forgotten. `timeCreated` and `sent` stay, because the next delivery
        // needs them to find the discussion on the site.
        this.stored = undefined;
        this.release();
        // An unchanged form beside the list simply starts afresh without a notice.
        if (isChanged || !this.splitView?.outletActivated) {
            void CoreDomUtils.showAlert(
                Translate.instant('core.notice'),
                Translate.instant('core.contenteditingsynced'),
            );
        }
        if (!isChanged) {
            await this.returnToList();
        }
    }

    /** They have left the device with the discussion. */
    private async followSentFiles(): Promise<void> {
        // Kept from before the wait, so the files go to the draft they belong to even if the form
        // has been given a new one by then.
        const { draft } = this;
        const sent = this.sent.find(({ row }) => row.timecreated === this.timeCreated);
        // Nothing to do unless the site gave an id and the row had files stored on the device.
        if (!sent?.discussionId || !readOptions(sent.row).attachmentsid?.offline) {
            return;
        }

        const { posts } = await AddonModForum.getDiscussionPosts(sent.discussionId, { siteId: this.siteId });
        const first = posts.find(({ parentid }) => !parentid);

        // Files from the stored folder are exchanged for the site's attachments. In the test, the
        // local map.txt becomes the entry with the site's address.
        draft.files = followFiles(draft.files, getFilesFolder(sent.row), first?.attachments ?? []);
    }

    private release(): void {
        // Can be called repeatedly: once the handle is cleared, a further call does nothing.
        this.letGo?.();
        this.letGo = undefined;
    }

    protected get syncId(): string {
        return AddonModForumSync.getForumSyncId(this.forum?.id ?? 0);
    }
}

/**
 * A function rather than a shared constant, so each draft has its own object and its own list of
 * files.
 */
function getEmptyDraft(): PostDraft {
    return { subject: '', message: null, files: [] };
}
