import { firstValueFrom } from 'rxjs';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreSiteHome } from '@core/features/sitehome/services/sitehome';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreCoursesDashboard, CoreCoursesDashboardProvider } from './dashboard';
import { CoreCoursesHelper } from './courses-helper';

/**
 * Reads what the first pages of the app show. They ask for it one after another: somebody who has just signed in for the first
 * time would wait for each answer. What fails here, they ask for again.
 */
export async function readFirstPages(siteId: string): Promise<void> {
    // Questions that are put the way the pages do share answers that are on their way.
    const options = { siteId, readingStrategy: ReadingStrategy.STALE_WHILE_REVALIDATE };
    const site = await CoreSites.getSite(siteId);
    const userId = site.getUserId();
    const hasBlocks = await CoreCoursesDashboard.isAvailable(siteId);

    await Promise.allSettled([
        CoreSiteHome.isAvailable(siteId),
        hasBlocks && CoreCoursesDashboard.getDashboardBlocks(undefined, siteId),
        hasBlocks &&
            firstValueFrom(
                CoreCoursesDashboard.getDashboardBlocksObservable({
                    ...options,
                    myPage: CoreCoursesDashboardProvider.MY_PAGE_COURSES,
                }),
            ),
        firstValueFrom(CoreCoursesHelper.getUserCoursesWithOptionsObservable(options)),
        // For the menu of the account: its logo, and the entries that depend on the user.
        site.getPublicConfig(options),
        userId && CoreUser.getProfile(userId, undefined, false, siteId),
    ]);
}
