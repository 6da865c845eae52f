/*
 * Shows one discussion, and lets the user answer, change and delete posts in it. The loader runs
 * readDiscussion, which sends what waits on the device, reads posts and rights, and returns a
 * function that puts the result into the fields in one go; showPosts then draws the posts in
 * steps. There is at most one form, and after each read keepForm finds it a new post if its own is
 * gone. Sending, discarding and deleting close the form first and load again afterwards, because
 * an open form would be moved by that read. Events keep this page and the list of discussions in
 * step.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { skip, type Subscription } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type LoadOptions, type ShowContent } from '@core/classes/loader/loader';
import { syncFirst } from '@core/classes/loader/sync-first';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreChoiceMenuComponent, type MenuChoice } from '@core/components/choice-menu/choice-menu';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import type { RatingInfo } from '@core/features/rating/services/types';
import type { CanLeave } from '@core/guards/can-leave';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { FORUM_RATINGS } from '@core/site-protocol/forum';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { CoreObject } from '@core/singletons/object';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { wait } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { logDiscussionOpened, logPostAction } from '../../classes/analytics';
import { getDiscussionChoices } from '../../classes/discussion-actions';
import { AddonModForumDiscussionsSource, AddonModForumDiscussionsSwipeManager } from '../../classes/discussions-source';
import { POSTS_ORDERS, readPostsOrder, storePostsOrder } from '../../classes/posts-order';
import { hasUnknownRights, readRights } from '../../classes/post-rights';
import { getPostDraft, readAsWritten, sendChange, sendDeletion, sendReply } from '../../classes/send-post';
import { arrangePosts, type PostsOrder, type ShownPost, sortPosts } from '../../classes/thread';
import { findSentReply, isOfflineReply, type OfflineReply, readOfflineReplies } from '../../classes/offline-replies';
import { AddonModForumPostComponent } from '../../components/post/post';
import { AddonModForumPostFormComponent, hasChanged, type PostDraft } from '../../components/post-form/post-form';
import { FORUM_COMPONENT } from '../../component';
import { getAvailabilityMessage, isCutoffDateReached } from '../../services/availability';
import { AddonModForum } from '../../services/forum';
import { AddonModForumOffline, getFilesFolder } from '../../services/forum-offline';
import { AddonModForumSync } from '../../services/forum-sync';
import type {
    ForumAccessInformation,
    ForumDiscussionRecord,
    ForumPostRecord,
    ForumRecord,
    ForumRights,
} from '../../services/types';

/** What stays free above an element that the page scrolls to, in pixels. */
const SPACE_ABOVE = 16;

/** How many posts are drawn before the page shows, and how many with each further step. */
const FIRST_POSTS = 12;
const MORE_POSTS = 25;

/** The form that is open, of which there is one at a time. */
interface OpenForm {
    /** The post that is answered, or changed. */
    post: ForumPostRecord;
    /**
     * Also true for a reply that still waits on the device, although that one is sent as a reply
     * and not as a change.
     */
    isEditing: boolean;
    /**
     * What the user is writing now.
     */
    draft: PostDraft;
    /**
     * What the form started with. The difference between the two decides whether the user is asked
     * before the text is dropped.
     */
    original: PostDraft;

    /** Tells the drafts of the editor apart. */
    editorId: string;
}

/** A discussion with its posts, and what the user writes in it. */
@Component({
    selector: 'page-addon-mod-forum-discussion',
    imports: [
        AddonModForumPostComponent,
        AddonModForumPostFormComponent,
        CoreComboboxComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CorePlainNamePipe,
        CoreSwipeNavigationDirective,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        NgTemplateOutlet,
        PAGE_PARTS,
    ],
    templateUrl: './discussion.html',
    styleUrl: './discussion.scss',
})
export class AddonModForumDiscussionPage implements CanLeave, OnInit, OnDestroy {
    /**
     * Undefined while no form is drawn, hence the optional calls.
     */
    @ViewChild(AddonModForumPostFormComponent) protected formComponent?: AddonModForumPostFormComponent;

    readonly keepsDraft = true;

