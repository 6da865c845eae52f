import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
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
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './plan.html',
    styleUrl: './plan.scss',
})
export class AddonCompetencyPlanPage implements OnInit, OnDestroy {
    loaded = false;
    plan?: LearningPlanReply;

    /** Whose plan it is, unless it is the reader's own. */
    user?: UserSummary;

    protected statusName = '';
    private source?: AddonCompetencyPlanCompetenciesSource;
    private readonly logView = CoreTime.once(() => this.performLogView());

    async ngOnInit(): Promise<void> {
        try {
            this.source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(
                AddonCompetencyPlanCompetenciesSource,
                [CoreNavigator.getRequiredRouteNumberParam('planId')],
            );
            CoreRoutedItemsManagerSourcesTracker.addReference(this.source, this);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        await this.load();
    }

    ngOnDestroy(): void {
        if (this.source) {
            CoreRoutedItemsManagerSourcesTracker.removeReference(this.source, this);
        }
    }

    async refreshLearningPlan(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(this.source?.invalidateCache());
        await this.load();
        void refresher?.complete();
    }

    protected readonly openCompetency = ({ competency }: PlanCompetencyItem | CourseCompetencyItem): Promise<boolean> =>
        CoreNavigator.navigateToSitePath(
            `${LEARNING_PLANS_PAGE_NAME}/${this.source?.PLAN_ID}/${COMPETENCIES_PAGE_NAME}/${competency.id}`,
        );

    private async load(): Promise<void> {
        try {
            await this.source?.reload();
            this.plan = this.source?.plan;
            this.user = this.source?.user;
            this.statusName = this.plan ? AddonCompetencyHelper.getPlanStatusName(this.plan.plan.status) : '';
            this.logView();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.competency.errorgetplans', true);
        }

        this.loaded = true;
    }

    private performLogView(): void {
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
