import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import type { UserSummary } from '@core/features/user/services/types';
import { AddonCompetency } from '../services/competency';
import { AddonCompetencyHelper } from '../services/competency-helper';
import type { LearningPlanReply, PlanCompetencyItem } from '../services/types';

/** The competencies of a learning plan. */
export class AddonCompetencyPlanCompetenciesSource extends CoreRoutedItemsManagerSource<PlanCompetencyItem> {
    /** The plan with all that the site tells of it, once loaded. */
    plan?: LearningPlanReply;

    /** Whose plan it is, unless it is the reader's own. */
    user?: UserSummary;

    constructor(readonly PLAN_ID: number) {
        super();
    }

    override getItemPath({ competency }: PlanCompetencyItem): string {
        return String(competency.id);
    }

    async invalidateCache(): Promise<void> {
        await AddonCompetency.invalidateLearningPlan(this.PLAN_ID);
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<PlanCompetencyItem>> {
        const plan = await AddonCompetency.getLearningPlan(this.PLAN_ID);

        this.user = await AddonCompetencyHelper.getOtherUser(plan.plan.userid);
        this.plan = plan;

        return { items: plan.competencies };
    }
}
