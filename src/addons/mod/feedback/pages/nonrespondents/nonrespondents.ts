/*
 * Lists the people who haven't answered a feedback form, page by page and for one group at a time.
 * The loader takes the group from the route, reads the form and its groups, then reloads the list,
 * which fetches people through loadGroupUsers. That method needs the form's id, so the form has to
 * be read first. The checked group and the group info are set only in the function that the read
 * returns.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { allPromises } from '@core/utils/promises';
import { AddonModFeedback } from '../../services/feedback';
import { AddonModFeedbackHelper } from '../../services/feedback-helper';
import type { FeedbackNonRespondent, FeedbackRecord } from '../../services/types';

interface Choice {
    group: number;
}

/** Who hasn't answered yet. */
@Component({
    selector: 'page-addon-mod-feedback-nonrespondents',
    imports: [CoreGroupSelectorComponent, CoreLoadedComponent, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './nonrespondents.html',
})
export class AddonModFeedbackNonRespondentsPage implements OnInit {
    feedback?: FeedbackRecord;
    groupInfo?: ActivityGroupInfo;
    total = 0;

    private readonly route = inject(ActivatedRoute);
    protected readonly cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route });
    protected readonly courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
    protected readonly users = new CorePages<FeedbackNonRespondent, Choice>((page, { group }) =>
        this.loadGroupUsers(page, group),
    );
    protected readonly loader = new CoreLoader<Choice>({
        choice: { group: 0 },
        list: this.users,
        read: async ({ group }) => {
            const { cmId, courseId } = this;
            // Set at once, not only in the function below: loadGroupUsers takes the id from
            // this.feedback while the list reloads.
            const feedback = (this.feedback = await AddonModFeedback.getFeedback(courseId, cmId));
            const groupInfo = await CoreGroups.getActivityGroupInfo(cmId);
            // The validated id can differ from the one asked for, so the list is loaded with it
            // and the choice takes it over below.
            const choice = { group: CoreGroups.validateGroupId(group, groupInfo) };
            const show = await this.users.reload(choice);

            return () => {
                show();
                Object.assign(this.loader.choice, choice);
                this.feedback = feedback;
                this.groupInfo = groupInfo;
            };
        },
        // Until a form has been read there is no id to invalidate by, and only the group info is
        // forgotten.
        forget: () =>
            allPromises([
                CoreGroups.invalidateActivityGroupInfo(this.cmId),
                this.feedback && AddonModFeedback.invalidateNonRespondentsData(this.feedback.id),
            ]),
        errorText: 'core.course.errorgetmodule',
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        // A route without a group gives 0, the same as the loader's first choice.
        this.loader.follow(
            params => (this.loader.choice = { group: CoreNavigator.getRouteNumberParam('group', { params }) ?? 0 }),
        );
    }

    private async loadGroupUsers(
        page: number,
        groupId: number,
    ): Promise<{ items: FeedbackNonRespondent[]; hasMoreItems: boolean }> {
        const { users, total } = await AddonModFeedbackHelper.getNonRespondents(this.feedback!.id, {
            groupId,
            page,
            cmId: this.cmId,
        });
        // Page 0 counts afresh, since the list may still hold people from before a reload; later
        // pages add to those already there. With a total of 25 and 20 people on page 0, 20 < 25
        // means there is more; 5 on page 1 make 25, and the list ends. An empty page ends it too,
        // whatever the total says.
        const loaded = (page ? this.users.items.length : 0) + users.length;
        this.total = total;

        return { items: users, hasMoreItems: users.length > 0 && loaded < total };
    }

    private logView(): void {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'mod_feedback_get_non_respondents',
            name: this.feedback?.name ?? '',
            data: { feedbackid: this.feedback?.id, category: 'feedback' },
            url: `/mod/feedback/show_nonrespondents.php?id=${this.cmId}&courseid=${this.courseId}`,
        });
    }
}
