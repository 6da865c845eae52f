import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { FORUM_ALL_PARTICIPANTS } from '@core/site-protocol/forum';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModForumPostFormComponent, hasChanged, type PostDraft } from '../../components/post-form/post-form';
import { FORUM_COMPONENT } from '../../component';
import type { ForumOfflineDiscussionRow } from '../../services/database/offline';
import { AddonModForum } from '../../services/forum';
import { AddonModForumOffline, readOptions } from '../../services/forum-offline';
import { AddonModForumSync } from '../../services/forum-sync';
import type { ForumRecord } from '../../services/types';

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
        CoreLoadingComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './new-discussion.html',
    styleUrl: './new-discussion.scss',
})
export class AddonModForumNewDiscussionPage implements CanLeave, OnInit, OnDestroy {
    @ViewChild(AddonModForumPostFormComponent) protected formComponent?: AddonModForumPostFormComponent;

    protected cmId!: number;
    protected isLoaded = false;
    protected groups: OfferedGroup[] = [];
    protected canPost = false;
    protected canPin = false;
    protected canAttach = true;

    protected draft: PostDraft = { subject: '', message: null, files: [] };
    protected groupId = FORUM_ALL_PARTICIPANTS as number;
    protected isForAllGroups = false;
    protected isSubscribed = true;
    protected isPinned = false;

    /** The discussion that waits, while it is changed. */
    protected stored?: ForumOfflineDiscussionRow;

    private courseId!: number;
    private timeCreated = 0;
    private forum?: ForumRecord;
    private original: PostDraft = { ...this.draft };
    private siteId = '';
    private isLeaving = false;

    /** The groups of the user that can have a discussion of their own. */
    protected get realGroups(): OfferedGroup[] {
        return this.groups.filter(({ id }) => id > 0);
    }

    async ngOnInit(): Promise<void> {
        try {
            this.siteId = CoreSites.getRequiredCurrentSite().getId();
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.timeCreated = CoreNavigator.getRequiredRouteNumberParam('timeCreated');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        await this.load();
    }

    ngOnDestroy(): void {
        this.isLeaving = true;
        CoreFileUploader.clearTmpFiles(this.draft.files);
        this.unblock();
    }

    async canLeave(): Promise<boolean> {
        if (!this.isLeaving) {
            if (hasChanged(this.draft, this.original)) {
                await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            }
            this.formComponent?.forget();
        }

        return true;
    }

    protected async load(): Promise<void> {
        this.isLoaded = false;
        try {
            this.forum = await AddonModForum.getForum(this.courseId, this.cmId);
            await this.loadGroups(this.forum);
            if (this.timeCreated) {
                await this.loadStored(this.forum.id);
            }
            this.logView();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_forum.errorgetforum', true);
        } finally {
            this.isLoaded = true;
        }
    }

    protected readonly send = async (): Promise<boolean> => {
        const { draft, stored } = this;
        const forum = this.forum!;
        const groupIds = this.isForAllGroups ? this.realGroups.map(({ id }) => id) : [this.groupId];
        const discussionIds = await AddonModForum.addNewDiscussion(
            {
                forumid: forum.id,
                name: forum.name,
                courseid: this.courseId,
                subject: draft.subject,
                message: draft.message ?? '',
                files: draft.files,
                timecreated: stored?.timecreated,
                options: {
                    discussionsubscribe: this.isSubscribed,
                    discussionpinned: this.isPinned || undefined,
                },
            },
            groupIds,
            this.siteId,
        );
        const isOnSite = discussionIds.length === groupIds.length;

        if (isOnSite) {
            CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'forum' });
        }
        void CoreDomUtils.showSaved(isOnSite);

        return isOnSite;
    };

    protected async discard(): Promise<void> {
        await CoreDomUtils.showDeleteConfirm();
        await AddonModForumOffline.delete(this.stored!, this.siteId);
        this.formComponent?.forget();
        await this.returnToList();
    }

    protected async returnToList(): Promise<void> {
        this.isLeaving = true;
        CoreEvents.trigger('addon_mod_forum_new_discussion', { forumId: this.forum!.id, cmId: this.cmId }, this.siteId);
        await CoreNavigator.back();
    }

    /** Finds out where the user may start a discussion. */
    private async loadGroups({ id }: ForumRecord): Promise<void> {
        const options = { cmId: this.cmId };
        const [info, permissions] = await Promise.all([
            CoreGroups.getActivityGroupInfo(this.cmId),
            ignoreErrors(AddonModForum.canAddDiscussion(id, undefined, options)),
        ]);
        const real = info.groups.filter(group => group.id > 0);

        this.canPin = !!permissions?.canpindiscussions;
        this.canAttach = permissions?.cancreateattachment ?? true;

        if (!info.separateGroups && !info.visibleGroups) {
            // Should the site not have told, it does when the discussion is sent.
            this.canPost = permissions?.status ?? true;

            return;
        }
        if (permissions?.status) {
            this.groups = [{ id: FORUM_ALL_PARTICIPANTS, name: Translate.instant('core.allparticipants') }, ...real];
        } else {
            const isOffered = await Promise.all(
                real.map(async group => {
                    const answer = await ignoreErrors(AddonModForum.canAddDiscussion(id, group.id, options));

                    return answer?.status ?? true;
                }),
            );
            this.groups = real.filter((_, index) => isOffered[index]);
        }

        const chosen = CoreNavigator.getRouteNumberParam('groupId');
        this.groupId = (this.groups.find(group => group.id === chosen) ?? this.groups[0])?.id;
        this.canPost = this.groups.length > 0;
    }

    private async loadStored(forumId: number): Promise<void> {
        // It isn't sent while it is changed.
        await AddonModForumSync.waitForSync(this.syncId, this.siteId);
        if (this.isLeaving) {
            return;
        }
        CoreSync.blockOperation(FORUM_COMPONENT, this.syncId, this.operation, this.siteId);

        const stored = (await AddonModForumOffline.getNewDiscussions(forumId, this.siteId)).find(
            ({ timecreated }) => timecreated === this.timeCreated,
        );
        if (!stored) {
            // The site has it by now.
            this.unblock();
            await this.returnToList();

            return;
        }

        const { discussionsubscribe, discussionpinned } = readOptions(stored);
        const files = await AddonModForumOffline.getFiles(stored, this.siteId);
        this.stored = stored;
        this.groupId = stored.groupid;
        this.isSubscribed = !!discussionsubscribe;
        this.isPinned = !!discussionpinned;
        this.draft = { subject: stored.subject, message: stored.message, files };
        this.original = { ...this.draft, files: [...files] };
    }

    private logView(): void {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_forum_add_discussion',
            name: Translate.instant('addon.mod_forum.addanewdiscussion'),
            data: { id: this.forum?.id, category: 'forum' },
            url: '/mod/forum/post.php',
        });
    }

    private unblock(): void {
        if (this.forum) {
            CoreSync.unblockOperation(FORUM_COMPONENT, this.syncId, this.operation, this.siteId);
        }
    }

    private get syncId(): string {
        return AddonModForumSync.getForumSyncId(this.forum?.id ?? 0);
    }

    /** Of its own: another page may change another discussion. */
    private get operation(): string {
        return `edit-${this.timeCreated}`;
    }
}
