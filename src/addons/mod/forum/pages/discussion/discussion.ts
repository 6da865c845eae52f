import { Component, ElementRef, inject, type OnDestroy, type OnInit } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import type { RatingInfo } from '@core/features/rating/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { FORUM_DISPLAY_MODE_PREFERENCE, FORUM_DISPLAY_MODES } from '@core/site-protocol/forum';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { hasDiscussionMenu, openDiscussionMenu } from '../../classes/discussion-actions';
import { AddonModForumDiscussionsSource, AddonModForumDiscussionsSwipeManager } from '../../classes/discussions-source';
import { arrangePosts, type PostsOrder, type ShownPost, sortPosts } from '../../classes/thread';
import { AddonModForumPostComponent } from '../../components/post/post';
import { getAvailabilityMessage } from '../../services/availability';
import { AddonModForum } from '../../services/forum';
import type { ForumAccessInformation, ForumDiscussionRecord, ForumPostRecord, ForumRecord } from '../../services/types';

/** Where the device keeps the order that the user has chosen here. */
const ORDER_SETTING = 'AddonModForumDiscussionSort';

const ORDERS: { value: PostsOrder; label: string }[] = [
    { value: 'nested', label: 'addon.mod_forum.modenested' },
    { value: 'flat-oldest', label: 'addon.mod_forum.modeflatoldestfirst' },
    { value: 'flat-newest', label: 'addon.mod_forum.modeflatnewestfirst' },
];

/** How many posts are drawn before the page shows, and how many with each further step. */
const FIRST_POSTS = 12;
const MORE_POSTS = 25;

