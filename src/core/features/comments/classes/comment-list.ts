import type { PagedList, ShowContent } from '@core/classes/loader/loader';
import { CoreUser } from '@core/features/user/services/user';
import { ignoreErrors } from '@core/utils/promises';
import { CoreComments } from '../services/comments';
import { CoreCommentsOffline } from '../services/comments-offline';
import type { OfflineCommentRow } from '../services/database/comments';
import type { CommentEntry, CommentItem, CommentsListAnswer } from '../services/types';

/** The comments on something, the newest last, for a `CoreLoader`. The site gives them in pages, the newest first. */
export class CommentList implements PagedList<object> {
    onSite: CommentEntry[] = [];

    /** The user's comments that the site doesn't have yet. */
    waiting: OfflineCommentRow[] = [];

    /** Comments that the site still has, though the user has deleted them. */
    deletedIds = new Set<number>();

    canPost = false;
    completed = true;

    /** The oldest page that is shown. */
    private page = 0;

    constructor(
        private readonly item: CommentItem,
        private readonly siteId: string,
    ) {}

    get items(): unknown[] {
        return [...this.onSite, ...this.waiting];
    }

    /** Whether a comment or a deletion waits to be sent. */
    get hasOffline(): boolean {
        return this.waiting.length > 0 || this.deletedIds.size > 0;
    }

    reload(): Promise<ShowContent> {
        return this.readAnew(0);
    }

    renew(): Promise<ShowContent> {
        return this.readAnew(this.page);
    }

    async load(): Promise<ShowContent> {
        // Comments may have come or gone since: then the page that is known has others now.
        await ignoreErrors(CoreComments.invalidateItem(this.item, this.siteId));
        const [known, older] = await Promise.all([this.readPage(this.page), this.readPage(this.page + 1)]);

        return () => {
            this.page++;
            this.show([...this.onSite, ...known.comments, ...older.comments], older);
        };
    }

    async loadWaiting(): Promise<void> {
        (await this.readWaiting())();
    }

    remove(id: number): void {
        this.onSite = this.onSite.filter(comment => comment.id !== id);
    }

    private async readAnew(lastPage: number): Promise<ShowContent> {
        const [showWaiting, ...answers] = await Promise.all([
            this.readWaiting(),
            ...Array.from({ length: lastPage + 1 }, (_, page) => this.readPage(page)),
        ]);

        return () => {
            showWaiting();
            this.page = lastPage;
            this.canPost = !!answers[0].canpost;
            this.show(
                answers.flatMap(({ comments }) => comments),
                answers[lastPage],
            );
        };
    }

    private async readWaiting(): Promise<ShowContent> {
        const [waiting, deleted] = await Promise.all([
            ignoreErrors(CoreCommentsOffline.getComments(this.item, this.siteId), []),
            ignoreErrors(CoreCommentsOffline.getDeletedComments(this.item, this.siteId), []),
        ]);

        return () => {
            this.waiting = waiting;
            this.deletedIds = new Set(deleted.map(({ commentid }) => commentid));
        };
    }

    private readPage(page: number): Promise<CommentsListAnswer> {
        const { contextlevel, instanceid, component, itemid, area } = this.item;

        return CoreComments.getComments(contextlevel, instanceid, component, itemid, area, page, this.siteId);
    }

    /** @param last The answer with the oldest of them. */
    private show(comments: CommentEntry[], last: CommentsListAnswer): void {
        const byId = new Map(comments.map(comment => [comment.id, comment]));

        this.onSite = [...byId.values()].sort((a, b) => a.timecreated - b.timecreated || a.id - b.id);
        this.completed =
            !last.comments.length ||
            (last.count === undefined
                ? last.comments.length < CoreComments.getPageSize(this.siteId)
                : this.onSite.length >= last.count);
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
}
