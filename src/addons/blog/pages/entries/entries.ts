import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { distinctUntilChanged, type Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreCommentsCommentsComponent } from '@core/features/comments/components/comments/comments';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreTagListComponent } from '@core/features/tag/components/tag-list/tag-list';
import { CoreTag } from '@core/features/tag/services/tag';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreTime } from '@core/singletons/time';
import { BLOG_COMMENTS, type BlogPublishState, EXTERNAL_BLOG } from '@core/site-protocol/blog';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { AddonBlog, AddonBlogProvider } from '../../services/blog';
import type { BlogEntriesFilter, BlogEntry } from '../../services/types';

const READERS: Record<BlogPublishState, string> = {
    draft: 'addon.blog.publishtonoone',
    site: 'addon.blog.publishtosite',
    public: 'addon.blog.publishtoworld',
};

type ShownEntry = BlogEntry & { author?: { fullname: string; profileimageurl?: string } };

/** The blog of the site, or the entries of a person, a course, an activity, a group or a tag. */
@Component({
    selector: 'page-addon-blog-entries',
    imports: [
        CoreCommentsCommentsComponent,
        CoreEmptyBoxComponent,
        CoreFileComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLinkDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreMainMenuUserButtonComponent,
        CoreTagListComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './entries.html',
    styleUrl: './entries.scss',
})
export class AddonBlogEntriesPage implements OnDestroy, OnInit {
    /** Language key. */
    title = '';
    filter: BlogEntriesFilter = {};

    /** Pages that were read of everybody's entries, and of the user's own. */
    pageLoaded = 0;
    userPageLoaded = 0;
    canLoadMoreEntries = false;
    canLoadMoreUserEntries = true;

    /** That of what is shown. */
    canLoadMore = false;
    loadMoreError = false;
    loaded = false;

    /** All that were read, the newest first. */
    entries: ShownEntry[] = [];
    showMyEntriesToggle = false;
    onlyMyEntries = false;
    commentsEnabled = false;
    tagsEnabled = false;
    contextLevel: 'system' | 'course' | 'user' = 'system';
    contextInstanceId = 0;

    readonly component = AddonBlogProvider.COMPONENT;
    readonly commentsArea = BLOG_COMMENTS.area;
    readonly currentUserId = CoreSites.getCurrentSiteUserId();
    readonly siteHomeId = CoreSites.getCurrentSiteHomeId();

    protected readonly readers = READERS;
    private readonly route = inject(ActivatedRoute);

    /** A course has a header already. */
    protected readonly isCourseTab = !!this.route.snapshot.data['isCourseTab'];
    private subscription?: Subscription;

    /** Counts what was asked for: the answers to older questions are not shown. */
    private question = 0;
    private logView = CoreTime.once(() => this.performLogView());

    protected get shownEntries(): ShownEntry[] {
        return this.onlyMyEntries ? this.entries.filter(({ userid }) => userid === this.currentUserId) : this.entries;
    }

    ngOnInit(): void {
        this.commentsEnabled = !CoreComments.areCommentsDisabledInSite();
        this.tagsEnabled = CoreTag.areTagsAvailableInSite();
        if (!this.isCourseTab) {
            new CoreMainMenuDeepLinkManager().treatLink();
        }

        // The router keeps an open page whose path stays the same.
        this.subscription = this.route.queryParams
            .pipe(distinctUntilChanged((before, after) => JSON.stringify(before) === JSON.stringify(after)))
            .subscribe(() => this.show());
    }

    ngOnDestroy(): void {
        this.question++;
        this.subscription?.unsubscribe();
    }

    async onlyMyEntriesToggleChanged(onlyMyEntries: boolean): Promise<void> {
        this.question++;
        this.loadMoreError = false;
        this.canLoadMore = onlyMyEntries ? this.canLoadMoreUserEntries : this.canLoadMoreEntries;

        if (!onlyMyEntries) {
            delete this.filter.userid;

            return;
        }

        const count = this.shownEntries.length;
        this.userPageLoaded = Math.floor(count / AddonBlogProvider.ENTRIES_PER_PAGE);
        this.filter.userid = this.currentUserId;

        if (!count && this.canLoadMoreUserEntries) {
            this.loaded = false;
            await this.fetchEntries();
        }
    }

    async loadMore(complete: () => void): Promise<void> {
        await this.fetchEntries();
        complete();
    }

    async refresh(refresher?: HTMLIonRefresherElement): Promise<void> {
        const { component, commentsArea, filter, currentUserId } = this;

        await ignoreErrors(
            allPromises([
                ...this.entries.map(({ id, userid }) =>
                    CoreComments.invalidateCommentsData('user', userid, component, id, commentsArea),
                ),
                AddonBlog.invalidateEntries(filter),
                this.showMyEntriesToggle && AddonBlog.invalidateEntries({ ...filter, userid: currentUserId }),
            ]),
        );
        await this.fetchEntries(true);
        void refresher?.complete();
    }

    /** Shows what the page was opened for. */
    private async show(): Promise<void> {
        const readParam = (name: string): number | undefined =>
            CoreNavigator.getRouteNumberParam(name, { route: this.route }) || undefined;
        const userId = readParam('userId');
        const courseId = readParam('courseId');
        const cmId = readParam('cmId');
        const entryId = readParam('entryId');
        const filter = {
            userid: userId,
            courseid: courseId,
            cmid: cmId,
            entryid: entryId,
            groupid: readParam('groupId'),
            tagid: readParam('tagId'),
        };

        this.filter = Object.fromEntries(Object.entries(filter).filter(([, value]) => value));
        this.title = Object.keys(this.filter).length ? 'addon.blog.blogentries' : 'addon.blog.siteblogheading';
        this.showMyEntriesToggle = !userId && !entryId;
        this.onlyMyEntries = false;

        if (userId && !courseId && !cmId) {
            [this.contextLevel, this.contextInstanceId] = ['user', userId];
        } else if (courseId && courseId !== this.siteHomeId) {
            [this.contextLevel, this.contextInstanceId] = ['course', courseId];
        } else {
            [this.contextLevel, this.contextInstanceId] = ['system', 0];
        }

        this.entries = [];
        this.loaded = false;
        this.logView = CoreTime.once(() => this.performLogView());
        await this.fetchEntries(true);
    }

    private async fetchEntries(refresh = false): Promise<void> {
        const question = ++this.question;
        const { onlyMyEntries } = this;
        const page = refresh ? 0 : onlyMyEntries ? this.userPageLoaded : this.pageLoaded;
        this.loadMoreError = false;

        try {
            const { entries, totalentries } = await AddonBlog.getEntries(this.filter, page);
            await Promise.all(entries.map(loadAuthor));
            if (question !== this.question) {
                return;
            }

            if (refresh) {
                this.entries = [];
                this.pageLoaded = this.userPageLoaded = 0;
                this.canLoadMoreEntries = this.canLoadMoreUserEntries = true;
            }

            // The user's own come in both ways.
            const byId = new Map([...this.entries, ...entries].map(entry => [entry.id, entry]));
            this.entries = [...byId.values()].sort((a, b) => b.created - a.created || b.id - a.id);

            const canLoadMore = (page + 1) * AddonBlogProvider.ENTRIES_PER_PAGE < totalentries;
            if (onlyMyEntries) {
                this.userPageLoaded = page + 1;
                this.canLoadMoreUserEntries = canLoadMore;
            } else {
                this.pageLoaded = page + 1;
                this.canLoadMoreEntries = canLoadMore;
                // Whoever has read all has read the own ones.
                this.canLoadMoreUserEntries &&= canLoadMore;
            }
            this.canLoadMore = canLoadMore;
            this.logView();
        } catch (error) {
            if (question !== this.question) {
                return;
            }

            this.loadMoreError = true;
            void CoreDomUtils.showErrorModalDefault(error, 'addon.blog.errorloadentries', true);
        }

        this.loaded = true;
    }

    private async performLogView(): Promise<void> {
        const { title, filter } = this;
        const { cmid, ...others } = filter;

        await ignoreErrors(AddonBlog.logView(filter));
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_blog_view_entries',
            name: title,
            data: { ...filter, category: 'blog' },
            url: CoreUrlUtils.addParamsToUrl('/blog/index.php', { ...others, modid: cmid }),
        });
    }

    /** Where an entry was published first, if not here. */
    protected getOriginalUrl({ module, uniquehash }: BlogEntry): string | undefined {
        return module === EXTERNAL_BLOG ? uniquehash : undefined;
    }
}

async function loadAuthor(entry: ShownEntry): Promise<void> {
    entry.author = await ignoreErrors(CoreUser.getProfile(entry.userid, entry.courseid, true));
}