    protected readonly orders = POSTS_ORDERS;
    /**
     * Undefined until the first read or a choice by the user. While it is, readDiscussion asks for
     * the stored order.
     */
    protected order?: PostsOrder;

    protected courseId!: number;
    protected cmId!: number;
    protected forum?: ForumRecord;
    protected discussion?: ForumDiscussionRecord;
    /**
     * Kept apart from posts, so code that means the whole discussion has to add it.
     */
    protected startingPost?: ForumPostRecord;
    protected ratingInfo?: RatingInfo;
    /**
     * The arranged posts as far as they are drawn. It can be shorter than posts while a long
     * discussion is still being built up.
     */
    protected shownPosts: ShownPost[] = [];
    protected canPin = false;

    /** Where the user may not, the site would drop the files without a word. */
    protected canAttach = true;
    protected availabilityMessage?: string;
    protected showQAMessage = false;

    /** The post that the user came for. */
    protected postId?: number;
    protected discussions?: AddonModForumDiscussionsSwipeManager;
    protected form?: OpenForm;

    protected readonly loader = new CoreLoader({
        read: (_, options) => this.readDiscussion(options),
        forget: () => this.invalidate(),
        errorText: 'addon.mod_forum.errorgetforum',
    });

    /**
     * Set in ngOnInit before the first load, as everything that reads or sends relies on it.
     */
    private discussionId!: number;
    private siteId = '';
    /**
     * The posts other than the starting one, with the waiting replies among them. Each read puts
     * in a new array, and showPosts compares that identity to notice that its work is out of date.
     */
    private posts: ForumPostRecord[] = [];
    /**
     * A pair: what the user may do with discussions, then the access information. It is empty
     * before the first answer, and either entry is undefined if its request failed.
     */
    private rights: ForumRights = [];

    private listeners: ListenerHandle[] = [];
    private subscription?: Subscription;
    /**
     * Ends the hold on the sync of the reply that is in the form. It isn't cleared after use, so
     * it has to bear being called again.
     */
    private release?: () => void;

    /** Ends when the form that is being sent has been closed, or its sending has failed. */
    private sending?: Promise<unknown>;

    /** Whether it is too late for the user to answer. */
    private isClosed = false;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();

    /**
     * The page's view is logged after each read, but the analytics are meant to count one opening.
     */
    private readonly logAnalytics = CoreTime.once((name: string) =>
        logDiscussionOpened(this.forum, this.discussionId, name, this.postId),
    );

    constructor() {
        // For who came by a link. Only the forum's list has the record, maybe far down: the posts don't wait for it.
        this.loader.addPart({ read: (_, options) => this.readRecord(options) });
    }

    async ngOnInit(): Promise<void> {
        // A missing id or site ends here. Nothing has been subscribed by then, which is why
        // ngOnDestroy uses optional calls.
        try {
            this.siteId = CoreSites.getRequiredCurrentSite().getId();
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.discussionId = CoreNavigator.getRequiredRouteNumberParam('discussionId');
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        // The list hands its record over. Whoever comes by a link has none, and readRecord fetches
        // it later.
        this.discussion = CoreNavigator.getRouteObjectParam<ForumDiscussionRecord>('discussion');
        // A link to an answer opens the nested order for this visit, without asking for the stored
        // one.
        this.order = CoreNavigator.getRouteNumberParam('parent') ? 'nested' : undefined;
        this.listeners = [
            CoreEvents.on(
                'addon_mod_forum_autom_synced',
                ({ discussionId }) => discussionId === this.discussionId && void this.loader.setOutdated(),
                this.siteId,
            ),
            CoreEvents.on('addon_mod_forum_change_discussion_status', data => this.followChange(data), this.siteId),
        ];
        // The course, the module and the path prefix from the route's data pick the source that
        // the swiping goes through.
        this.discussions = new AddonModForumDiscussionsSwipeManager(
            CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModForumDiscussionsSource, [
                this.courseId,
                this.cmId,
                this.route.snapshot.data['discussionsPathPrefix'],
            ]),
        );
        void this.discussions.start();

        // The first set of parameters is skipped, because the call at the end of this method deals
        // with it. Later ones come when a link leads to another post while the page is open.
        this.subscription = followParams(this.route)
            .pipe(skip(1))
            .subscribe(() => void this.showPostOfRoute());

        await this.showPostOfRoute();
    }

