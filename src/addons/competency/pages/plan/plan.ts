import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyPlanCompetenciesSource } from '../../classes/plan-competencies-source';
import { AddonCompetencyListComponent } from '../../components/competency-list/competency-list';
import { COMPETENCIES_PAGE_NAME, LEARNING_PLANS_PAGE_NAME } from '../../constants';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type { CourseCompetencyItem, LearningPlanReply, PlanCompetencyItem } from '../../services/types';

/** What somebody wants to learn, until when, and how far they are. */
@Component({
    selector: 'page-addon-competency-plan',
    imports: [
        AddonCompetencyListComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './plan.html',
    styleUrl: './plan.scss',
})
export class AddonCompetencyPlanPage implements OnInit, OnDestroy {
    plan?: LearningPlanReply;

    /** Whose plan it is, unless it is the reader's own. */
    user?: UserSummary;

    protected statusName = '';
    private source?: AddonCompetencyPlanCompetenciesSource;
    protected readonly loader = new CoreLoader({
        read: async () => {
            await this.source?.reload();

            return () => {
                this.plan = this.source?.plan;
                this.user = this.source?.user;
                this.statusName = this.plan ? AddonCompetencyHelper.getPlanStatusName(this.plan.plan.status) : '';
            };
        },
        forget: async () => this.source?.invalidateCache(),
        errorText: 'addon.competency.errorgetplans',
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        try {
            this.source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(
                AddonCompetencyPlanCompetenciesSource,
                [CoreNavigator.getRequiredRouteNumberParam('planId')],
            );
            CoreRoutedItemsManagerSourcesTracker.addReference(this.source, this);
        } catch (error) {
            this.loader.leave(error);
        }
    }

    ngOnDestroy(): void {
        if (this.source) {
            CoreRoutedItemsManagerSourcesTracker.removeReference(this.source, this);
        }
    }

    protected readonly openCompetency = ({ competency }: PlanCompetencyItem | CourseCompetencyItem): Promise<boolean> =>
        CoreNavigator.navigateToSitePath(
            `${LEARNING_PLANS_PAGE_NAME}/${this.source?.PLAN_ID}/${COMPETENCIES_PAGE_NAME}/${competency.id}`,
        );

    private logView(): void {
        if (!this.plan) {
            return;
        }

        const { id, name, userid } = this.plan.plan;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'tool_lp_data_for_plan_page',
            name,
            data: { id, userid, category: 'competency' },
            url: `${LEARNING_PLANS_PATH}plan.php?id=${id}`,
        });
    }
}
