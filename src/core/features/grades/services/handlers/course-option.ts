/*
 * Offers a tab in a course that leads to a page of grades. A course must first show a gradebook at
 * all; then the user's permission to view all grades is compared with a flag of the class. A
 * subclass that flips the flag gets its tab just where this one has none. The grades services are
 * imported inside the methods, so they load when a check first needs them.
 */
import { Injectable } from '@angular/core';
import type {
    CourseAccess,
    CourseTabDisplayData,
    CourseTabHandler,
} from '@core/features/course/services/course-options-delegate';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';
import { COURSE_OPTION_NAME, COURSE_PAGE_NAME } from '../../constants';

/** The user's own grades, a tab beside the contents of a course. Who grades others has their list instead. */
@Injectable({ providedIn: 'root' })
export class CoreGradesCourseOptionHandlerService implements CourseTabHandler {
    readonly name: string = COURSE_OPTION_NAME;
    readonly priority: number = 400;
    readonly needsFunction = 'gradereport_user_get_grades_table';

    /**
     * Subclasses set this together with the page. isEnabledForCourse compares it with what the
     * user may do.
     */
    protected readonly isForGraders: boolean = false;
    protected readonly page: string = COURSE_PAGE_NAME;

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForCourse(
        courseId: number,
        accessData: CourseAccess,
        navOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        const { CoreGradesHelper } = await import('../grades-helper');

        if (!(await CoreGradesHelper.showGradebook(courseId, accessData, navOptions))) {
            return false;
        }

        const { CoreGrades } = await import('../grades');
        // A check that fails counts as not being a grader: the tab with the flag false shows, and
        // one with the flag true stays away.
        const isGrader = await CoreGrades.canViewAllGrades(courseId).catch(() => false);

        return isGrader === this.isForGraders;
    }

    async invalidateEnabledForCourse(courseId: number, navOptions?: CourseOptionFlags): Promise<void> {
        const [{ CoreGrades }, { CoreCourses }] = await Promise.all([
            import('../grades'),
            import('@core/features/courses/services/courses'),
        ]);

        // The list of courses is dropped only when the options hold no value for grades. A false
        // there is a value too, and keeps the list.
        await allPromises([
            CoreGrades.invalidateCourseGradesPermissionsData(courseId),
            navOptions?.['grades'] === undefined ? CoreCourses.invalidateUserCourses() : undefined,
        ]);
    }

    getDisplayData(): CourseTabDisplayData {
        return { title: 'core.grades.grades', class: 'core-grades-course-handler', page: this.page };
    }

    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        const { prefetchGrades } = await import('../prefetch');

        await prefetchGrades(id);
    }
}

export const CoreGradesCourseOptionHandler = makeSingleton(CoreGradesCourseOptionHandlerService);