    /**
     * Releasing the hold here matters when the page goes with a form still open: the reply in it
     * can then be sent again.
     */
    ngOnDestroy(): void {
        this.subscription?.unsubscribe();
        this.listeners.forEach(listener => listener.off());
        this.discussions?.destroy();
        this.release?.();
    }

    async canLeave(): Promise<boolean> {
        // The confirmation rejects if the user wants to stay, so the lines below run just for
        // those who really leave.
        if (this.form && hasChanged(this.form.draft, this.form.original)) {
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
        }

        this.formComponent?.forget();
        this.closeForm();

        return true;
    }

    protected async changeOrder(order: PostsOrder): Promise<void> {
        // showPosts sets the new order before its first pause, so the screen doesn't wait for the
        // storage.
        await Promise.all([this.showPosts(order), storePostsOrder(order)]);
    }

    protected async openMenu(event?: Event): Promise<void> {
        // Both the forum and the record are needed for the choices about the discussion. Until
        // they are there, the menu has just the general ones.
        const { forum, discussion, cmId, canPin } = this;

        await CoreChoiceMenuComponent.open(event, [
            ...(forum && discussion ? getDiscussionChoices(discussion, { forumId: forum.id, cmId, canPin }) : []),
            { icon: 'fas-rotate-right', label: 'core.refresh', run: () => this.loader.refresh() },
            {
                icon: 'fas-up-right-from-square',
                label: 'core.openinbrowser',
                run: () => this.openInBrowser(),
            },
        ]);
    }

    protected canReply(post: ForumPostRecord): boolean {
        // Whose answer waits can change that one.
        return (
            post.capabilities.reply &&
            !this.isClosed &&
            !this.posts.some(reply => isOfflineReply(reply) && reply.parentid === post.id)
        );
    }

    protected hasPostMenu(post: ForumPostRecord): boolean {
        // Unknown rights count as a reason for a menu, since they are read when it is opened. The
        // entries may then turn out to be none.
        return this.canEdit(post) || this.canDelete(post) || hasUnknownRights(post, this.rights[1]);
    }

    protected async openPostMenu(event: Event | undefined, post: ForumPostRecord): Promise<void> {
        if (hasUnknownRights(post, this.rights[1])) {
            // The checks below look at this same post object, so its rights have to be known
            // before the choices are put together.
            await readRights(post);
            if (!this.hasPostMenu(post)) {
                await CoreDomUtils.showToast('addon.mod_forum.couldnotupdate', true);

                return;
            }
        }

        const choices: (MenuChoice | false)[] = [
            this.canEdit(post) && {
                icon: 'fas-pen',
                label: 'addon.mod_forum.edit',
                run: () => this.edit(post),
            },
            this.canDelete(post) && {
                icon: 'fas-trash',
                label: 'addon.mod_forum.delete',
                // A waiting reply is just removed from the device, while a post on the site has to
                // be deleted there.
                run: () => (isOfflineReply(post) ? this.discard(post) : this.delete(post)),
            },
        ];

        await CoreChoiceMenuComponent.open(
            event,
            choices.filter(choice => !!choice),
        );
    }

    /** Opens the form below a post. What has been written for another one moves there. */
    protected async reply(post: ForumPostRecord): Promise<void> {
        const { form } = this;
        const subject = await getReplySubject(post);

        if (form && !form.isEditing) {
            // A subject that the user hasn't touched follows the new post. Both versions get the
            // new value, so that this alone doesn't count as a change. A subject of their own
            // stays.
            if (form.draft.subject === form.original.subject) {
                form.draft.subject = form.original.subject = subject;
            }
            // Keeps the draft and the editor id, so the text goes along to the other post.
            this.form = { ...form, post };
        } else {
            // A form that changes a post can't become an answer. The user may refuse to drop it,
            // and then the rejection stops here and the old form stays.
            await this.discardChanges();
            this.openForm(post, false, { subject, message: null, files: [] });
        }

        logPostAction(this.forum, post, 'mod_forum_add_discussion_post', 'reply');
        await this.scrollTo('addon-mod-forum-post-form');
    }

