/*
 * Lists the courses that match one field and value. The field picks a test from a table, and the
 * courses that pass it are then cut down to those the caller may see before they are described.
 */
import { courses, type Course } from '../content/courses';
import { isTeacher } from '../kit/access';
import { courseDetails, describeCourse } from '../kit/course-records';
import { invalidParameter } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { list, text, warnings } from '../kit/types';

const FIELDS: Record<string, (course: Course, value: string) => boolean> = {
    '': () => true,
    id: ({ id }, value) => id === Number(value),
    // With '2,5' the courses 2 and 5 match; they come in the order of the table, not of the value.
    ids: ({ id }, value) => value.split(',').map(Number).includes(id),
    shortname: ({ shortname }, value) => shortname === value,
    // No course matches, so asking for this field gives an empty list instead of an error.
    idnumber: () => false,
    category: ({ category }, value) => category === Number(value),
};

export default defineFunction({
    parameters: { field: text().default(''), value: text().default('') },
    answer: { courses: list(courseDetails), warnings: warnings() },
    run({ field, value }, call) {
        const { site, user } = call;

        if (!(field in FIELDS)) {
            throw invalidParameter('Invalid field name');
        }

        // Hidden courses stay in the answer only for those who teach them.
        return {
            courses: site
                .rows(courses)
                .all.filter(course => FIELDS[field](course, value))
                .filter(({ id, visible }) => visible || isTeacher(site, user, id))
                .map(course => describeCourse(call, course)),
            warnings: [],
        };
    },
});
