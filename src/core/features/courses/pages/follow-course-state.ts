import { CoreCoursesProvider } from '../services/courses';
import type { ListedCourseRecord, MyCoursesUpdatedData } from '../services/types';

/** Shows in a list that a course was starred or hidden elsewhere. */
export function followCourseState(courses: ListedCourseRecord[], change: MyCoursesUpdatedData): void {
    const { action, courseId, state, value } = change;
    const course = courses.find(({ id }) => id === courseId);

    if (course && action === CoreCoursesProvider.ACTION_STATE_CHANGED) {
        course[state === CoreCoursesProvider.STATE_HIDDEN ? 'hidden' : 'isfavourite'] = !!value;
    }
}
