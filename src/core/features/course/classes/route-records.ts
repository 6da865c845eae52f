import type { ActivatedRoute } from '@angular/router';
import { CoreNavigator, type RouteOptions } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreCourse } from '../services/course';
import { CoreCourseHelper } from '../services/course-helper';
import type { CourseAnyRecord, CourseModuleRecord } from '../services/types';

// Pages are given these records when they open. A link, or an address that somebody has kept, tells only the ids.

export async function getCourseOfRoute(options?: RouteOptions): Promise<CourseAnyRecord> {
    const course = CoreNavigator.getRouteParam<CourseAnyRecord>('course', options);
    if (course?.id) {
        return course;
    }

    const courseId = CoreNavigator.getRouteNumberParam('courseId', options);

    return courseId
        ? (await CoreCourseHelper.getCourse(courseId)).course
        : CoreNavigator.getRequiredRouteParam('course', options);
}

export async function getModuleOfRoute(courseId: number, options?: RouteOptions): Promise<CourseModuleRecord> {
    const module = CoreNavigator.getRouteParam<CourseModuleRecord>('module', options);
    if (module?.id) {
        return module;
    }

    const moduleId = CoreNavigator.getRouteNumberParam('cmId', options);

    return moduleId ? CoreCourse.getModule(moduleId, courseId) : CoreNavigator.getRequiredRouteParam('module', options);
}

/** Goes back from a page that can't read its records, and says why. Whoever has gone on meanwhile stays where they are. */
export function leaveUnreadablePage(route: ActivatedRoute, error: unknown): void {
    if (CoreNavigator.isRouteActive(route)) {
        void CoreDomUtils.showErrorModal(error);
        void CoreNavigator.back();
    }
}
