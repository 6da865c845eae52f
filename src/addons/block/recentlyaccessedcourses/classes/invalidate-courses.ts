/*
 * Drops the stored data behind a block's course cards: the list, the completion of each course,
 * the course options and the records read by ids.
 */
import { AddonCourseCompletion } from '@addons/coursecompletion/services/coursecompletion';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreCourses } from '@core/features/courses/services/courses';
import { allPromises } from '@core/utils/promises';

/** Forgets what is stored of the courses that a block shows, and of their list. */
export async function invalidateListedCourses(courseIds: number[], invalidateList: Promise<unknown>): Promise<void> {
    // Completion is dropped once the list has settled, even if that failed. The options get an id
    // only for exactly one course: [7] passes 7, [7, 9] passes undefined.
    await allPromises([
        invalidateList.finally(() =>
            Promise.all(courseIds.map(id => AddonCourseCompletion.invalidateCourseCompletion(id))),
        ),
        CoreCourseOptionsDelegate.clearAndInvalidateCoursesOptions(courseIds.length === 1 ? courseIds[0] : undefined),
        ...(courseIds.length ? [CoreCourses.invalidateCoursesByField('ids', courseIds.join(','))] : []),
    ]);
}
