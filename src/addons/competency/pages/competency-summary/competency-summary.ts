import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
import { AddonCompetencyAboutComponent } from '../../components/competency-about/competency-about';
import { AddonCompetency } from '../../services/competency';
import type { CompetencySummaryReply } from '../../services/types';
import { openCompetencySummary } from '../open-summary';

/** What a competency is about, whoever has it. */
@Component({
    selector: 'page-addon-competency-competency-summary',
    imports: [
        AddonCompetencyAboutComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        PAGE_PARTS,
    ],
    templateUrl: './competency-summary.html',
})
export class AddonCompetencyCompetencySummaryPage implements OnInit {
    competencyLoaded = false;
    competencyId!: number;
    competency?: CompetencySummaryReply['competency'];
    contextLevel?: string;
    contextInstanceId?: number;

    private readonly logView = CoreTime.once(() => this.performLogView());

    async ngOnInit(): Promise<void> {
        try {
            this.competencyId = CoreNavigator.getRequiredRouteNumberParam('competencyId');
            this.contextLevel = CoreNavigator.getRouteParam('contextLevel');
            this.contextInstanceId = CoreNavigator.getRouteNumberParam('contextInstanceId');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        await this.fetchCompetency();
        this.competencyLoaded = true;
    }

    async refreshCompetency(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonCompetency.invalidateCompetencySummary(this.competencyId));
        await this.fetchCompetency();
        void refresher?.complete();
    }

    protected readonly openSummary = (competencyId: number): Promise<boolean> =>
        openCompetencySummary(competencyId, this.contextLevel, this.contextInstanceId);

    private async fetchCompetency(): Promise<void> {
        try {
            this.competency = (await AddonCompetency.getCompetencySummary(this.competencyId)).competency;
            this.logView();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.competency.errorgetcompetency', true);
        }
    }

    private async performLogView(): Promise<void> {
        const { competencyId } = this;

        await ignoreErrors(AddonCompetency.logCompetencyView(competencyId));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_competency_competency_viewed',
            name: this.competency?.competency.shortname ?? '',
            data: { id: competencyId, category: 'competency' },
            url: `${LEARNING_PLANS_PATH}user_competency.php?id=${competencyId}`,
        });
    }
}
