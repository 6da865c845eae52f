import { Injectable } from '@angular/core';
import { CoreCourseProvider } from '@core/features/course/services/course';
import type {
    CourseAccess,
    CourseTabDisplayData,
    CourseTabHandler,
} from '@core/features/course/services/course-options-delegate';
import type { CourseAnyRecord } from '@core/features/course/services/types';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { COURSE_TAB_PAGE_NAME } from '../../constants';

/** What a course teaches, a tab beside its contents. Most courses have none. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyCourseOptionHandlerService implements CourseTabHandler {
    readonly name = 'AddonCompetency';
    readonly priority = 300;
    readonly needsFunction = 'tool_lp_data_for_course_competencies_page';

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForCourse(
        courseId: number,
        { type }: CourseAccess,
        navOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        if (type === CoreCourseProvider.ACCESS_GUEST || navOptions?.['competencies'] === false) {
            return false;
        }

        const { AddonCompetency } = await import('../competency');

        return AddonCompetency.canViewUserCompetenciesInCourse(courseId);
    }

    async invalidateEnabledForCourse(courseId: number): Promise<void> {
        const { AddonCompetency } = await import('../competency');

        await AddonCompetency.invalidateCourseCompetencies(courseId);
    }

    getDisplayData(): CourseTabDisplayData {
        return {
            title: 'addon.competency.competencies',
            class: 'addon-competency-course-handler',
            page: COURSE_TAB_PAGE_NAME,
        };
    }

    async prefetch({ id }: CourseAnyRecord): Promise<void> {
        const { AddonCompetency } = await import('../competency');
        const { competencies } = await AddonCompetency.getCourseCompetencies(id, undefined, undefined, true);

        await Promise.all(
            competencies.map(({ competency }) =>
                AddonCompetency.getCompetencyInCourse(id, competency.id, undefined, undefined, true),
            ),
        );
    }
}

export const AddonCompetencyCourseOptionHandler = makeSingleton(AddonCompetencyCourseOptionHandlerService);
