/*
 * Searches the users of one course by full name and answers the asked page. Matching comes before
 * paging, so pages count hits, and only the users on the page are described.
 */
import { fullName } from '../content/people';
import { getCourseFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { bool, int, list, text } from '../kit/types';
import { courseUserRecord, describeCourseUser, getCourseUsers } from '../kit/user-records';

export default defineFunction({
    parameters: {
        courseid: int(),
        search: text(),
        searchanywhere: bool(),
        page: int(),
        perpage: int(),
        contextid: int().optional(),
    },
    answer: list(courseUserRecord),
    run({ courseid, search, searchanywhere, page, perpage }, call) {
        getCourseFor(call.site, call.user, courseid);
        const wanted = search.toLocaleLowerCase();

        return getCourseUsers(call, courseid)
            .filter(user => {
                const name = fullName(user).toLocaleLowerCase();

                // Without searchanywhere the full name has to begin with the text, so a last name
                // alone finds nobody when the first name leads.
                return searchanywhere ? name.includes(wanted) : name.startsWith(wanted);
            })
            .slice(page * perpage, (page + 1) * perpage)
            .map(user => describeCourseUser(call, user, courseid));
    },
});