    /**
     * An arrow function, so it keeps its page when it is handed on as a value.
     */
    protected readonly send = async (): Promise<boolean> => {
        const { post, isEditing, draft } = this.form!;

        // A waiting reply that was edited goes through sendReply. That also covers the case that
        // it has reached the site meanwhile: its post there is then updated instead of a second
        // one being added.
        const result =
            isEditing && !isOfflineReply(post)
                ? sendChange(post, draft, this.forum!)
                : sendReply(post, draft, this.forum!);
        // The form component reports the result a moment later.
        this.sending = ignoreErrors(result).then(() => wait(0));

        try {
            // The await is needed here: without it a rejection would pass by the catch below.
            return await result;
        } catch (error) {
            if (isRefusedBySite(error)) {
                // The post may be gone. Then what was written for it moves to one that is there.
                void this.loader.setOutdated();
            }

            throw error;
        }
    };

    protected async showSent(isOnSite: boolean): Promise<void> {
        const { post, isEditing } = this.form!;

        // Closed before the posts are read again. Otherwise keepForm could take the sent reply for
        // one whose post is gone, and move it.
        this.closeForm();
        void CoreDomUtils.showSaved(isOnSite);
        await this.showChange();

        // A waiting reply has another id once it is on the site, so this search can fail after an
        // edit. The last of the user's own posts is then shown.
        const changed = isEditing && this.posts.find(({ id }) => id === post.id);
        const newest = this.posts.filter(({ author }) => author.id === CoreSites.getCurrentSiteUserId()).at(-1);
        const shown = changed || newest;
        if (shown) {
            await this.showPost(shown.id);
        }
    }

    protected async cancel(): Promise<void> {
        await this.discardChanges();
    }

    private canEdit(post: ForumPostRecord): boolean {
        // A waiting reply is changed on the device, so it doesn't depend on what the site offers.
        return !!post.capabilities.edit && (isOfflineReply(post) || AddonModForum.isUpdatePostAvailable());
    }

    private canDelete(post: ForumPostRecord): boolean {
        return !!post.capabilities.delete && (isOfflineReply(post) || AddonModForum.isDeletePostAvailable());
    }

    private async edit(shown: ForumPostRecord): Promise<void> {
        // Read before anything is given up: if this fails, a form that is open stays as it is.
        const post = await readToEdit(shown);

        await this.discardChanges();
        // Has to come after discardChanges, which closes the old form and calls release. Held
        // earlier, the reply would be let go again at once.
        if (isOfflineReply(post)) {
            // It isn't sent meanwhile.
            this.release = CoreSync.hold(FORUM_COMPONENT, getFilesFolder(post.row), this.siteId);
        }
        const draft = getPostDraft(post);
        this.openForm(post, true, isOfflineReply(post) ? { ...draft, subject: post.subject } : draft);
        logPostAction(this.forum, post, 'mod_forum_update_discussion_post', 'edit');
        await this.scrollTo('addon-mod-forum-post-form');
    }

    private async discard(post: OfflineReply): Promise<void> {
        await CoreDomUtils.showDeleteConfirm();
        // A falsy result means that the row was no longer there.
        if (!(await AddonModForumOffline.delete(post.row))) {
            // Sent while the user was asked. Then it is shown as the site has it.
            void CoreDomUtils.showToast('core.contenteditingsynced', true, ToastDuration.LONG);
        }
        // Before the reload, which would find the post gone and move the form elsewhere.
        this.closeFormOf(post);
        await this.showChange();
    }

