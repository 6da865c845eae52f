/*
 * Lists the submissions that getSubmissions yields for the caller, narrowed by user and by group,
 * and describes them.
 */
import { groups } from '../content/groups';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';
import { describeSubmission, getSubmissions, getWorkshopFor, submissionRecord } from '../kit/workshop';

export default defineFunction({
    parameters: {
        workshopid: int(),
        userid: int().default(0),
        groupid: int().default(0),
        page: int().default(0),
        perpage: int().default(0),
    },
    answer: { submissions: list(submissionRecord), totalcount: int(), totalfilesize: int(), warnings: warnings() },
    run({ workshopid, userid, groupid }, call) {
        const workshop = getWorkshopFor(call, workshopid);
        // A groupid of 0 leaves 0 here, which switches the filter off. A group without members
        // gives an empty list instead, which is truthy and lets nothing through.
        const members = groupid && call.site.rows(groups).get(groupid).members;
        // Both filters have to match if both are given.
        const found = getSubmissions(call, workshop).filter(
            ({ user }) => (!userid || user === userid) && (!members || members.includes(user)),
        );

        return {
            submissions: found.map(submission => describeSubmission(call, workshop, submission)),
            totalcount: found.length,
            totalfilesize: 0,
            warnings: [],
        };
    },
});
