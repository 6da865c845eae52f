/*
 * Gives one page of action events for each requested course, in the order asked. The first map
 * finishes before the second starts, so a course lookup that throws ends the call before a page is
 * built.
 */
import { getCourseFor } from '../kit/access';
import { eventsPage, getEventsPage } from '../kit/action-events';
import { defineFunction } from '../kit/function';
import { int, list, record, text } from '../kit/types';

export default defineFunction({
    parameters: {
        courseids: list(int()),
        timesortfrom: int().default(0),
        limitnum: int().default(10),
        searchvalue: text().default(''),
    },
    answer: { groupedbycourse: list(record({ courseid: int(), ...eventsPage })) },
    run: ({ courseids, ...question }, call) => ({
        groupedbycourse: courseids
            .map(id => getCourseFor(call.site, call.user, id).id)
            .map(courseid => ({ courseid, ...getEventsPage(call, [courseid], question) })),
    }),
});