    private async delete(post: ForumPostRecord): Promise<void> {
        // The page can load newer posts while the user is asked.
        const shown = [this.startingPost!, ...this.posts];

        logPostAction(this.forum, post, 'mod_forum_delete_post', 'delete');
        await CoreDomUtils.showDeleteConfirm('addon.mod_forum.deletesure');

        await CoreDomUtils.whileLoading(async () => {
            try {
                // Gets the posts as they were on the screen before the question. If the site has
                // something else below this post, the user is asked again, and a refusal rejects.
                await sendDeletion(post, shown);
            } catch (error) {
                // The site may have newer posts. The user has to see them before they decide again.
                void this.loader.setOutdated();

                throw error;
            }
            // The post is gone from the site by now, so trouble with the cached list must not look
            // like a failed deletion.
            await ignoreErrors(AddonModForum.invalidateDiscussionsList(this.forum!.id));
            this.closeFormOf(post);
        }, 'core.deleting');

        // This page hears the event as well, and followChange ignores it because of the deleted
        // flag.
        CoreEvents.trigger(
            'addon_mod_forum_change_discussion_status',
            { forumId: this.forum!.id, discussionId: this.discussionId, cmId: this.cmId, deleted: true, post },
            this.siteId,
        );
        void CoreDomUtils.showToast('addon.mod_forum.deletedpost', true);
        // Without its starting post there is no discussion left to show.
        if (post.id === this.startingPost?.id) {
            await this.goBack();
        } else {
            await this.loader.load({ isQuiet: true });
        }
    }

    private async openInBrowser(): Promise<void> {
        const site = CoreSites.getRequiredCurrentSite();

        await site.openInBrowserWithAutoLogin(
            site.createSiteUrl('/mod/forum/discuss.php', { d: String(this.discussionId) }),
        );
    }

    /** Rejects when the user wants to go on writing. */
    private async discardChanges(): Promise<void> {
        if (this.form && hasChanged(this.form.draft, this.form.original)) {
            await CoreDomUtils.showConfirm(
                Translate.instant('core.confirmloss'),
                undefined,
                Translate.instant('core.discard'),
            );
        }

        // Called while the form component is still there to drop its stored draft.
        this.formComponent?.forget();
        this.closeForm();
    }

    private openForm(post: ForumPostRecord, isEditing: boolean, draft: PostDraft): void {
        // The draft gets an array of its own, so that adding a file doesn't change the original
        // too and hide the change. Answers share one editor id per discussion, because their text
        // can move between posts; edits have one per post.
        this.form = {
            post,
            isEditing,
            draft: { ...draft, files: [...(draft.files ?? [])] },
            original: draft,
            editorId: isEditing ? `message_edit_${post.id}` : `message_reply_${this.discussionId}`,
        };
    }

    /** What somebody writes stays when the post that it is about is gone: deleted, or sent while it was being changed. */
    private keepForm(): void {
        // Needs the posts of the new read in the fields already. If the form's post is still among
        // them, nothing has to be done.
        const { form, startingPost, posts } = this;
        if (!form || !startingPost || [startingPost, ...posts].some(({ id }) => id === form.post.id)) {
            return;
        }

        let answered: ForumPostRecord | undefined;
        // A waiting reply that has left the list was sent or removed in the meantime. The user is
        // told so, and a form without changes just closes.
        if (isOfflineReply(form.post)) {
            const { postid } = form.post.row;

            void CoreDomUtils.showAlert(
                Translate.instant('core.notice'),
                Translate.instant('core.contenteditingsynced'),
            );
            if (!hasChanged(form.draft, form.original)) {
                this.closeForm();

                return;
            }

            const sent = findSentReply(form.post, posts);
            // Both versions exchange their local files for the attachments on the site. If just
            // the draft did, the files would look like a change by the user.
            for (const version of [form.draft, form.original]) {
                version.files = followFiles(version.files, getFilesFolder(form.post.row), sent?.attachments ?? []);
            }
            // The form goes on as an edit of the post on the site. For example, a reply that was
            // sent as post 2 leaves the form open on post 2 with the newer text.
            if (sent && this.canEdit(sent)) {
                this.form = { ...form, post: sent };

                return;
            }
            // If the user can't change the sent post, the text becomes a new answer to the same
            // post as before. The starting post isn't in this list, but the fallback below leads
            // to it.
            answered = posts.find(({ id }) => id === postid);
        }
        // The text for a deleted post ends up here too, as an answer to the starting post.
        this.form = { ...form, post: answered ?? startingPost, isEditing: false };
    }

