import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import type { CompetenciesSource } from '../../classes/competencies-swipe-manager';
import { AddonCompetencyPlanCompetenciesSource } from '../../classes/plan-competencies-source';
import { getSourceOfRoute } from '../../classes/route-source';
import { AddonCompetencyListComponent } from '../../components/competency-list/competency-list';
import type { CourseCompetencyItem, PlanCompetencyItem } from '../../services/types';

/** The competencies of a plan or a course; on tablets with one of them beside the list. */
@Component({
    selector: 'page-addon-competency-competencies',
    imports: [
        AddonCompetencyListComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreSplitViewComponent,
        PAGE_PARTS,
    ],
    templateUrl: './competencies.html',
})
export class AddonCompetencyCompetenciesPage implements AfterViewInit, OnDestroy, OnInit {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    competencies?: CoreListItemsManager<PlanCompetencyItem | CourseCompetencyItem, CompetenciesSource>;
    protected loaded = false;
    protected title = '';
    private readonly route = inject(ActivatedRoute);

    ngOnInit(): void {
        try {
            const source = getSourceOfRoute(this.route);

            this.competencies = new CoreListItemsManager<PlanCompetencyItem | CourseCompetencyItem, CompetenciesSource>(
                source,
                AddonCompetencyCompetenciesPage,
            );
            this.title =
                source instanceof AddonCompetencyPlanCompetenciesSource
                    ? 'addon.competency.learningplancompetencies'
                    : 'addon.competency.coursecompetencies';
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    async ngAfterViewInit(): Promise<void> {
        if (!this.competencies) {
            return;
        }

        await this.load(() => this.competencies!.load());
        this.loaded = true;
        await this.competencies.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.competencies?.destroy();
    }

    async refreshCompetencies(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(this.competencies?.getSource().invalidateCache());
        await this.load(() => this.competencies!.reload());
        void refresher?.complete();
    }

    protected readonly select = async (item: PlanCompetencyItem | CourseCompetencyItem): Promise<void> =>
        this.competencies?.select(item);

    private async load(run: () => Promise<void>): Promise<void> {
        try {
            await run();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.competency.errorgetcompetency', true);
        }
    }
}
