/*
 * Answers the caller's own visible courses that fall into one class of the timeline, one page at a
 * time. Each course is described first and then sorted out, as some classes depend on its dates
 * and progress and others on flags of the description. The page is cut last, so offset and limit
 * count matching courses only.
 */
import { courses, type Course } from '../content/courses';
import { now } from '../kit/clock';
import { describeEnrolledCourse, enrolledCourse, getOwnCourses, getProgress } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { int, list, oneOf, text } from '../kit/types';

export default defineFunction({
    parameters: {
        classification: oneOf(
            'all',
            'allincludinghidden',
            'inprogress',
            'past',
            'future',
            'favourites',
            'hidden',
            'customfield',
        ),
        limit: int().default(0),
        offset: int().default(0),
        sort: text().default(''),
        customfieldname: text().default(''),
        customfieldvalue: text().default(''),
        searchvalue: text().default(''),
    },
    answer: { courses: list(enrolledCourse), nextoffset: int() },
    run({ classification, limit, offset }, call) {
        const { site, user } = call;
        // A missing or zero end date means no end, but full progress makes a course past even
        // before its end.
        const isPast = (course: Course): boolean =>
            (!!course.enddate && course.enddate < now()) || getProgress(site, user, course) === 100;
        const isFuture = ({ startdate }: Course): boolean => startdate > now();
        const found = getOwnCourses(site, user, site.rows(courses).where({ visible: true }))
            .map(course => ({ course, described: describeEnrolledCourse(call, course, user) }))
            .filter(({ course, described }) => {
                // Past and future can overlap: a finished course that starts tomorrow is in both,
                // and so not in progress.
                switch (classification) {
                    case 'past':
                        return isPast(course);
                    case 'future':
                        return isFuture(course);
                    case 'inprogress':
                        return !isPast(course) && !isFuture(course);
                    case 'favourites':
                        return described.isfavourite;
                    case 'hidden':
                        return described.hidden;
                    case 'all':
                        return !described.hidden;
                    default:
                        // Lets 'allincludinghidden' through with hidden courses included, while
                        // 'customfield' finds nothing.
                        return classification !== 'customfield';
                }
            })
            .map(({ described }) => described)
            .slice(offset, limit ? offset + limit : undefined);

        // Where the next page starts: offset 10 with 5 courses found gives 15, and an empty page
        // gives the offset back.
        return { courses: found, nextoffset: offset + found.length };
    },
});
