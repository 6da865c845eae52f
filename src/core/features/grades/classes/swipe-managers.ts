import type { ActivatedRouteSnapshot } from '@angular/router';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import type { CoreUserParticipantsSource } from '@core/features/user/classes/participants-source';
import type { UserProfileRecord } from '@core/features/user/services/types';
import type { CourseGradeSummary } from '../services/types';
import type { CoreGradesCoursesSource } from './courses-source';

/** Leads from the user's grades in one course to those in the next. */
export class CoreGradesCourseCoursesSwipeManager extends CoreSwipeNavigationItemsManager<
    CourseGradeSummary,
    CoreGradesCoursesSource
> {
    override getPageTitle(): string | undefined {
        return this.getSelectedItem()?.courseFullName;
    }
}

/** Leads from one participant's grades in a course to those of the next. */
export class CoreGradesCourseParticipantsSwipeManager extends CoreSwipeNavigationItemsManager<
    UserProfileRecord,
    CoreUserParticipantsSource
> {
    override getPageTitle(): string | undefined {
        return this.getSelectedItem()?.fullname;
    }

    protected override getSelectedItemPathFromRoute(route: ActivatedRouteSnapshot): string | null {
        return route.params['userId'] ?? null;
    }
}
