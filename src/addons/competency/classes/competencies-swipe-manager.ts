import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import type { CourseCompetencyItem, PlanCompetencyItem } from '../services/types';
import type { AddonCompetencyCourseCompetenciesSource } from './course-competencies-source';
import type { AddonCompetencyPlanCompetenciesSource } from './plan-competencies-source';

/** The competencies of a plan or of a course. */
export type CompetenciesSource = AddonCompetencyPlanCompetenciesSource | AddonCompetencyCourseCompetenciesSource;

/** Leads from one competency to the next of the same plan or course. */
export class AddonCompetencyCompetenciesSwipeManager extends CoreSwipeNavigationItemsManager<
    PlanCompetencyItem | CourseCompetencyItem,
    CompetenciesSource
> {}
