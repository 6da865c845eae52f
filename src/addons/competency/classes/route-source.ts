import type { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreNavigator } from '@core/services/navigator';
import type { CompetenciesSource } from './competencies-swipe-manager';
import { AddonCompetencyCourseCompetenciesSource } from './course-competencies-source';
import { AddonCompetencyPlanCompetenciesSource } from './plan-competencies-source';

/**
 * The competencies that a page is about: those of the plan in its address, else of the course. Throws without either.
 *
 * @param route The page's own.
 */
export function getSourceOfRoute(route: ActivatedRoute): CompetenciesSource {
    const planId = CoreNavigator.getRouteNumberParam('planId', { route });

    return planId
        ? CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonCompetencyPlanCompetenciesSource, [planId])
        : CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonCompetencyCourseCompetenciesSource, [
              CoreNavigator.getRequiredRouteNumberParam('courseId', { route }),
              CoreNavigator.getRouteNumberParam('userId', { route }),
          ]);
}
