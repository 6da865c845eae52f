import { CoreSiteHome } from '@core/features/sitehome/services/sitehome';
import { CoreCoursesDashboard } from './dashboard';
import { CoreCoursesHelper } from './courses-helper';

/**
 * Reads what the first pages of the app show. They ask for it one after another: somebody who has just signed in for the first
 * time would wait for each answer. What fails here, they ask for again.
 */
export async function readFirstPages(siteId: string): Promise<void> {
    await Promise.allSettled([
        CoreSiteHome.isAvailable(siteId),
        CoreCoursesDashboard.getDashboardBlocks(undefined, siteId),
        CoreCoursesHelper.getUserCoursesWithOptions(undefined, undefined, undefined, undefined, { siteId }),
    ]);
}
