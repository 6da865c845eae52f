/*
 * Finds the course behind an enrolment method and enters users as students. Methods are worked out
 * from each course, so a lookup goes through the courses until one yields a match.
 */
import { courses, enrolments, type Course } from '../content/courses';
import type { Site } from '../site';
import { getEnrolmentMethods, type EnrolmentMethod } from './course-records';
import { now } from './clock';
import { missingRecord } from './errors';

/** The course that a way in belongs to. */
export function getEnrolmentMethod(
    site: Site,
    instanceId: number,
    wanted: EnrolmentMethod['type'],
): { course: Course; method: EnrolmentMethod } {
    for (const course of site.rows(courses).all) {
        // The type has to match as well: the id of a method of another type ends as a missing
        // record.
        const method = getEnrolmentMethods(course).find(({ id, type }) => id === instanceId && type === wanted);

        if (method) {
            return { course, method };
        }
    }

    throw missingRecord('enrol');
}

/** Lets somebody take a course. */
export function enrol(site: Site, user: number, course: number): void {
    // An existing enrolment stays as it is, with its role and times.
    if (!site.rows(enrolments).first({ course, user })) {
        site.rows(enrolments).add({
            course,
            user,
            role: 'student',
            timecreated: now(),
            lastaccess: 0,
            isfavourite: false,
        });
    }
}
