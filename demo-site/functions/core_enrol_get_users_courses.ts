/*
 * Lists the courses of the user with the given id, who need not be the caller. That user decides
 * which courses are found and described, while the caller decides whether hidden ones are shown.
 */
import { courses } from '../content/courses';
import { isTeacher } from '../kit/access';
import { describeEnrolledCourse, enrolledCourse, getOwnCourses } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { bool, int, list } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), returnusercount: bool().default(true) },
    answer: list(enrolledCourse),
    run({ userid, returnusercount }, call) {
        const { site, user } = call;
        const student = site.users.get(userid);

        return getOwnCourses(site, student, site.rows(courses).all)
            .filter(({ id, visible }) => visible || isTeacher(site, user, id))
            .map(course => {
                // Takes the count out of the record, so that it is missing altogether, not zero,
                // when it isn't wanted.
                const { enrolledusercount, ...described } = describeEnrolledCourse(call, course, student);

                return returnusercount ? { ...described, enrolledusercount } : described;
            });
    },
});
