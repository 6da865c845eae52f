import { type AfterViewInit, Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
import { AddonCompetencyPlansSource } from '../../classes/plans-source';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type { LearningPlan } from '../../services/types';

/** Somebody's learning plans. */
@Component({
    selector: 'page-addon-competency-plan-list',
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './plan-list.html',
})
export class AddonCompetencyPlanListPage implements AfterViewInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    readonly plans = new CoreListItemsManager<LearningPlan, AddonCompetencyPlansSource>(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonCompetencyPlansSource, [
            CoreNavigator.getRouteNumberParam('userId', { route: inject(ActivatedRoute) }),
        ]),
        AddonCompetencyPlanListPage,
    );
    protected loaded = false;
    protected failed = false;

    /** Whose plans these are, unless they are the reader's own. */
    protected owner?: string;
    private readonly logView = CoreTime.once(() => this.performLogView());

    async ngAfterViewInit(): Promise<void> {
        void AddonCompetencyHelper.getOtherUser(this.plans.getSource().USER_ID).then(
            user => (this.owner = user?.fullname),
        );
        await this.fetchLearningPlans();
        this.loaded = true;
        await this.plans.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.plans.destroy();
    }

    async fetchLearningPlans(): Promise<void> {
        try {
            await this.plans.load();
            this.failed = false;
            this.logView();
        } catch (error) {
            this.failed = !this.plans.items.length;
            void CoreDomUtils.showErrorModalDefault(error, 'addon.competency.errorgetplans', true);
        }
    }

    async refreshLearningPlans(refresher?: HTMLIonRefresherElement): Promise<void> {
        const source = this.plans.getSource();

        await ignoreErrors(source.invalidateCache());
        source.setDirty(true);
        await this.fetchLearningPlans();
        void refresher?.complete();
    }

    protected getStatusName({ status }: LearningPlan): string {
        return AddonCompetencyHelper.getPlanStatusName(status);
    }

    private performLogView(): void {
        const userId = this.plans.getSource().USER_ID ?? CoreSites.getCurrentSiteUserId();

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'tool_lp_data_for_plans_page',
            name: Translate.instant('addon.competency.userplans'),
            data: { userid: userId },
            url: `${LEARNING_PLANS_PATH}plans.php?userid=${userId}`,
        });
    }
}