/** A discussion with its posts. */
@Component({
    selector: 'page-addon-mod-forum-discussion',
    imports: [
        AddonModForumPostComponent,
        CoreComboboxComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreSwipeNavigationDirective,
        FORM_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './discussion.html',
    styleUrl: './discussion.scss',
})
export class AddonModForumDiscussionPage implements OnInit, OnDestroy {
    protected readonly orders = ORDERS;
    protected order: PostsOrder = 'nested';

    protected courseId!: number;
    protected cmId!: number;
    protected forum?: ForumRecord;
    protected discussion?: ForumDiscussionRecord;
    protected startingPost?: ForumPostRecord;
    protected ratingInfo?: RatingInfo;
    protected shownPosts: ShownPost[] = [];
    protected loaded = false;
    protected canPin = false;
    protected availabilityMessage?: string;
    protected showQAMessage = false;

    /** The post that the user came for. */
    protected postId?: number;
    protected discussions?: AddonModForumDiscussionsSwipeManager;

    private discussionId!: number;
    private siteId = '';
    private posts: ForumPostRecord[] = [];

    /** The newest load counts, and none after the page was closed. */
    private load = 0;
    private listener?: ListenerHandle;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly logAnalytics = CoreTime.once((subject: string) => this.performLogAnalytics(subject));

    protected get hasMenu(): boolean {
        return !!this.discussion && hasDiscussionMenu(this.discussion, this.canPin);
    }

    async ngOnInit(): Promise<void> {
        try {
            this.siteId = CoreSites.getRequiredCurrentSite().getId();
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.discussionId = CoreNavigator.getRequiredRouteNumberParam('discussionId');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        const parentId = CoreNavigator.getRouteNumberParam('parent');
        this.postId = CoreNavigator.getRouteNumberParam('postId') ?? parentId;
        this.discussion = CoreNavigator.getRouteParam<ForumDiscussionRecord>('discussion');
        this.order = parentId ? 'nested' : await this.readOrder();
        this.listener = CoreEvents.on(
            'addon_mod_forum_change_discussion_status',
            ({ discussionId, deleted }) => discussionId === this.discussionId && deleted && void this.fetch(),
            this.siteId,
        );
        this.discussions = new AddonModForumDiscussionsSwipeManager(
            CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModForumDiscussionsSource, [
                this.courseId,
                this.cmId,
            ]),
        );
        void this.discussions.start();

        await this.fetch();
        if (this.postId) {
            await CoreDom.scrollToElement(this.element, `#addon-mod_forum-post-${this.postId}`);
        }
    }

    ngOnDestroy(): void {
        this.load++;
        this.listener?.off();
        this.discussions?.destroy();
    }

    protected async refresh(refresher?: HTMLIonRefresherElement): Promise<void> {
        const forumId = this.forum?.id;

        await ignoreErrors(
            allPromises([
                AddonModForum.invalidateForumData(this.courseId),
                AddonModForum.invalidateDiscussionPosts(this.discussionId),
                forumId && AddonModForum.invalidateAccessInformation(forumId),
                forumId && AddonModForum.invalidateCanAddDiscussion(forumId),
            ]),
        );
        await this.fetch();
        await refresher?.complete();
    }

    protected async changeOrder(order: PostsOrder): Promise<void> {
        this.order = order;
        await CoreSites.getCurrentSite()?.setLocalSiteConfig(ORDER_SETTING, order);
        await this.showPosts();
    }

    protected async openMenu(event?: Event): Promise<void> {
        if (this.discussion && this.forum) {
            await openDiscussionMenu(event, this.discussion, {
                forumId: this.forum.id,
                cmId: this.cmId,
                canPin: this.canPin,
            });
        }
    }

    private async fetch(): Promise<void> {
        const load = ++this.load;
        const options = { cmId: this.cmId };

        try {
            const [forum, { posts, ratinginfo }] = await Promise.all([
                AddonModForum.getForum(this.courseId, this.cmId),
                AddonModForum.getDiscussionPosts(this.discussionId, options),
            ]);
            const [access, permissions, discussion] = await Promise.all([
                ignoreErrors(AddonModForum.getAccessInformation(forum.id, options), {}),
                ignoreErrors(AddonModForum.canAddDiscussion(forum.id, undefined, options)),
                this.discussion ??
                    ignoreErrors(AddonModForum.getDiscussionById(forum.id, this.cmId, this.discussionId)),
            ]);
            if (load !== this.load) {
                return;
            }

            this.forum = forum;
            this.discussion = discussion;
            this.ratingInfo = ratinginfo;
            this.canPin = !!permissions?.canpindiscussions;
            this.availabilityMessage = getAvailabilityMessage(forum);
            this.startingPost = posts.find(({ parentid }) => !parentid) ?? sortPosts(posts)[0];
            this.posts = posts.filter(post => post !== this.startingPost);
            this.showQAMessage = this.mustAnswerFirst(access);
            this.loaded = true;
            void this.logView();
            await this.showPosts();
        } catch (error) {
            if (load === this.load) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_forum.errorgetforum', true);
            }
        } finally {
            if (load === this.load) {
                this.loaded = true;
            }
        }
    }

    /** Long discussions come in parts, so that the first posts don't wait for the last. */
    private async showPosts(): Promise<void> {
        const posts = arrangePosts(this.posts, this.startingPost?.id ?? 0, this.order);
        const { load, order } = this;

        this.shownPosts = posts.slice(0, FIRST_POSTS);
        for (let count = FIRST_POSTS; count < posts.length; count += MORE_POSTS) {
            await wait(0);
            if (load !== this.load || order !== this.order) {
                return;
            }
            this.shownPosts = posts.slice(0, count + MORE_POSTS);
        }
    }

    private mustAnswerFirst(access: ForumAccessInformation): boolean {
        const userId = CoreSites.getCurrentSiteUserId();

        return (
            this.forum?.type === 'qanda' &&
            !access.canviewqandawithoutposting &&
            ![this.startingPost, ...this.posts].some(post => post?.author.id === userId)
        );
    }

    private async readOrder(): Promise<PostsOrder> {
        const stored = await ignoreErrors(CoreSites.getCurrentSite()?.getLocalSiteConfig<string>(ORDER_SETTING));
        const known = ORDERS.find(({ value }) => value === stored);
        if (known) {
            return known.value;
        }

        switch (Number(await ignoreErrors(CoreUser.getUserPreference(FORUM_DISPLAY_MODE_PREFERENCE)))) {
            case FORUM_DISPLAY_MODES.NESTED:
                return 'nested';
            case FORUM_DISPLAY_MODES.FLAT_NEWEST:
                return 'flat-newest';
            default:
                return 'flat-oldest';
        }
    }

    /** After it, the site takes the posts for read. */
    private async logView(): Promise<void> {
        const { forum, discussionId, courseId, cmId } = this;

        this.logAnalytics(this.startingPost?.subject ?? forum?.name ?? '');
        await ignoreErrors(AddonModForum.logDiscussionView(discussionId, forum?.id ?? -1));
        CoreEvents.trigger('addon_mod_forum_mark_read', { courseId, moduleId: cmId, discussionId }, this.siteId);
    }

    private performLogAnalytics(name: string): void {
        const anchor = this.postId ? `#p${this.postId}` : '';

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_forum_view_forum_discussion',
            name,
            data: { id: this.discussionId, forumid: this.forum?.id, category: 'forum' },
            url: `/mod/forum/discuss.php?d=${this.discussionId}${anchor}`,
        });
    }
}
