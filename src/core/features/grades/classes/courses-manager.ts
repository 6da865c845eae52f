/*
 * Records that the list of courses was viewed, first on the site and then in analytics; everything
 * else about the list is inherited.
 */
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import { GRADES_OVERVIEW_PATH } from '@core/site-protocol/grades';
import { ignoreErrors } from '@core/utils/promises';
import { CoreGrades } from '../services/grades';
import type { CourseGradeSummary } from '../services/types';
import type { CoreGradesCoursesSource } from './courses-source';

/** The list of courses on a screen. */
export class CoreGradesCoursesManager extends CoreListItemsManager<CourseGradeSummary, CoreGradesCoursesSource> {
    protected override async logActivity(): Promise<void> {
        // A failed log on the site, for example without a connection, is swallowed, so that the
        // analytics event still follows.
        await ignoreErrors(CoreGrades.logCoursesGradesView());

        // Not awaited: the caller's promise resolves without waiting for the event to be sent.
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'gradereport_overview_view_grade_report',
            name: Translate.instant('core.grades.grades'),
            data: { courseId: CoreSites.getCurrentSiteHomeId(), category: 'grades' },
            url: `${GRADES_OVERVIEW_PATH}index.php`,
        });
    }
}
