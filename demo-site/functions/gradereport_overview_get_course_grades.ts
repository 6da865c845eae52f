/*
 * Lists course totals for the courses that are visible and show their grades. Each total is sent
 * twice, as a text with two decimals for display and as a raw text with five.
 */
import { courses } from '../content/courses';
import { getOwnCourses } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { getCourseTotal } from '../kit/gradebook';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int().default(0) },
    answer: {
        grades: list({ courseid: int(), grade: text(), rawgrade: text().nullable() }),
        warnings: warnings(),
    },
    // A userid of 0, the default, gathers the courses of the calling user.
    run: ({ userid }, { site, user }) => ({
        grades: getOwnCourses(site, userid ? site.users.get(userid) : user, site.rows(courses).all)
            .filter(({ showgrades, visible }) => showgrades && visible)
            .map(({ id }) => {
                const total = getCourseTotal(site, id, user);

                // Null means there is no total, which gives '-' and null. A total of 0 is a real
                // grade and gives '0.00' and '0.00000'.
                return {
                    courseid: id,
                    grade: total === null ? '-' : total.toFixed(2),
                    rawgrade: total === null ? null : total.toFixed(5),
                };
            }),
        warnings: [],
    }),
});
