/*
 * Answers true once getCourseFor has returned for the caller and course; nothing is stored about
 * the view.
 */
import { getCourseFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { competencyid: int(), userid: int(), courseid: int() },
    answer: bool(),
    run({ courseid }, { site, user }) {
        getCourseFor(site, user, courseid);

        return true;
    },
});
