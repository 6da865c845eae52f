import { courses, type Course } from '../content/courses';
import type { Site } from '../site';
import { getEnrolmentMethods, type EnrolmentMethod } from './course-records';
import { missingRecord } from './errors';

/** The course that a way in belongs to. */
export function getEnrolmentMethod(
    site: Site,
    instanceId: number,
    wanted: EnrolmentMethod['type'],
): { course: Course; method: EnrolmentMethod } {
    for (const course of site.rows(courses).all) {
        const method = getEnrolmentMethods(course).find(({ id, type }) => id === instanceId && type === wanted);

        if (method) {
            return { course, method };
        }
    }

    throw missingRecord('enrol');
}
