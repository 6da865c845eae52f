import type { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import type { AnyLoader } from '@core/classes/loader/loader';
import { CoreNavigator, type RouteOptions } from '@core/services/navigator';
import { Translate } from '@core/singletons/translate';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { CoreCourse } from '../services/course';
import { CoreCourseHelper } from '../services/course-helper';
import type { CourseAnyRecord, CourseModuleRecord } from '../services/types';

// Pages are given these records when they open. A link, or an address that somebody has kept, tells only the ids.

export async function getCourseOfRoute(options?: RouteOptions): Promise<CourseAnyRecord> {
    const course = CoreNavigator.getRouteObjectParam<CourseAnyRecord>('course', options);
    if (course?.id) {
        return course;
    }

    const courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', options);

    try {
        return (await CoreCourseHelper.getCourse(courseId)).course;
    } catch (error) {
        throw isPassingTrouble(error) ? error : new CoreError(Translate.instant('core.course.coursenotfound'));
    }
}

export async function getModuleOfRoute(courseId: number, options?: RouteOptions): Promise<CourseModuleRecord> {
    const module = CoreNavigator.getRouteObjectParam<CourseModuleRecord>('module', options);
    if (module?.id) {
        return module;
    }

    return CoreCourse.getModule(CoreNavigator.getRequiredRouteNumberParam('cmId', options), courseId);
}

/**
 * Reads records for a page's loader. What the site doesn't have, or not for the user, leads back. While the site can't be
 * reached the page stays, and its loader offers another try.
 */
export async function readForPage<T>(loader: AnyLoader, route: ActivatedRoute, read: () => Promise<T>): Promise<T> {
    try {
        return await read();
    } catch (error) {
        if (!isPassingTrouble(error)) {
            loader.leave(error, route);
        }

        throw error;
    }
}
