import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import type { CoreSite } from '@core/classes/site/site';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { CorePromisedValue } from '@core/utils/promised-value';
import { wait } from '@core/utils/timing';
import { CoreUserParticipantsSource } from '../../classes/participants-source';
import type { UserProfileRecord, UserSummary } from '../../services/types';
import { CoreUser, CoreUserProvider } from '../../services/user';
import {
    CoreUserDelegate,
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandlerData,
    type ProfileHandlerEntry,
} from '../../services/user-delegate';
import { CoreUserHelper } from '../../services/user-helper';
import { followRefreshes, followUserOfRoute, hideStreet } from '../shown-user';

/** Buttons that come within this time, in milliseconds, come with the page: later they push the rest down. */
const HANDLERS_PATIENCE = 200;

/** Leads from one participant of a course to the next. */
class CoreUserSwipeItemsManager extends CoreSwipeNavigationItemsManager<
    UserProfileRecord,
    CoreUserParticipantsSource
> {}

/** Who somebody is, on the site or in a course, and what the user can do with them. */
@Component({
    selector: 'page-core-user-profile',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreSwipeNavigationDirective,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './profile.html',
    styleUrl: './profile.scss',
})
export class CoreUserProfilePage implements OnInit, OnDestroy {
    courseId?: number;
    userId!: number;
    user?: UserSummary;
    userLoaded = false;
    isLoadingHandlers = false;
    rolesFormatted = '';
    userGroups?: string;

    // What the site says of the person.
    isDeleted = false;
    isSuspended = false;
    isEnrolled = true;

    communicationHandlers: ProfileHandlerData[] = [];
    actionHandlers: ProfileHandlerData[] = [];
    newPageHandlers: ProfileHandlerData[] = [];

    /** The course's participants, when the page was opened from their list. */
    users?: CoreUserSwipeItemsManager;

    protected site!: CoreSite;
    private readonly route = inject(ActivatedRoute);
    private refreshListener?: ListenerHandle;
    private handlersSubscription?: Subscription;
    private routeSubscription?: Subscription;
    private logView = CoreTime.once((user: UserSummary) => this.performLogView(user));

    private get context(): CoreUserDelegateContext {
        return this.courseId ? CoreUserDelegateContext.COURSE : CoreUserDelegateContext.SITE;
    }

    /** The list that the page was opened from knows it already. */
    protected get name(): string | undefined {
        return (
            this.user ??
            this.users
                ?.getSource()
                .getItems()
                ?.find(({ id }) => id === this.userId)
        )?.fullname;
    }

    async ngOnInit(): Promise<void> {
        try {
            this.site = CoreSites.getRequiredCurrentSite();
            this.readParams();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.refreshListener = followRefreshes(this.site.getId(), () => this.user);
        this.routeSubscription = followUserOfRoute(this.route, () => this.showAnother());
        if (this.courseId && this.route.snapshot.data['swipeManagerSource'] === 'participants') {
            this.users = new CoreUserSwipeItemsManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreUserParticipantsSource, [
                    this.courseId,
                    CoreNavigator.getRouteParam<string>('search'),
                ]),
            );
            void this.users.start();
        }

