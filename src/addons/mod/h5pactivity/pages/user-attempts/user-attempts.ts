/*
 * Lists one person's attempts, the newest number first, and leads to the results of each. The
 * person comes from the route or, without an id there, is the current user. The loader's read gets
 * the activity and then the attempts and the profile together, and the function it returns stores
 * them. logView uses the activity's id from there.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import type { H5PActivityAttempt } from '../../services/types';

/** The attempts of one person. */
@Component({
    selector: 'page-addon-mod-h5pactivity-user-attempts',
    imports: [CoreFormatDatePipe, CoreLoadedComponent, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './user-attempts.html',
})
export class AddonModH5PActivityUserAttemptsPage {
    private readonly route = inject(ActivatedRoute);
    /**
     * Stands above userId, which falls back on it.
     */
    private readonly ownId = CoreSites.getRequiredCurrentSite().getUserId();
    private readonly cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route });
    protected readonly courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });

    /** Links to one's own attempts name nobody. */
    private readonly userId = CoreNavigator.getRouteNumberParam('userId', { route: this.route }) || this.ownId;

    /**
     * Compares the ids after the fallback, so a route without an id counts as one's own.
     */
    protected readonly isOwn = this.userId === this.ownId;
    protected user?: UserSummary;
    protected attempts: H5PActivityAttempt[] = [];

    protected readonly loader = new CoreLoader({
        read: async () => {
            const { cmId, courseId, userId } = this;
            const { id } = await AddonModH5PActivity.getActivity(courseId, cmId);
            // Neither needs the other, so they are read at once. If the profile fails, the
            // attempts still appear without it.
            const [{ attempts }, user] = await Promise.all([
                AddonModH5PActivity.getUserAttempts(id, userId, { cmId }),
                this.isOwn ? undefined : ignoreErrors(CoreUser.getProfile(userId, courseId, true)),
            ]);

            return () => {
                this.user = user;
                // sort works in place, so a copy leaves the service's array as it was. Attempts 1,
                // 3, 2 become 3, 2, 1.
                this.attempts = [...attempts].sort((one, other) => other.attempt - one.attempt);
                this.activityId = id;
            };
        },
        forget: () => AddonModH5PActivity.invalidateContent(this.cmId, this.courseId),
        logView: () => ignoreErrors(AddonModH5PActivity.logViewReport(this.activityId, this.userId)),
    });

    private activityId = 0;

    protected async open({ id }: H5PActivityAttempt): Promise<void> {
        // Two steps up leave userattempts and the user's id. Example: from 5/12/userattempts/7,
        // attempt 40 opens at 5/12/attemptresults/40.
        await CoreNavigator.navigate(`../../attemptresults/${id}`);
    }
}
