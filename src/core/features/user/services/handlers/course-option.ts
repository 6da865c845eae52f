/*
 * Offers the participants as a tab of a course and downloads them for offline use. Whether a
 * course has the tab is decided in steps: guests don't get it, then the navigation options count
 * if they say anything, and the user service is asked last. That service is imported inside the
 * methods, so it is loaded when one of them first needs it.
 */
import { Injectable } from '@angular/core';
import { CoreCourseProvider } from '@core/features/course/services/course';
import type {
    CourseAccess,
    CourseTabDisplayData,
    CourseTabHandler,
} from '@core/features/course/services/course-options-delegate';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

/** The people of a course, a tab beside its contents. */
@Injectable({ providedIn: 'root' })
export class CoreUserCourseOptionHandlerService implements CourseTabHandler {
    /** Path of the tab, below that of the course. */
    static readonly PAGE_NAME = 'participants';

    readonly name = 'CoreUserParticipants';
    readonly priority = 600;
    readonly needsFunction = 'core_enrol_get_enrolled_users';

    /**
     * Sets no condition for the site as a whole; `isEnabledForCourse` decides for each course.
     */
    isEnabled(): boolean {
        return true;
    }

    async isEnabledForCourse(
        courseId: number,
        { type }: CourseAccess,
        navOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        if (type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }

        const isEnabled = navOptions?.['participants'];
        // A plain false is an answer too and must not lead to the question below. Only undefined
        // does.
        if (isEnabled !== undefined) {
            return isEnabled;
        }

        const { CoreUser } = await import('../user');

        return CoreUser.isPluginEnabledForCourse(courseId);
    }

    async invalidateEnabledForCourse(courseId: number, navOptions?: CourseOptionFlags): Promise<void> {
        // When the options have an answer, `isEnabledForCourse` doesn't ask the service, so there
        // is nothing to invalidate for it.
        if (navOptions?.['participants'] === undefined) {
            const { CoreUser } = await import('../user');
            await CoreUser.invalidateParticipantsList(courseId);
        }
    }

    getDisplayData(): CourseTabDisplayData {
        return {
            title: 'core.user.participants',
            class: 'core-user-participants-handler',
            page: CoreUserCourseOptionHandlerService.PAGE_NAME,
        };
    }

    /** One page after the other: courses can have thousands of people. */
    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        // Read once, so that all pages come from the same site even if the user changes to another
        // meanwhile.
        const siteId = CoreSites.getCurrentSiteId();
        const { CoreUser, CoreUserProvider } = await import('../user');
        const limit = CoreUserProvider.PARTICIPANTS_LIST_LIMIT;
        let canLoadMore = true;

        // With a limit of 50, the pages would start at 0, 50 and 100, until one says that no more
        // follow. Each page's profiles are fetched before the next page is requested, and an error
        // ends the whole download.
        for (let from = 0; canLoadMore; from += limit) {
            const page = await CoreUser.getParticipants(id, from, limit, siteId, true);

            await CoreUser.prefetchProfiles(
                page.participants.map(user => user.id),
                id,
                siteId,
            );
            canLoadMore = page.canLoadMore;
        }
    }
}

export const CoreUserCourseOptionHandler = makeSingleton(CoreUserCourseOptionHandlerService);
