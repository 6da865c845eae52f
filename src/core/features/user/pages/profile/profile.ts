/*
 * Shows one person, on the site or within a course, with the buttons that the user delegate offers
 * for them. The base page controls the order: `readParams` sets whom to show, `prepare` reads
 * roles, groups and buttons, and the function it returns fills the fields together. Buttons may
 * still arrive after that through a subscription, which lasts until the next content is shown or
 * the page closes. `logView` also tells, by the error it gets, whether the person is deleted,
 * suspended or not enrolled.
 */
import { Component } from '@angular/core';
import { filter, firstValueFrom, race, type Subscription, timer } from 'rxjs';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { CoreUserParticipantsSource } from '../../classes/participants-source';
import type { UserProfileRecord, UserSummary } from '../../services/types';
import { CoreUser } from '../../services/user';
import {
    CoreUserDelegate,
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandlerData,
    type ProfileHandlerEntry,
} from '../../services/user-delegate';
import { CoreUserHelper } from '../../services/user-helper';
import { CoreUserPage } from '../user-page';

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
    imports: [CoreLoadedComponent, CoreSwipeNavigationDirective, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './profile.html',
    styleUrl: './profile.scss',
})
export class CoreUserProfilePage extends CoreUserPage {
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

    private handlersSubscription?: Subscription;

    /**
     * `readParams` leaves `courseId` undefined for the site home, so that counts as the site and
     * not as a course.
     */
    private get context(): CoreUserDelegateContext {
        return this.courseId ? CoreUserDelegateContext.COURSE : CoreUserDelegateContext.SITE;
    }

    /** The list that the page was opened from knows it already. */
    protected get name(): string | undefined {
        // While `user` is still undefined, the name comes from the participant with the same id in
        // the list, if there is one. Without either it is undefined.
        return (
            this.user ??
            this.users
                ?.getSource()
                .getItems()
                ?.find(({ id }) => id === this.userId)
        )?.fullname;
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.users?.destroy();
        this.handlersSubscription?.unsubscribe();
    }

    async openUserDetails(): Promise<void> {
        const { courseId, userId } = this;

        await CoreNavigator.navigateToSitePath('user/about', { params: { courseId, userId } });
    }

    async handlerClicked(event: Event, handler: ProfileHandlerData): Promise<void> {
        // `user` is undefined until the profile is read, and again after the route has changed to
        // somebody else. A click in that time does nothing.
        if (this.user) {
            await handler.action(event, this.user, this.context, this.courseId);
        }
    }

    protected override readParams(): void {
        const courseId = CoreNavigator.getRouteNumberParam('courseId');

        this.userId = CoreNavigator.getRequiredRouteNumberParam('userId');
        // The site home is treated like no course at all. If its id is 1, a `courseId` of 1
        // becomes undefined, while 5 stays 5.
        this.courseId = courseId && courseId !== this.site.getSiteHomeId() ? courseId : undefined;
        // The page is reused for the next person, so what `logView` found out about the last one
        // must not stick.
        this.isDeleted = false;
        this.isSuspended = false;
        this.isEnrolled = true;
        // This method runs again for each new person in the route. Checking `users` keeps the
        // first manager instead of replacing it with one that `ngOnDestroy` would then miss.
        if (this.courseId && !this.users && this.route.snapshot.data['swipeManagerSource'] === 'participants') {
            this.users = new CoreUserSwipeItemsManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreUserParticipantsSource, [
                    this.courseId,
                    CoreNavigator.getRouteParam<string>('search'),
                ]),
            );
            void this.users.start();
        }
    }

    protected override async prepare(user: UserSummary): Promise<ShowContent> {
        // Both are taken before the first wait, because the route can change the fields while this
        // still runs for the earlier person.
        const { courseId, context } = this;
        // The roles come first in the results and the rest are group names: with two groups there
        // are three results, and the last two land in `userGroups`.
        const [rolesFormatted, ...userGroups] = await Promise.all([
            getPlainName(CoreUserHelper.formatRoleList(user.roles)),
            ...(user.groups ?? []).map(({ name }) => getPlainName(name)),
        ]);
        const handlers = CoreUserDelegate.getProfileHandlersFor(user, context, courseId);
        const areLoaded = (): boolean => CoreUserDelegate.areHandlersLoaded(user.id, context, courseId);
        // Waits for whichever comes first, all buttons or the end of the patience. Buttons
        // complete after 120 ms let the page go on at 120 ms; if they need 500 ms, it goes on at
        // 200 ms and the subscription below adds them later.
        await firstValueFrom(race(handlers.pipe(filter(areLoaded)), timer(HANDLERS_PATIENCE)));

        return () => {
            this.rolesFormatted = rolesFormatted;
            this.userGroups = courseId ? userGroups.join(`${Translate.instant('core.listsep')} `) : undefined;
            // Ends the subscription of the content shown before, whose entries could otherwise
            // overwrite those of this person.
            this.handlersSubscription?.unsubscribe();
            this.handlersSubscription = handlers.subscribe(entries => {
                this.showHandlers(entries);
                this.isLoadingHandlers = !areLoaded();
            });
        };
    }

    protected override async forget(): Promise<void> {
        // One invalidation that fails neither stops the others nor makes this method reject.
        await Promise.allSettled([
            super.forget(),
            CoreCourses.invalidateUserNavigationOptions(),
            CoreCourses.invalidateUserAdministrationOptions(),
        ]);
    }

    private showHandlers(entries: ProfileHandlerEntry[]): void {
        const { TYPE_ACTION, TYPE_COMMUNICATION } = CoreUserDelegateService;
        const getData = (matches: (type: string) => boolean): ProfileHandlerData[] =>
            entries.filter(({ type }) => matches(type)).map(({ data }) => data);

        this.communicationHandlers = getData(type => type === TYPE_COMMUNICATION);
        this.actionHandlers = getData(type => type === TYPE_ACTION);
        // Takes each type that is neither of the other two, so an entry of an unfamiliar type
        // still gets a place on the page.
        this.newPageHandlers = getData(type => type !== TYPE_ACTION && type !== TYPE_COMMUNICATION);
    }

    protected override async logView(): Promise<void> {
        // Kept from before the request, so that the event below describes the person whose view
        // was logged even if the page has moved on.
        const { userId, courseId, user } = this;

        try {
            await CoreUser.logView(userId, courseId);
        } catch (error) {
            const { errorcode } = error as { errorcode?: string };

            // The answer can come after the route has changed to somebody else, who must not get
            // the flags of the earlier person.
            if (userId === this.userId) {
                this.isDeleted = errorcode === 'userdeleted' || errorcode === 'wsaccessuserdeleted';
                this.isSuspended = errorcode === 'wsaccessusersuspended';
                // An error with some other code, or none, leaves the person enrolled and neither
                // deleted nor suspended. With 'notenrolledprofile' only this flag changes.
                this.isEnrolled = errorcode !== 'notenrolledprofile';
            }
        }

        // The user's own profile needs no query. For person 7 in course 5 it is `?id=7&course=5`,
        // and without a course `?id=7`. The event is sent even if the request above failed,
        // because its error goes no further.
        const ofOther = userId === this.site.getUserId() ? '' : `?id=${userId}${courseId ? `&course=${courseId}` : ''}`;
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_user_view_user_profile',
            name: `${user?.fullname}: ${Translate.instant('core.publicprofile')}`,
            data: { id: userId, ...(courseId && { courseid: courseId }), category: 'user' },
            url: `/user/profile.php${ofOther}`,
        });
    }
}
