/*
 * Shows what one competency is about, without a rating or a person. The route gives the id and,
 * optionally, the context in which names are formatted; the loader then reads the summary, shows
 * it and has the view logged. Links to related competencies open the same kind of page and pass
 * the context on, so it survives a chain of summaries.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
import { AddonCompetencyAboutComponent } from '../../components/competency-about/competency-about';
import { AddonCompetency } from '../../services/competency';
import type { CompetencySummaryReply } from '../../services/types';
import { openCompetencySummary } from '../open-summary';

/** What a competency is about, whoever has it. */
@Component({
    selector: 'page-addon-competency-competency-summary',
    imports: [AddonCompetencyAboutComponent, CoreFormatTextDirective, CoreLoadedComponent, PAGE_PARTS],
    templateUrl: './competency-summary.html',
})
export class AddonCompetencyCompetencySummaryPage implements OnInit {
    competencyId!: number;
    competency?: CompetencySummaryReply['competency'];
    contextLevel?: string;
    contextInstanceId?: number;

    protected readonly loader = new CoreLoader({
        // Reading and showing are separate steps: the returned function sets the field, so nothing
        // on the page changes until the loader calls it.
        read: async () => {
            const { competency } = await AddonCompetency.getCompetencySummary(this.competencyId);

            return () => (this.competency = competency);
        },
        forget: () => AddonCompetency.invalidateCompetencySummary(this.competencyId),
        errorText: 'addon.competency.errorgetcompetency',
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        try {
            // The required id comes first. If it is missing, the context is not read either and
            // the loader gets the error.
            this.competencyId = CoreNavigator.getRequiredRouteNumberParam('competencyId');
            this.contextLevel = CoreNavigator.getRouteParam('contextLevel');
            this.contextInstanceId = CoreNavigator.getRouteNumberParam('contextInstanceId');
        } catch (error) {
            this.loader.leave(error);
        }
    }

    /**
     * The context is looked up at the time of the click, after `ngOnInit` has filled it.
     */
    protected readonly openSummary = (competencyId: number): Promise<boolean> =>
        openCompetencySummary(competencyId, this.contextLevel, this.contextInstanceId);

    private async logView(): Promise<void> {
        // The id is taken before the wait and serves both the log and the event.
        const { competencyId } = this;

        // A failure to log the view on the site is swallowed, so the analytics event below is sent
        // all the same.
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
