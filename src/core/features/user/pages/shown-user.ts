import type { ActivatedRoute } from '@angular/router';
import { distinctUntilChanged, filter, map, skip, type Subscription } from 'rxjs';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import type { UserSummary } from '../services/types';
import { CoreUserProvider } from '../services/user';
import { CoreUserHelper } from '../services/user-helper';

/** Leaves town and country of the address. Profiles don't show the street. */
export function hideStreet(user: UserSummary): void {
    user.address = CoreUserHelper.formatAddress('', user.city, user.country);
}

/** Takes over what another screen has read anew of the person that a page shows. */
export function followRefreshes(siteId: string, getShownUser: () => UserSummary | undefined): ListenerHandle {
    return CoreEvents.on(
        CoreUserProvider.USER_PROFILE_REFRESHED,
        ({ userId, user }) => {
            const shown = getShownUser();

            if (shown && user && userId === shown.id) {
                shown.email = user.email;
                shown.address = CoreUserHelper.formatAddress('', user.city, user.country);
            }
        },
        siteId,
    );
}

/** Tells when an open page gets somebody else to show: the router keeps a page whose path stays the same. */
export function followUserOfRoute(route: ActivatedRoute, changed: () => void): Subscription {
    return route.queryParams
        .pipe(
            map(({ userId }) => userId),
            distinctUntilChanged(),
            skip(1),
            filter(userId => userId !== undefined),
        )
        .subscribe(changed);
}