    /** Who deletes a post needs no more what they were changing in it. */
    private closeFormOf({ id }: ForumPostRecord): void {
        // An answer being written to the deleted post stays open. The next read moves it to
        // another post.
        if (this.form?.isEditing && this.form.post.id === id) {
            this.formComponent?.forget();
            this.closeForm();
        }
    }

    private closeForm(): void {
        // Has to run while the form is still set, since its draft lists the temporary files.
        CoreFileUploader.clearTmpFiles(this.form?.draft.files ?? []);
        this.form = undefined;
        this.release?.();
    }

    /** The user has written, changed or taken back something. */
    private async showChange(): Promise<void> {
        const { forum, discussionId, cmId } = this;

        // Read before the event goes out, so this page is up to date when others react. The forum
        // must have been read by then.
        await this.loader.load({ isQuiet: true });
        CoreEvents.trigger('addon_mod_forum_reply_discussion', { forumId: forum!.id, discussionId, cmId }, this.siteId);
    }

    /** The list beside the discussion has a menu, too. */
    private followChange({ discussionId, deleted, locked, pinned, starred }: ChangeData): void {
        // Without a record there is nothing to update, as readRecord will bring one with the
        // current state.
        const { discussion } = this;
        if (discussionId !== this.discussionId || deleted || !discussion) {
            return;
        }

        // An event may tell of one state alone. What it leaves out is dropped first, so that
        // pinning doesn't wipe the star.
        Object.assign(discussion, CoreObject.withoutEmpty({ locked, pinned, starred }));
        if (locked !== undefined) {
            // It decides who may answer.
            void this.loader.setOutdated();
        }
    }

    private get syncId(): string {
        return AddonModForumSync.getDiscussionSyncId(this.discussionId);
    }

    private async sync(options: LoadOptions): Promise<void> {
        const { COMPONENT, AREA } = FORUM_RATINGS;
        const ratingSyncId = CoreRatingSync.getItemSetSyncId({
            component: COMPONENT,
            ratingArea: AREA,
            contextLevel: 'module',
            instanceId: this.cmId,
            itemSetId: this.discussionId,
        });

        // Answers and ratings are kept by separate services, and both are sent before the posts
        // are read.
        await syncFirst(
            allPromises([
                AddonModForumSync.syncItem(this.syncId, this.siteId),
                CoreRatingSync.syncItem(ratingSyncId, this.siteId),
            ]),
            options,
        );
        // Not awaited, and failures are ignored: the warnings must not hold up or spoil the
        // reading.
        void ignoreErrors(AddonModForumSync.tellWarnings(this.syncId, this.siteId));
        void ignoreErrors(CoreRatingSync.tellWarnings(ratingSyncId, this.siteId));
    }

    /** Leads to a post, which screen readers then read out. */
    private async showPost(id: number): Promise<void> {
        const selector = `#addon-mod_forum-post-${id}`;
        await this.scrollTo(selector);
        const post = this.element.querySelector<HTMLElement>(selector);

        // In a long discussion the post may not be drawn yet, and then the focus stays where it
        // is. A tab index of -1 lets code focus the element without adding it to the tab order.
        if (post) {
            post.tabIndex = -1;
            await ignoreErrors(CoreDomUtils.focusElement(post));
        }
    }

    private async scrollTo(selector: string): Promise<void> {
        await CoreDom.scrollToElement(this.element, selector, { addYAxis: -SPACE_ABOVE });
    }

    private async invalidate(): Promise<void> {
        // Unknown until the first read has succeeded. The calls that need it are then left out.
        const forumId = this.forum?.id;

        await allPromises([
            AddonModForum.invalidateForumData(this.courseId),
            AddonModForum.invalidateDiscussionPosts(this.discussionId),
            forumId && AddonModForum.invalidateAccessInformation(forumId),
            forumId && AddonModForum.invalidateCanAddDiscussion(forumId),
            forumId && AddonModForum.invalidateDiscussionsList(forumId),
        ]);
    }

