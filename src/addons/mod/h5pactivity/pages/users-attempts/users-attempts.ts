/*
 * Lists the participants page by page, each with a profile and a score worked out on the device.
 * The pages come from users, which the loader takes as its list in place of a read of its own.
 * Each page read also stores the activity, and logView later takes the id and name from there.
 * Opening a participant leads to that person's attempts.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreUser } from '@core/features/user/services/user';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { calculateScore } from '../../classes/scores';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import type { H5PActivityRecord, H5PActivityUserAttempts } from '../../services/types';

/**
 * Keeps all that the site tells of a participant's attempts and adds what the list shows beside
 * it.
 */
interface Participant extends H5PActivityUserAttempts {
    user: UserSummary;

    /** Percent. Missing where no attempt counts. */
    score?: number;
}

/** All participants of an H5P activity with their scores. */
@Component({
    selector: 'page-addon-mod-h5pactivity-users-attempts',
    imports: [CoreLoadedComponent, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './users-attempts.html',
})
export class AddonModH5PActivityUsersAttemptsPage {
    private readonly route = inject(ActivatedRoute);
    private readonly courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
    private readonly cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route });
    /**
     * Set by each page that is read, as logView gets no activity handed over.
     */
    private activity?: H5PActivityRecord;

    protected readonly users = new CorePages<Participant>(
        async page => {
            const { cmId } = this;
            // Asked for with every page: its id is needed for the attempts, and its grademethod
            // for the scores.
            const activity = await AddonModH5PActivity.getActivity(this.courseId, cmId);
            const { users, canLoadMore } = await AddonModH5PActivity.getUsersAttempts(activity.id, page, { cmId });
            this.activity = activity;

            // Promise.all keeps the order of the site, however long the single profiles take. If
            // one of them fails for good, the whole page does.
            return {
                items: await Promise.all(users.map(user => this.describe(user, activity))),
                hasMoreItems: canLoadMore,
            };
        },
        ({ userid }) => userid,
    );

    protected readonly loader = new CoreLoader({
        list: this.users,
        forget: () => AddonModH5PActivity.invalidateContent(this.cmId, this.courseId),
        logView: () => this.logView(),
    });

    protected async open({ userid, attempts }: Participant): Promise<void> {
        // Somebody without attempts stays in the list, but there is nothing to open.
        if (attempts.length) {
            await CoreNavigator.navigate(`../userattempts/${userid}`);
        }
    }

    private async describe(attempts: H5PActivityUserAttempts, activity: H5PActivityRecord): Promise<Participant> {
        // The score follows the grade method of the activity, so the same attempts can give
        // another percentage in another activity.
        return {
            ...attempts,
            user: await this.getUser(attempts.userid),
            score: calculateScore(attempts, activity.grademethod),
        };
    }

    /** Some profiles are closed to the teacher, or gone. Their results aren't. */
    private async getUser(id: number): Promise<UserSummary> {
        try {
            return await CoreUser.getProfile(id, this.courseId, true);
        } catch (error) {
            if (isRefusedBySite(error)) {
                return { id, fullname: Translate.instant('core.unknown'), profileimageurl: '' };
            }
            // Other errors, such as a lost connection, go on to the page read. Otherwise everybody
            // would appear as unknown after a mere failure of the network.
            throw error;
        }
    }

    private async logView(): Promise<void> {
        // The fallbacks only count if no page has stored an activity.
        const { id = 0, name = '' } = this.activity ?? {};

        // A failed log is passed over, so the analytics event below is sent in either case.
        await ignoreErrors(AddonModH5PActivity.logViewReport(id));
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'mod_h5pactivity_log_report_viewed',
            name,
            data: { id, category: 'h5pactivity' },
            url: `/mod/h5pactivity/report.php?a=${id}`,
        });
    }
}
