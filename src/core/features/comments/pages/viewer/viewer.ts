import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSendMessageFormComponent } from '@core/components/send-message-form/send-message-form';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { ASSIGNMENT_COMMENTS_COMPONENT } from '@core/site-protocol/comments';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreComments } from '../../services/comments';
import { CoreCommentsOffline } from '../../services/comments-offline';
import { CoreCommentsSync } from '../../services/comments-sync';
import type { OfflineCommentRow } from '../../services/database/comments';
import type { CommentEntry, CommentItem, CommentsListAnswer } from '../../services/types';

/** The comments on something, the newest at the end, and the line in which the next one is written. */
@Component({
    selector: 'page-core-comments-viewer',
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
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

    protected comments: CommentEntry[] = [];
    protected commentsLoaded = false;
    protected canLoadMore = false;
    protected loadMoreError = false;

    protected canAddComments = false;
    protected showDelete = false;
    protected sending = false;

    /** The user's comments that the site doesn't have yet. */
    protected offlineComments: OfflineCommentRow[] = [];
    protected readonly sync = CoreCommentsSync.instance;

    /** Comments that the site still has, though the user has deleted them. */
    protected deletedIds = new Set<number>();
    protected me = { id: 0, fullname: '', picture: '' };

    /** What stands in the form. */
    protected draft!: TextDraft;

    private item!: CommentItem;
    private siteId = '';

    /** The oldest page that is shown. */
    private page = 0;
    private isWritingAvailable = false;
    private listener?: ListenerHandle;

    /** Counts loads of the whole list: only the newest one shows what it has read. */
    private load = 0;

    protected get canDeleteComments(): boolean {
        return this.isWritingAvailable && this.comments.some(comment => comment.delete);
    }

    async ngOnInit(): Promise<void> {
        try {
            this.readParams();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.listener = CoreEvents.on(
            'core_comments_autom_synced',
            ({ syncId }) => syncId === CoreCommentsSync.getSyncId(this.item) && void this.reload(),
            this.siteId,
        );
        await this.draft.load();
        this.isWritingAvailable = await CoreComments.isAddCommentsAvailable(this.siteId);
        await this.sendWaiting(false);
        await this.reload();
    }

    ngOnDestroy(): void {
        this.listener?.off();
        this.draft?.save();
        this.load++;
    }

    protected async refreshComments(showErrors: boolean, refresher?: HTMLIonRefresherElement): Promise<void> {
        await this.sendWaiting(showErrors);
        await ignoreErrors(CoreComments.invalidateItem(this.item, this.siteId));
        await this.reload();
        void refresher?.complete();
    }

    /** Loads the next older page. */
    protected async loadPrevious(complete: () => void): Promise<void> {
        const { load } = this;

        this.loadMoreError = false;
        try {
            // Comments may have come or gone since: then the page that is known has others now.
            await ignoreErrors(CoreComments.invalidateItem(this.item, this.siteId));
            const [known, older] = await Promise.all([this.readPage(this.page), this.readPage(this.page + 1)]);

            if (load === this.load) {
                this.page++;
                this.show([...this.comments, ...known.comments, ...older.comments], older);
            }
        } catch (error) {
            this.loadMoreError = true;
            this.showLoadError(error);
        } finally {
            complete();
        }
    }

    protected async addComment(text: string): Promise<void> {
        const modal = CoreDomUtils.showModalLoading('core.sending', true);

        this.sending = true;
        try {
            const isOnSite = await CoreComments.addComment(text, this.item, this.siteId);

            if (isOnSite) {
                this.tellCountChange(1);
            }
            await (isOnSite ? this.reload() : this.loadOfflineData());
            void CoreDomUtils.showToast(
                isOnSite ? 'core.comments.eventcommentcreated' : 'core.savedoffline',
                true,
                ToastDuration.LONG,
            );
        } catch (error) {
            this.draft.change(text);
            this.draft.save();
            void CoreDomUtils.showErrorModal(error);
            await this.loadOfflineData();
        } finally {
            this.sending = false;
            await (await modal).dismiss();
            void this.scrollToNewest();
        }
    }

    protected async deleteComment(comment: CommentEntry): Promise<void> {
        if (!(await this.confirmDelete(comment.fullname, comment.timecreated))) {
            return;
        }

        const isOnSite = await CoreComments.deleteComment(comment.id, this.item, this.siteId);

        this.showDelete = false;
        if (isOnSite) {
            this.comments = this.comments.filter(({ id }) => id !== comment.id);
            this.tellCountChange(-1);
        } else {
            this.deletedIds.add(comment.id);
        }
        void CoreDomUtils.showToast(
            isOnSite ? 'core.comments.eventcommentdeleted' : 'core.savedoffline',
            true,
            ToastDuration.LONG,
        );
    }

    /** Puts a comment back into the field that the site doesn't have. */
    protected async changeOfflineComment(comment: OfflineCommentRow): Promise<void> {
        this.draft.change([comment.content, this.draft.text].filter(Boolean).join('\n'));
        this.draft.save();
        await CoreCommentsOffline.removeComment(comment.id, this.siteId);
        await this.loadOfflineData();
    }

    protected async deleteOfflineComment({ id, lastmodified }: OfflineCommentRow): Promise<void> {
        if (await this.confirmDelete(this.me.fullname, lastmodified)) {
            await CoreCommentsOffline.removeComment(id, this.siteId);
            await this.loadOfflineData();
            void CoreDomUtils.showToast('core.comments.eventcommentdeleted', true, ToastDuration.LONG);
        }
    }

    protected async undoDeleteComment({ id }: CommentEntry): Promise<void> {
        await CoreCommentsOffline.undoDeleteComment(id, this.siteId);
        this.deletedIds.delete(id);
    }

    protected toggleDelete(): void {
        this.showDelete = !this.showDelete;
    }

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
        const { contextlevel, instanceid, component, itemid, area } = this.item;
        this.draft = new TextDraft([contextlevel, instanceid, 'comment', { component, itemid, area }], this.siteId);
        this.contextLevel = this.item.contextlevel;
        this.instanceId = this.item.instanceid;
        this.title = CoreNavigator.getRouteParam('title') || Translate.instant('core.comments.comments');
        this.courseId = CoreNavigator.getRouteNumberParam('courseId');
    }

    protected get syncId(): string {
        return CoreCommentsSync.getSyncId(this.item);
    }

    private async reload(): Promise<void> {
        const load = ++this.load;

        void ignoreErrors(CoreCommentsSync.tellWarnings(CoreCommentsSync.getSyncId(this.item), this.siteId));
        this.loadMoreError = false;
        try {
            const [answer] = await Promise.all([this.readPage(0), this.loadOfflineData()]);

            if (load === this.load) {
                this.page = 0;
                this.canAddComments = this.isWritingAvailable && !!answer.canpost;
                this.show(answer.comments, answer);
            }
        } catch (error) {
            if (load === this.load) {
                this.loadMoreError = true;
                this.showLoadError(error);
            }
        } finally {
            if (load === this.load) {
                this.commentsLoaded = true;
                void this.scrollToNewest();
            }
        }
    }

    private readPage(page: number): Promise<CommentsListAnswer> {
        const { contextlevel, instanceid, component, itemid, area } = this.item;

        return CoreComments.getComments(contextlevel, instanceid, component, itemid, area, page, this.siteId);
    }

    /** @param last The answer with the oldest of them. */
    private show(comments: CommentEntry[], last: CommentsListAnswer): void {
        const byId = new Map(comments.map(comment => [comment.id, comment]));

        this.comments = [...byId.values()].sort((a, b) => a.timecreated - b.timecreated || a.id - b.id);
        this.canLoadMore =
            last.comments.length > 0 &&
            (last.count === undefined
                ? last.comments.length >= CoreComments.getPageSize(this.siteId)
                : this.comments.length < last.count);
        void Promise.all(last.comments.map(comment => this.loadProfile(comment)));
    }

    /** The site may send a name and picture that the app has newer. */
    private async loadProfile(comment: CommentEntry): Promise<void> {
        const profile =
            comment.userid && (await ignoreErrors(CoreUser.getProfile(comment.userid, undefined, true, this.siteId)));

        if (profile) {
            comment.fullname = profile.fullname;
            comment.profileimageurl = profile.profileimageurl;
        }
    }

    private async loadOfflineData(): Promise<void> {
        const [waiting, deleted] = await Promise.all([
            ignoreErrors(CoreCommentsOffline.getComments(this.item, this.siteId), []),
            ignoreErrors(CoreCommentsOffline.getDeletedComments(this.item, this.siteId), []),
        ]);

        this.offlineComments = waiting;
        this.deletedIds = new Set(deleted.map(({ commentid }) => commentid));
    }

    private async sendWaiting(showErrors: boolean): Promise<void> {
        try {
            const sync = CoreCommentsSync.syncComments(this.item, this.siteId);
            await (showErrors ? sync : waitBriefly(sync, CoreSites.getCurrentSite()));
        } catch (error) {
            if (showErrors) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
            }
        }
    }

    private showLoadError(error: unknown): void {
        if (this.item.component === ASSIGNMENT_COMMENTS_COMPONENT) {
            void CoreDomUtils.showAlertTranslated('core.notice', 'core.comments.commentsnotworking');
        } else {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
        }
    }

    private confirmDelete(user: string, seconds: number): Promise<boolean> {
        const time = CoreTimeUtils.userDate(seconds * 1000, 'core.strftimerecentfull');

        return promiseWorks(CoreDomUtils.showDeleteConfirm('core.comments.deletecommentbyon', { user, time }));
    }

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
        const { load } = this;

        for (const delay of [0, 100, 300]) {
            await wait(delay);
            if (load !== this.load) {
                return;
            }
            await this.content?.scrollToBottom();
        }
    }
}
