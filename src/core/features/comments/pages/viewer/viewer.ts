/*
 * Shows the comments on one item of a site and lets the user add, delete and take back comments,
 * with or without a connection. The route names the item, and the list, the draft and the sync id
 * are all made from it, so readParams has to succeed before the rest is used. Reading goes through
 * the loader to readComments, which syncs first and then reads the list. Adding and deleting go to
 * the services, whose answer tells whether the site has the change or the app keeps it, and the
 * page updates list and count accordingly.
 */
import { Component, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreErrorWithOptions } from '@core/classes/errors/errorwithoptions';
import { CoreLoader, type LoadOptions, readList, type ShowContent } from '@core/classes/loader/loader';
import { syncFirst } from '@core/classes/loader/sync-first';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSendMessageFormComponent } from '@core/components/send-message-form/send-message-form';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreApp } from '@core/services/app';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { ASSIGNMENT_COMMENTS_COMPONENT } from '@core/site-protocol/comments';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { wait } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CommentList } from '../../classes/comment-list';
import { CoreComments } from '../../services/comments';
import { CoreCommentsOffline } from '../../services/comments-offline';
import { CoreCommentsSync } from '../../services/comments-sync';
import type { OfflineCommentRow } from '../../services/database/comments';
import type { CommentEntry, CommentItem } from '../../services/types';

/** In two tabs of the menu, the same comments may be open twice. */
const openPages = new Set<CoreCommentsViewerPage>();

/** The comments on something, the newest at the end, and the line in which the next one is written. */
@Component({
    selector: 'page-core-comments-viewer',
    imports: [
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreSendMessageFormComponent,
        CoreUnsentWorkComponent,
        CoreUserAvatarComponent,
        PAGE_PARTS,
    ],
    templateUrl: './viewer.html',
    styleUrl: './viewer.scss',
})
export class CoreCommentsViewerPage implements OnInit, OnDestroy {
    @ViewChild(IonContent) protected content?: IonContent;

    protected title = '';
    protected contextLevel = '';
    protected instanceId = 0;
    protected courseId?: number;

    protected list!: CommentList;
    /**
     * The list is handed over as a function because it doesn't exist yet when this field is set:
     * readParams creates it later. The item and the site id, too, are looked up at the time of
     * each call.
     */
    protected readonly loader = new CoreLoader({
        list: () => this.list,
        read: (_, options) => this.readComments(options),
        forget: () => CoreComments.invalidateItem(this.item, this.siteId),
    });

    /** The site lets the app write and delete comments. */
    private isWritingAvailable = false;
    protected showDelete = false;
    protected sending = false;

    protected readonly sync = CoreCommentsSync.instance;
    /**
     * An arrow function in a field, so it can be passed on as a value and still finds this page's
     * loader.
     */
    protected readonly synchronise = (): Promise<unknown> => this.loader.refresh();

    protected me = { id: 0, fullname: '', picture: '' };

    /** What stands in the form. */
    protected draft!: TextDraft;

    private item!: CommentItem;
    /**
     * Set once in readParams and passed on with the service calls, so they act on the account for
     * which the page was opened.
     */
    private siteId = '';
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    private listeners: ListenerHandle[] = [];

    protected get canAddComments(): boolean {
        return this.isWritingAvailable && this.list.canPost;
    }

    /**
     * One comment on the site that may be deleted is enough. Comments that still wait don't count
     * here, as they aren't in onSite.
     */
    protected get canDeleteComments(): boolean {
        return this.isWritingAvailable && this.list.onSite.some(comment => comment.delete);
    }

