import type { CoreSite } from '@core/classes/site/site';
import type { EnrolledCourseRecord } from '../types';

/** Applies a change of a course to the cached list of the user's courses, and to that of the courses opened last. */
export async function updateCachedLists(
    site: CoreSite,
    courseId: number,
    change: Partial<EnrolledCourseRecord>,
    keys: { own: string; recent: string },
): Promise<void> {
    let changed: EnrolledCourseRecord | undefined;
    const apply = (courses: EnrolledCourseRecord[]): void => {
        const course = courses.find(({ id }) => id === courseId);
        changed = course ? Object.assign(course, change) : changed;
    };

    await site.editWsCacheForKey(keys.own, apply);
    await site.editWsCacheForKey<EnrolledCourseRecord[]>(keys.recent, courses => {
        apply(courses);
        if (changed && change.lastaccess) {
            courses.splice(0, courses.length, changed, ...courses.filter(({ id }) => id !== courseId));
        }
    });
    await site.invalidateWsCacheForKey(keys.recent);
}