    private async readDiscussion(loadOptions: LoadOptions): Promise<ShowContent> {
        const options = { cmId: this.cmId };

        // First of all, so that answers sent just now are among the posts that come back.
        await this.sync(loadOptions);
        const [forum, { posts, ratinginfo }, order] = await Promise.all([
            AddonModForum.getForum(this.courseId, this.cmId),
            AddonModForum.getListedDiscussionPosts(this.discussionId, this.discussion?.numunread ?? 0, options),
            this.order ?? readPostsOrder(),
        ]);
        // A parent id of 0 counts as none, like a missing one. If every post has a parent, the
        // first in sorted order stands in. With no posts at all the read fails.
        const startingPost = posts.find(({ parentid }) => !parentid) ?? sortPosts(posts)[0];
        if (!startingPost) {
            throw new CoreError();
        }

        if (forum.type === 'single') {
            // Such a forum is about what is asked, not about who asks.
            startingPost.author = { id: startingPost.author.id };
        }

        // Each request swallows its own error, so one failure leaves the other's answer usable.
        const readingRights = Promise.all([
            ignoreErrors(AddonModForum.canAddDiscussion(forum.id, undefined, options)),
            ignoreErrors(AddonModForum.getAccessInformation(forum.id, options)),
        ]);
        // Gives undefined for the rights if the site takes too long. The posts then show without
        // them.
        const [rights, offlineReplies] = await Promise.all([
            waitBriefly(readingRights, CoreSites.getCurrentSite()),
            readOfflineReplies(this.discussionId),
        ]);
        // New posts can move the form to another post. It would then stay open, although it was sent.
        await this.sending;

        // Nothing of the page's state changes until this runs, so a failed read leaves the fields
        // as they were.
        return () => {
            this.forum = forum;
            this.ratingInfo = ratinginfo;
            this.startingPost = startingPost;
            this.posts = sortPosts([...posts.filter(post => post !== startingPost), ...offlineReplies]);
            // After the posts and the starting post are set, since it looks for the form's post
            // among them.
            this.keepForm();
            this.showRights(forum, rights);
            if (!rights) {
                // Rights that come late are dropped if another read has put in a different forum
                // by then.
                void readingRights.then(late => this.forum === forum && this.showRights(forum, late));
            }
            void this.logView();
            // The user may have chosen another one meanwhile.
            void this.showPosts(this.order ?? order);
        };
    }

    /** @param rights As long as the site hasn't told them, those of before count. */
    private showRights(forum: ForumRecord, rights = this.rights): void {
        // Either half may be missing. Without permissions pinning isn't offered, but attaching is,
        // as a refusal isn't known.
        const [permissions, access] = rights;

        // Kept for the next read. If the site is slow then, a user who may override the cutoff
        // date can still answer.
        this.rights = rights;
        this.canPin = !!permissions?.canpindiscussions;
        this.canAttach = permissions?.cancreateattachment ?? true;
        this.availabilityMessage = getAvailabilityMessage(forum, access?.cancanoverridecutoff);
        // With a cutoff date that has passed, missing access information closes the discussion,
        // and the right to override opens it again.
        this.isClosed = isCutoffDateReached(forum) && !access?.cancanoverridecutoff;
        // Reads the forum and the posts from the fields, so those must be set before this method
        // runs.
        this.showQAMessage = this.mustAnswerFirst(access);
    }

    private async readRecord({ isRefresh }: LoadOptions): Promise<ShowContent | void> {
        const { cmId, discussionId, forum, startingPost } = this;

        // A record that is there is kept on ordinary loads. A refresh fetches it again, as its
        // states may have changed.
        if (!this.discussion || isRefresh) {
            const discussion = await AddonModForum.getDiscussionById(
                forum!.id,
                cmId,
                discussionId,
                Number(startingPost?.timecreated),
            );

            return () => (this.discussion = discussion);
        }
    }

