/*
 * Shows the list of a plan or a course and keeps it in step with the competency opened from it.
 * The route decides which source feeds the list manager, and the title follows from the class of
 * that source. The loader fills the manager through the source, and only then is the manager
 * started with the split view. Leaving the page destroys the manager.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import type { CompetenciesSource } from '../../classes/competencies-swipe-manager';
import { AddonCompetencyPlanCompetenciesSource } from '../../classes/plan-competencies-source';
import { getSourceOfRoute } from '../../classes/route-source';
import { AddonCompetencyListComponent } from '../../components/competency-list/competency-list';
import type { CourseCompetencyItem, PlanCompetencyItem } from '../../services/types';

/** The competencies of a plan or a course; on tablets with one of them beside the list. */
@Component({
    selector: 'page-addon-competency-competencies',
    imports: [AddonCompetencyListComponent, CoreLoadedComponent, CoreSplitViewComponent, PAGE_PARTS],
    templateUrl: './competencies.html',
})
export class AddonCompetencyCompetenciesPage implements AfterViewInit, OnDestroy, OnInit {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    competencies?: CoreListItemsManager<PlanCompetencyItem | CourseCompetencyItem, CompetenciesSource>;
    protected readonly loader = new CoreLoader({
        // A first reading uses `load`, a refresh `reload`. The manager is missing when `ngOnInit`
        // failed, hence the optional calls here and below.
        read: async (_, { isRefresh }) => (isRefresh ? this.competencies?.reload() : this.competencies?.load()),
        forget: async () => this.competencies?.getSource().invalidateCache(),
        errorText: 'addon.competency.errorgetcompetency',
    });
    protected title = '';
    private readonly route = inject(ActivatedRoute);

    ngOnInit(): void {
        try {
            const source = getSourceOfRoute(this.route);

            this.competencies = new CoreListItemsManager<PlanCompetencyItem | CourseCompetencyItem, CompetenciesSource>(
                source,
                this.route,
            );
            this.title =
                source instanceof AddonCompetencyPlanCompetenciesSource
                    ? 'addon.competency.learningplancompetencies'
                    : 'addon.competency.coursecompetencies';
        } catch (error) {
            // A route that yields no source ends here: `competencies` stays undefined and the
            // loader gets the error.
            this.loader.leave(error);
        }
    }

    async ngAfterViewInit(): Promise<void> {
        // `splitView` is set by the time this hook runs, not yet in `ngOnInit`. The reading is
        // awaited first so that the manager starts on a list that has been loaded.
        await this.loader.begin();
        await this.competencies?.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.competencies?.destroy();
    }

    /**
     * An arrow function keeps `this` when the list component calls it as its own input.
     */
    protected readonly select = async (item: PlanCompetencyItem | CourseCompetencyItem): Promise<void> =>
        this.competencies?.select(item);
}