    ngOnInit(): void {
        try {
            // Comes before all else, since the listeners need the site id and the draft has to
            // exist before it is loaded.
            this.readParams();
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        // Joins only once its parameters are read. findDraft asks the pages in this set for their
        // syncId, and that would throw for a page of the same site that has no item.
        openPages.add(this);
        // The first listener compares sync ids, because the event comes for other items too. It
        // only marks what is shown as outdated, while the second one reads the waiting comments
        // again without asking the site for the list.
        this.listeners = [
            CoreEvents.on(
                'core_comments_autom_synced',
                ({ syncId }) => syncId === CoreCommentsSync.getSyncId(this.item) && void this.loader.setOutdated(),
                this.siteId,
            ),
            // A notice below the list has it from then on, or no more.
            CoreEvents.on('refused_work_changed', () => void this.list.loadWaiting(), this.siteId),
        ];
        void this.draft.load();
    }

    ngOnDestroy(): void {
        openPages.delete(this);
        this.listeners.forEach(listener => listener.off());
        // The draft is missing if readParams failed, and the page is destroyed in that case too.
        this.draft?.save();
    }

    /**
     * Sends a comment or has it stored, and then updates what the page shows. The service answers
     * true when the site has the comment and false when it was kept for later, and it throws when
     * the comment was refused.
     */
    protected async addComment(text: string): Promise<void> {
        CoreApp.closeKeyboard();
        // Not awaited here, so sending doesn't wait for the modal to appear. The promise is
        // resolved at the end, where the modal is closed.
        const modal = CoreDomUtils.showModalLoading('core.sending', true);

        this.sending = true;
        try {
            const { contextlevel, instanceid, component, itemid, area } = this.item;
            const isOnSite = await CoreComments.addComment(
                text,
                contextlevel,
                instanceid,
                component,
                itemid,
                area,
                this.siteId,
            );

            // Only a comment that the site has changes the count. One that waits isn't counted
            // yet, which is why deleteOfflineComment tells no change either.
            if (isOnSite) {
                this.tellCountChange(1);
            }
            // A sent comment is read back from the site to be shown with its record there. A
            // stored one needs just the local rows.
            await (isOnSite ? this.loader.load({ isQuiet: true }) : this.list.loadWaiting());
            void CoreDomUtils.showToast(
                isOnSite ? 'core.comments.eventcommentcreated' : 'core.datastoredoffline',
                true,
                ToastDuration.LONG,
            );
        } catch (error) {
            // Puts the text back into the form and saves it at once, so it doesn't depend on the
            // save when the page is destroyed.
            this.draft.change(text);
            this.draft.save();
            void CoreDomUtils.showErrorModal(error);
            await this.list.loadWaiting();
        } finally {
            this.sending = false;
            // Runs after success and failure alike: the inner await gets the modal, the outer one
            // waits until it is closed. The quiet load above doesn't scroll by itself once the
            // page is loaded, so that is done here.
            await (await modal).dismiss();
            void this.scrollToNewest();
        }
    }

    protected async deleteComment(comment: CommentEntry): Promise<void> {
        if (!(await this.confirmDelete(comment.fullname, comment.timecreated))) {
            return;
        }

        const isOnSite = await CoreComments.deleteComment({ ...this.item, id: comment.id }, this.siteId);

        this.showDelete = false;
        // When the site has deleted it, the comment leaves the list without a new reading.
        // Otherwise it stays in the list and only its id is noted in deletedIds, so that
        // undoDeleteComment can still take the wish back.
        if (isOnSite) {
            this.list.remove(comment.id);
            this.tellCountChange(-1);
        } else {
            this.list.deletedIds.add(comment.id);
        }
        void CoreDomUtils.showToast(
            isOnSite ? 'core.comments.eventcommentdeleted' : 'core.datastoredoffline',
            true,
            ToastDuration.LONG,
        );
    }

    protected async changeOfflineComment(comment: OfflineCommentRow): Promise<void> {
        // A sync may have sent the comment since it was drawn. Without this check, its text would
        // return to the field and could be sent a second time.
        if (!(await this.tellIfSent(comment))) {
            await this.returnToField(comment);
        }
    }

    /** Puts a comment back into the field that the site doesn't have. */
    protected async returnToField(comment: OfflineCommentRow): Promise<void> {
        // The comment goes above what is already in the field: "Hi" and "there" become
        // "Hi\nthere". An empty side is dropped, so no stray line break is left.
        this.draft.change([comment.content, this.draft.text].filter(Boolean).join('\n'));
        this.draft.save();
        this.element.querySelector<HTMLElement>('core-send-message-form textarea')?.focus();
        // The row goes only after the draft has the text. The other way round, an error in between
        // would lose the words.
        await CoreCommentsOffline.removeComment(comment.id, this.siteId);
        await this.list.loadWaiting();
    }

    protected async deleteOfflineComment(comment: OfflineCommentRow): Promise<void> {
        const isWanted = await this.confirmDelete(this.me.fullname, comment.lastmodified);

        // Asked after the confirmation, since the comment may be sent while the dialog is open.
        if (isWanted && !(await this.tellIfSent(comment))) {
            await CoreCommentsOffline.removeComment(comment.id, this.siteId);
            await this.list.loadWaiting();
            void CoreDomUtils.showToast('core.comments.eventcommentdeleted', true, ToastDuration.LONG);
        }
    }

    protected async undoDeleteComment({ id }: CommentEntry): Promise<void> {
        // The stored wish goes first. If that fails, the id stays in deletedIds and the list still
        // shows what is stored.
        await CoreCommentsOffline.undoDeleteComment(id, this.siteId);
        this.list.deletedIds.delete(id);
    }

    protected toggleDelete(): void {
        this.showDelete = !this.showDelete;
    }

    /**
     * Throws without a current site or when a required parameter is missing, and ngOnInit then
     * leaves the page. Only the area, the title and the course may be absent.
     */
    private readParams(): void {
        const site = CoreSites.getRequiredCurrentSite();
        const { userid = 0, fullname = '', userpictureurl = '' } = site.getInfo() ?? {};

        this.siteId = site.getId();
        this.me = { id: userid, fullname, picture: userpictureurl };
        this.item = {
            contextlevel: CoreNavigator.getRequiredRouteParam('contextLevel'),
            instanceid: CoreNavigator.getRequiredRouteNumberParam('instanceId'),
            component: CoreNavigator.getRequiredRouteParam('componentName'),
            itemid: CoreNavigator.getRequiredRouteNumberParam('itemId'),
            area: CoreNavigator.getRouteParam('area') ?? '',
        };
        // List and draft depend on the item and the site id, so both have to be set above.
        this.list = new CommentList(this.item, this.siteId);
        this.draft = this.findDraft();
        this.contextLevel = this.item.contextlevel;
        this.instanceId = this.item.instanceid;
        this.title = CoreNavigator.getRouteParam('title') || Translate.instant('core.comments.comments');
        this.courseId = CoreNavigator.getRouteNumberParam('courseId');
    }

    /** Both share it, or one would replace what was written on the other. */
    private findDraft(): TextDraft {
        const { contextlevel, instanceid, component, itemid, area } = this.item;
        // Pages of another site are passed over even if their sync id is equal, because the same
        // ids may stand for something else there. Without a match, a new draft is made whose key
        // holds all five parts of the item.
        const page = [...openPages].find(({ siteId, syncId }) => siteId === this.siteId && syncId === this.syncId);

        return (
            page?.draft ??
            new TextDraft([contextlevel, instanceid, 'comment', { component, itemid, area }], this.siteId)
        );
    }

    protected get syncId(): string {
        return CoreCommentsSync.getSyncId(this.item);
    }

    /**
     * Reads without touching what the page shows: the result is a function that applies everything
     * in one go when the loader calls it.
     */
    private async readComments(options: LoadOptions): Promise<ShowContent> {
        // The sync comes before the reading, so that comments which were waiting can already be
        // part of the list that is read. It is started by each reading, as the call stands among
        // the arguments.
        await syncFirst(CoreCommentsSync.syncComments(this.item, this.siteId), options);
        // Neither awaited nor allowed to fail the reading, since warnings are only an extra to the
        // list.
        void ignoreErrors(CoreCommentsSync.tellWarnings(this.syncId, this.siteId));

        const isWritingAvailable = await CoreComments.isAddCommentsAvailable(this.siteId);
        const show = await readList(this.list, {}, options).catch(error => {
            // For comments on assignments, an error that won't pass by itself is replaced by a
            // notice that comments don't work there. Passing trouble, and any error of other
            // components, goes on unchanged.
            throw this.item.component === ASSIGNMENT_COMMENTS_COMPONENT && !isPassingTrouble(error)
                ? new CoreErrorWithOptions(
                      Translate.instant('core.comments.commentsnotworking'),
                      Translate.instant('core.notice'),
                  )
                : error;
        });

        return () => {
            this.isWritingAvailable = isWritingAvailable;
            show?.();
            // A quiet load leaves the user at the place where they are reading, unless nothing was
            // loaded before.
            if (!options.isQuiet || !this.loader.isLoaded) {
                void this.scrollToNewest();
            }
        };
    }

    /** A comment on its way can't be taken back. Then it is shown as the site has it. */
    private async tellIfSent({ id }: OfflineCommentRow): Promise<boolean> {
        // Lets a running sync finish first, or the row might be found just while its comment is
        // being sent. The row then decides: if it is still there, the caller may change or remove
        // it.
        await waitBriefly(CoreCommentsSync.waitForSync(this.syncId, this.siteId), CoreSites.getCurrentSite());
        if (await CoreCommentsOffline.hasComment(id, this.siteId)) {
            return false;
        }

        void CoreDomUtils.showToast('core.contenteditingsynced', true, ToastDuration.LONG);
        await this.loader.load({ isQuiet: true });

        return true;
    }

    private confirmDelete(user: string, seconds: number): Promise<boolean> {
        // Comments carry their time in seconds, the date function takes milliseconds: 1700000000
        // becomes 1700000000000.
        const time = CoreTimeUtils.userDate(seconds * 1000, 'core.strftimerecentfull');

        // Sites that reword the text use the names below "$a".
        const names = { user, time, $a: { user, time } };

        // Turns the dialog's promise into true or false, so callers need no catch for a user who
        // cancels.
        return promiseWorks(CoreDomUtils.showDeleteConfirm('core.comments.deletecommentbyon', names));
    }

    /**
     * Tells a difference, 1 or -1, and no total, so whoever listens has to add it to the number
     * they have.
     */
    private tellCountChange(countChange: number): void {
        const { contextlevel, instanceid, component, itemid, area } = this.item;

        CoreEvents.trigger(
            'core_comments_count_changed',
            { contextLevel: contextlevel, instanceId: instanceid, component, itemId: itemid, area, countChange },
            this.siteId,
        );
    }

    /** What is new is drawn first, and texts grow a little later. */
    private async scrollToNewest(): Promise<void> {
        // The delays add up: it scrolls at once, then about 100 and 400 milliseconds after the
        // start. The content may still be missing, and is then passed over.
        for (const delay of [0, 100, 300]) {
            await wait(delay);
            await this.content?.scrollToBottom();
        }
    }
}