    /** Long discussions come in parts, so that the first posts don't wait for the last. */
    private async showPosts(order: PostsOrder): Promise<void> {
        // Remembered to notice, after each pause, whether a newer read has replaced the posts.
        const all = this.posts;
        const posts = arrangePosts(all, this.startingPost?.id ?? 0, order);
        // Whoever reads or writes further down stays there when the posts are read again.
        const first = order === this.order ? Math.max(FIRST_POSTS, this.shownPosts.length) : FIRST_POSTS;

        // Set before the first pause, so an earlier run that is still adding posts sees the other
        // order and stops.
        this.order = order;
        this.shownPosts = posts.slice(0, first);
        // With 40 posts, 12 are drawn at once, then 37, then all 40. The slice may reach beyond
        // the end without harm.
        for (let count = first; count < posts.length; count += MORE_POSTS) {
            // Lets the browser draw and react between the steps.
            await wait(0);
            // Newer posts or another order have a run of their own, and going on here would
            // overwrite its result.
            if (all !== this.posts || order !== this.order) {
                return;
            }
            this.shownPosts = posts.slice(0, count + MORE_POSTS);
        }
    }

    private mustAnswerFirst(access?: ForumAccessInformation): boolean {
        const userId = CoreSites.getCurrentSiteUserId();

        // Applies to one type of forum. A post by the user, the starting one included, lifts it,
        // and so does the right to look without posting.
        return (
            this.forum?.type === 'qanda' &&
            !access?.canviewqandawithoutposting &&
            ![this.startingPost, ...this.posts].some(post => post?.author.id === userId)
        );
    }

    /** After it, the site takes the posts for read. */
    private async logView(): Promise<void> {
        const { forum, discussionId, courseId, cmId } = this;

        this.logAnalytics(this.startingPost?.subject ?? forum?.name ?? '');
        // A view that can't be logged, for example offline, doesn't keep the rest from running.
        await ignoreErrors(AddonModForum.logDiscussionView(discussionId, forum?.id ?? -1));
        // Stored just if something was unread, which spares the request on most later reads.
        if (forum && [this.startingPost, ...this.posts].some(post => post?.unread)) {
            await ignoreErrors(AddonModForum.storeAsRead(forum.id, discussionId));
        }
        if (this.discussion) {
            // The next read passes this number on with its request for the posts, so it must not
            // stay at the old count.
            this.discussion.numunread = 0;
        }
        CoreEvents.trigger('addon_mod_forum_mark_read', { courseId, moduleId: cmId, discussionId }, this.siteId);
    }

    /** A link, or a notification, can lead to another post of the discussion that is open already. */
    private async showPostOfRoute(): Promise<void> {
        // The earlier post id is taken before the field is overwritten, for the comparison after
        // loading.
        const { route, postId } = this;
        // The post's own parameter wins over the parent one.
        this.postId =
            CoreNavigator.getRouteNumberParam('postId', { route }) ??
            CoreNavigator.getRouteNumberParam('parent', { route });

        await this.loader.load();
        // Whoever comes back to what they were writing stays there.
        if (this.postId && (!this.form || this.postId !== postId)) {
            // Runs if no form is open, or if the route now names another post than before.
            // Returning to the same post with an open form leaves the scroll position alone.
            await this.showPost(this.postId);
        }
    }
}

type ChangeData = CoreEventsData['addon_mod_forum_change_discussion_status'];

/** As it was written: the site is asked once more for a post of its own. */
async function readToEdit(post: ForumPostRecord): Promise<ForumPostRecord> {
    // A waiting reply is on the device already as it was written, so the site isn't asked.
    if (isOfflineReply(post)) {
        return post;
    }

    // If nothing comes back, the user edits the post as it is shown.
    return CoreDomUtils.whileLoading(async () => (await readAsWritten(post)) ?? post);
}

/** People change it in a plain field. */
async function getReplySubject({ replysubject, subject }: ForumPostRecord): Promise<string> {
    // The prefix in the user's language.
    const re = Translate.instant('addon.mod_forum.re');

    // A reply subject from the site wins. Otherwise the prefix is added once: with "Re:" as
    // translation, "Herons" becomes "Re: Herons", and "Re: Herons" stays. The English form is
    // checked too, so it isn't doubled in other languages.
    return getPlainName(
        replysubject ?? (subject.startsWith('Re: ') || subject.startsWith(re) ? subject : `${re} ${subject}`),
    );
}
