/*
 * Decides whether a course shows an entry to its completion page, describes that entry, and
 * fetches the completion data ahead of time. The completion service is loaded with a dynamic
 * import inside the methods that use it, so importing this handler does not pull the service in.
 * No state is kept here: each answer is worked out from the course id and what the services
 * return.
 */
import { Injectable } from '@angular/core';
import { CoreCourseProvider } from '@core/features/course/services/course';
import type {
    CourseAccess,
    CourseMenuDisplayData,
    CourseTabHandler,
    CourseWithOptions,
} from '@core/features/course/services/course-options-delegate';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { COMPLETION_PAGE_NAME } from '../../constants';

/** Leads from the summary of a course to what is left to do in it. */
@Injectable({ providedIn: 'root' })
export class AddonCourseCompletionCourseOptionHandlerService implements CourseTabHandler {
    readonly name = 'AddonCourseCompletion';
    readonly priority = 200;
    readonly needsFunction = 'core_completion_get_course_completion_status';
    readonly isMenuHandler = true;

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForCourse(courseId: number, { type }: CourseAccess): Promise<boolean> {
        // Guests are turned away before anything is imported or requested.
        if (type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }

        const [{ AddonCourseCompletion }, { CoreCourses }] = await Promise.all([
            import('../coursecompletion'),
            import('@core/features/courses/services/courses'),
        ]);
        // Teachers have nothing to complete.
        const { completionusertracked } = await CoreCourses.getUserCourse(courseId, true);

        // Only an explicit false stops here. If the course data leave completionusertracked
        // undefined, the two plugin checks still decide, first for the course and then for the
        // user, and the second runs only if the first gave a truthy answer.
        return (
            completionusertracked !== false &&
            (await AddonCourseCompletion.isPluginViewEnabledForCourse(courseId)) &&
            AddonCourseCompletion.isPluginViewEnabledForUser(courseId)
        );
    }

    async invalidateEnabledForCourse(courseId: number): Promise<void> {
        const { AddonCourseCompletion } = await import('../coursecompletion');

        await AddonCourseCompletion.invalidateCourseCompletion(courseId);
    }

    getMenuDisplayData({ id }: CourseWithOptions): CourseMenuDisplayData {
        return {
            title: 'addon.coursecompletion.completionmenuitem',
            icon: 'fas-list-check',
            class: 'addon-coursecompletion-course-handler',
            page: COMPLETION_PAGE_NAME,
            pageParams: { courseId: id },
        };
    }

    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        const { AddonCourseCompletion } = await import('../coursecompletion');

        // With both cache options off, an answer stored earlier is not accepted in place of a new
        // one. The undefined names no particular user.
        await AddonCourseCompletion.getCompletion(id, undefined, { getFromCache: false, emergencyCache: false });
    }
}

export const AddonCourseCompletionCourseOptionHandler = makeSingleton(AddonCourseCompletionCourseOptionHandlerService);
