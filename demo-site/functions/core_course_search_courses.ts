/*
 * Searches the visible courses by words and answers one page of them with the total number of
 * hits. The total is taken before paging, so a client can tell how many pages there are.
 */
import { courses, SITE_HOME_ID } from '../content/courses';
import { courseDetails, describeCourse, getOwnCourses } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { bool, int, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        criterianame: oneOf('search'),
        criteriavalue: text(),
        page: int().default(0),
        perpage: int().default(0),
        requiredcapabilities: list(text()).default([]),
        limittoenrolled: bool().default(false),
        onlywithcompletion: bool().default(false),
    },
    answer: { total: int(), courses: list(courseDetails), warnings: warnings() },
    run({ criteriavalue, page, perpage, limittoenrolled }, call) {
        const { site, user } = call;
        // Blank input leaves no words, and then each course matches.
        const words = criteriavalue.toLowerCase().split(/\s+/).filter(Boolean);
        const visible = site.rows(courses).all.filter(course => course.visible && course.id !== SITE_HOME_ID);
        // All words must occur, in any order and also inside longer words, across the full name,
        // short name and summary.
        const found = (limittoenrolled ? getOwnCourses(site, user, visible) : visible).filter(course => {
            const text = `${course.fullname} ${course.shortname} ${course.summary}`.toLowerCase();

            return words.every(word => text.includes(word));
        });
        // Without a page size, page 0 holds all hits. With 10 per page, page 1 is the slice from
        // 10 to 20.
        const size = perpage || found.length;

        return {
            total: found.length,
            courses: found.slice(page * size, (page + 1) * size).map(course => describeCourse(call, course)),
            warnings: [],
        };
    },
});