        await this.load();
    }

    ngOnDestroy(): void {
        this.users?.destroy();
        this.handlersSubscription?.unsubscribe();
        this.routeSubscription?.unsubscribe();
        this.refreshListener?.off();
    }

    async refreshUser(refresher?: HTMLIonRefresherElement): Promise<void> {
        await Promise.allSettled([
            CoreUser.invalidateUserCache(this.userId),
            CoreCourses.invalidateUserNavigationOptions(),
            CoreCourses.invalidateUserAdministrationOptions(),
        ]);
        await this.fetchUser();
        void refresher?.complete();

        if (this.user) {
            const { courseId, userId, user } = this;
            CoreEvents.trigger(
                CoreUserProvider.USER_PROFILE_REFRESHED,
                { siteId: this.site.getId(), courseId, userId, user },
                this.site.getId(),
            );
        }
    }

    async openUserDetails(): Promise<void> {
        const { courseId, userId } = this;

        await CoreNavigator.navigateToSitePath('user/about', { params: { courseId, userId } });
    }

    async handlerClicked(event: Event, handler: ProfileHandlerData): Promise<void> {
        if (this.user) {
            await handler.action(event, this.user, this.context, this.courseId);
        }
    }

    private readParams(): void {
        const courseId = CoreNavigator.getRouteNumberParam('courseId');

        this.userId = CoreNavigator.getRequiredRouteNumberParam('userId');
        this.courseId = courseId && courseId !== this.site.getSiteHomeId() ? courseId : undefined;
    }

    private async load(): Promise<void> {
        const { userId } = this;
        await this.fetchUser();

        if (userId === this.userId) {
            this.userLoaded = true;
        }
    }

    private showAnother(): void {
        this.readParams();
        this.user = undefined;
        this.userLoaded = false;
        this.isDeleted = false;
        this.isSuspended = false;
        this.isEnrolled = true;
        this.showHandlers([]);
        this.logView = CoreTime.once((user: UserSummary) => this.performLogView(user));
        void this.load();
    }

    private async fetchUser(): Promise<void> {
        const { userId, courseId, context } = this;

        try {
            const user = await CoreUser.getProfile(userId, courseId);
            if (userId !== this.userId) {
                return;
            }

            const rolesFormatted = await getPlainName(CoreUserHelper.formatRoleList(user.roles));
            const userGroups = await Promise.all((user.groups ?? []).map(({ name }) => getPlainName(name)));
            if (userId !== this.userId) {
                return;
            }

            hideStreet(user);
            this.rolesFormatted = rolesFormatted;
            this.userGroups = courseId ? userGroups.join(`${Translate.instant('core.listsep')} `) : undefined;
            this.user = user;

            const handlersLoaded = new CorePromisedValue<void>();
            this.handlersSubscription?.unsubscribe();
            this.handlersSubscription = CoreUserDelegate.getProfileHandlersFor(user, context, courseId).subscribe(
                entries => {
                    this.showHandlers(entries);
                    this.isLoadingHandlers = !CoreUserDelegate.areHandlersLoaded(userId, context, courseId);
                    if (!this.isLoadingHandlers) {
                        handlersLoaded.resolve();
                    }
                },
            );
            this.logView(user);
            await Promise.race([handlersLoaded, wait(HANDLERS_PATIENCE)]);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    private showHandlers(entries: ProfileHandlerEntry[]): void {
        const { TYPE_ACTION, TYPE_COMMUNICATION } = CoreUserDelegateService;
        const getData = (matches: (type: string) => boolean): ProfileHandlerData[] =>
            entries.filter(({ type }) => matches(type)).map(({ data }) => data);

        this.communicationHandlers = getData(type => type === TYPE_COMMUNICATION);
        this.actionHandlers = getData(type => type === TYPE_ACTION);
        this.newPageHandlers = getData(type => type !== TYPE_ACTION && type !== TYPE_COMMUNICATION);
    }

    private async performLogView({ fullname }: UserSummary): Promise<void> {
        const { userId, courseId } = this;

        try {
            await CoreUser.logView(userId, courseId);
        } catch (error) {
            const { errorcode } = error as { errorcode?: string };

            if (userId === this.userId) {
                this.isDeleted = errorcode === 'userdeleted' || errorcode === 'wsaccessuserdeleted';
                this.isSuspended = errorcode === 'wsaccessusersuspended';
                this.isEnrolled = errorcode !== 'notenrolledprofile';
            }
        }

        const ofOther = userId === this.site.getUserId() ? '' : `?id=${userId}${courseId ? `&course=${courseId}` : ''}`;
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_user_view_user_profile',
            name: `${fullname}: ${Translate.instant('core.publicprofile')}`,
            data: { id: userId, ...(courseId && { courseid: courseId }), category: 'user' },
            url: `/user/profile.php${ofOther}`,
        });
    }
}
