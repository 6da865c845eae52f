/*
 * Lists blog entries page by page, chosen by the ids in the route. `readParams`, handed to the
 * loader on init, turns the route's params into a filter, a title and a context for comments. The
 * `entries` pages are read with that filter, narrowed to the current user if the toggle says so,
 * and each entry gets its author's profile before it is shown. Refreshing and logging work from
 * the same filter, so it has to be set before any of them runs.
 */
import { Component, inject, type OnInit, type QueryList, ViewChildren } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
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
import { CoreUrlUtils } from '@core/services/utils/url';
import { BLOG_COMMENTS, type BlogPublishState, EXTERNAL_BLOG } from '@core/site-protocol/blog';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { AddonBlog, AddonBlogProvider } from '../../services/blog';
import type { BlogEntriesFilter, BlogEntry } from '../../services/types';

/**
 * Language keys that tell who can read an entry. The `Record` type demands a text for each publish
 * state, so a new state without one is a type error.
 */
const READERS: Record<BlogPublishState, string> = {
    draft: 'addon.blog.publishtonoone',
    site: 'addon.blog.publishtosite',
    public: 'addon.blog.publishtoworld',
};

/**
 * `author` isn't part of what `getEntries` is typed to return: `loadAuthor` fills it in
 * afterwards, and it stays empty if the profile can't be read.
 */
type ShownEntry = BlogEntry & { author?: { fullname: string; profileimageurl?: string } };

/** The blog of the site, or the entries of a person, a course, an activity, a group or a tag. */
@Component({
    selector: 'page-addon-blog-entries',
    imports: [
        CoreCommentsCommentsComponent,
        CoreFileComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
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
export class AddonBlogEntriesPage implements OnInit {
    @ViewChildren(CoreCommentsCommentsComponent) protected comments?: QueryList<CoreCommentsCommentsComponent>;

    /** Language key. */
    title = '';
    /**
     * Holds just the ids that the route gave, without empty ones; an empty object means the whole
     * site's blog.
     */
    filter: BlogEntriesFilter = {};

    /** The newest first. */
    protected readonly entries = new CorePages<ShownEntry, { onlyMyEntries: boolean }>(
        async (page, { onlyMyEntries }) => {
            // Copies the filter instead of changing it, so that switching the toggle off brings
            // back the route's own choice.
            const filter = onlyMyEntries ? { ...this.filter, userid: this.currentUserId } : this.filter;
            const { entries, totalentries } = await AddonBlog.getEntries(filter, page);
            // The page waits for all its authors, which are read side by side.
            await Promise.all(entries.map(loadAuthor));

            // Pages count from 0, so `page + 1` pages have been read by now. With 10 entries a
            // page and 25 in total, page 1 gives 20 < 25 and more follow, while page 2 gives 30
            // and ends the list. Exactly 20 entries end at page 1, without a request for an empty
            // page.
            return { items: entries, hasMoreItems: (page + 1) * AddonBlogProvider.ENTRIES_PER_PAGE < totalentries };
        },
        ({ id }) => id,
    );
    protected readonly loader = new CoreLoader({
        list: this.entries,
        choice: { onlyMyEntries: false },
        forget: () => this.forgetEntries(),
        errorText: 'addon.blog.errorloadentries',
        logView: () => this.logView(),
    });
    showMyEntriesToggle = false;
    commentsEnabled = false;
    tagsEnabled = false;
    contextLevel: 'system' | 'course' | 'user' = 'system';
    contextInstanceId = 0;

    readonly component = AddonBlogProvider.COMPONENT;
    readonly commentsArea = BLOG_COMMENTS.area;
    readonly currentUserId = CoreSites.getCurrentSiteUserId();
    readonly siteHomeId = CoreSites.getCurrentSiteHomeId();

    protected readonly readers = READERS;
    /**
     * Must stay above `isCourseTab`: fields are initialised in the order they are written, and
     * that one reads the route.
     */
    private readonly route = inject(ActivatedRoute);

    /** A course has a header already. */
    protected readonly isCourseTab = !!this.route.snapshot.data['isCourseTab'];

    ngOnInit(): void {
        this.commentsEnabled = !CoreComments.areCommentsDisabledInSite();
        this.tagsEnabled = CoreTag.areTagsAvailableInSite();
        if (!this.isCourseTab) {
            new CoreMainMenuDeepLinkManager().treatLink();
        }

        // Passed as a function, not called here, so that the loader decides when the params are
        // read.
        this.loader.follow(() => this.readParams());
    }

    private async forgetEntries(): Promise<void> {
        const { filter, currentUserId } = this;

        // Not waited for, and failures are ignored: comments that can't be refreshed neither delay
        // nor break the refresh of the entries.
        this.comments?.forEach(comments => void ignoreErrors(comments.doRefresh()));
        // The user's own entries are stored under another key, because `userid` is part of it, so
        // they have to be invalidated separately. Without the toggle that list can't have been
        // chosen here, and the second item is merely false.
        await allPromises([
            AddonBlog.invalidateEntries(filter),
            this.showMyEntriesToggle && AddonBlog.invalidateEntries({ ...filter, userid: currentUserId }),
        ]);
    }

    /**
     * Sets everything that depends on the params anew, the toggle's choice included, so that
     * nothing is left over from an earlier call.
     */
    private readParams(): void {
        // A param of 0 becomes undefined too, as if it had not been given.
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

        // Dropping the empty values lets the next line tell a filtered list from the whole blog by
        // counting keys.
        this.filter = Object.fromEntries(Object.entries(filter).filter(([, value]) => value));
        this.title = Object.keys(this.filter).length ? 'addon.blog.blogentries' : 'addon.blog.siteblogheading';
        // With a chosen user, the toggle would replace that `userid` by the current user's; with a
        // single entry there is nothing to narrow.
        this.showMyEntriesToggle = !userId && !entryId;
        this.loader.choice.onlyMyEntries = false;

        // The user's context applies only if neither a course nor an activity is given. For
        // example, `userId` 5 alone gives user 5, but together with `courseId` 3 it gives course
        // 3. The site home counts as no course, so its id leads to the system context, as does an
        // activity without a course.
        if (userId && !courseId && !cmId) {
            [this.contextLevel, this.contextInstanceId] = ['user', userId];
        } else if (courseId && courseId !== this.siteHomeId) {
            [this.contextLevel, this.contextInstanceId] = ['course', courseId];
        } else {
            [this.contextLevel, this.contextInstanceId] = ['system', 0];
        }
    }

    private async logView(): Promise<void> {
        const { title, filter } = this;
        // The blog's web address calls the activity `modid`, the name that the index link handler
        // reads as well; the other ids keep their names.
        const { cmid, ...others } = filter;

        // Errors are ignored so that the analytics event is sent even if the site couldn't record
        // the view.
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
        // Only entries with the external module carry an address in `uniquehash`; for others there
        // is no link to offer.
        return module === EXTERNAL_BLOG ? uniquehash : undefined;
    }
}

/**
 * Changes the entry in place. Ignoring errors matters here: one profile that fails would otherwise
 * reject the `Promise.all` of the caller, and the whole page of entries with it.
 */
async function loadAuthor(entry: ShownEntry): Promise<void> {
    entry.author = await ignoreErrors(CoreUser.getProfile(entry.userid, entry.courseid, true));
}
