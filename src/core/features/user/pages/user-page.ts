/*
 * Loads a person for the pages that extend it and keeps them current while the page is open.
 * `readParams` has to run before the loader begins, because reading uses the ids it sets. The
 * loader then gets the profile, lets `prepare` read the rest, and shows both in one step. A
 * refresh is announced to the site's other pages, which copy the email and the address if they
 * show the same person.
 */
import { Directive, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { distinctUntilChanged, filter, skip, type Subscription } from 'rxjs';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import type { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import type { UserSummary } from '../services/types';
import { CoreUser, CoreUserProvider } from '../services/user';
import { CoreUserHelper } from '../services/user-helper';

/** Base of the pages about a person. What one of them reads anew, the others take over. */
@Directive()
export abstract class CoreUserPage implements OnDestroy, OnInit {
    courseId?: number;
    userId = 0;
    user?: UserSummary;

    protected site!: CoreSite;
    protected readonly route = inject(ActivatedRoute);
    protected readonly loader = new CoreLoader({
        read: async (_, { isRefresh }) => {
            const user = await CoreUser.getProfile(this.userId, this.courseId);
            // Nothing on the page changes before this resolves, so an error here or in the profile
            // request leaves the earlier content untouched.
            const show = await this.prepare(user);

            return () => {
                // Profiles don't show the street.
                user.address = CoreUserHelper.formatAddress('', user.city, user.country);
                // Set before `show` runs, so what a subclass puts on the screen can rely on
                // `user`.
                this.user = user;
                show();
                // A first load stays silent. Only a refresh has news for pages that are already
                // open.
                if (isRefresh) {
                    this.announceRefresh(user);
                }
            };
        },
        forget: () => this.forget(),
        logView: () => this.logView(),
        errorText: 'core.user.errorloaduser',
    });
    private routeSubscription?: Subscription;
    private refreshes?: ListenerHandle;

    async ngOnInit(): Promise<void> {
        try {
            this.site = CoreSites.getRequiredCurrentSite();
            this.readParams();
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        // The router keeps an open page whose path stays the same.
        this.routeSubscription = this.route.queryParams
            .pipe(
                distinctUntilChanged((one, other) => one.userId === other.userId && one.courseId === other.courseId),
                skip(1),
                filter(({ userId }) => userId !== undefined),
            )
            .subscribe(() => {
                // Reached when the person or the course changes, not for other parameters: from
                // user 7 to 8 it runs, but a new search text alone does not trigger it. The
                // parameters that the page opened with are skipped, since `begin` loads those.
                this.user = undefined;
                this.readParams();
                void this.loader.restart();
            });
        this.refreshes = CoreEvents.on(
            CoreUserProvider.USER_PROFILE_REFRESHED,
            ({ userId, user }) => {
                // No person is shown before the first load or while the next one is read, and an
                // event may carry no user.
                if (this.user && user && userId === this.user.id) {
                    this.user.email = user.email;
                    this.user.address = CoreUserHelper.formatAddress('', user.city, user.country);
                }
            },
            this.site.getId(),
        );
        // Comes last, so that a route change during the first load is already heard.
        await this.loader.begin();
    }

    ngOnDestroy(): void {
        // Both are missing when `ngOnInit` gave up early, because the site or a required parameter
        // was not there.
        this.routeSubscription?.unsubscribe();
        this.refreshes?.off();
    }

    /** Learns from the address whom to show, and forgets what was shown of somebody else. */
    protected abstract readParams(): void;

    /** Reads what else the page shows of the person, and resolves with what puts it on the screen. */
    protected abstract prepare(user: UserSummary): Promise<ShowContent>;

    protected async forget(): Promise<void> {
        await CoreUser.invalidateUserCache(this.userId);
    }

    protected logView(): unknown {
        // Logs nothing unless a subclass overrides it.
        return undefined;
    }

    private announceRefresh(user: UserSummary): void {
        const { courseId, userId } = this;
        const siteId = this.site.getId();

        CoreEvents.trigger(CoreUserProvider.USER_PROFILE_REFRESHED, { siteId, courseId, userId, user }, siteId);
    }
}
