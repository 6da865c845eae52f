import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { ITEM_LIST_PARTS } from '@core/components/item-list/item-list';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyPlansSource } from '../../classes/plans-source';
import { AddonCompetencyHelper } from '../../services/competency-helper';
import type { LearningPlan } from '../../services/types';

/** Somebody's learning plans. */
@Component({
    selector: 'page-addon-competency-plan-list',
    imports: [CoreFormatDatePipe, CoreFormatTextDirective, ITEM_LIST_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './plan-list.html',
})
export class AddonCompetencyPlanListPage implements OnInit {
    readonly plans = new CoreListItemsManager<LearningPlan, AddonCompetencyPlansSource>(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonCompetencyPlansSource, [
            CoreNavigator.getRouteNumberParam('userId', { route: inject(ActivatedRoute) }),
        ]),
        AddonCompetencyPlanListPage,
    );

    protected readonly loader = new CoreLoader({
        list: this.plans,
        forget: () => this.plans.getSource().invalidateCache(),
        errorText: 'addon.competency.errorgetplans',
        logView: () => this.logView(),
    });

    /** Whose plans these are, unless they are the reader's own. */
    protected owner?: string;

    ngOnInit(): void {
        void AddonCompetencyHelper.getOtherUser(this.plans.getSource().USER_ID).then(
            user => (this.owner = user?.fullname),
        );
    }

    protected getStatusName({ status }: LearningPlan): string {
        return AddonCompetencyHelper.getPlanStatusName(status);
    }

    private logView(): void {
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
