/*
 * Lists the H5P attempts of the given users, grouped by user.
 */
import { defineFunction } from '../kit/function';
import { describeUserAttempts, getH5PActivityFor, requireReviewer, userAttempts } from '../kit/h5p';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { h5pactivityid: int(), userids: list(int()).default([]) },
    answer: { activityid: int(), usersattempts: list(userAttempts), warnings: warnings() },
    run({ h5pactivityid, userids }, call) {
        const activity = getH5PActivityFor(call, h5pactivityid);
        // An empty list means the caller: user 7 sending none gets ids [7].
        const ids = userids.length ? userids : [call.user.id];
        // Each id is checked before the first is described, so one refusal ends the call without a
        // partial answer.
        ids.forEach(id => requireReviewer(call, activity, id));

        return {
            activityid: activity.id,
            usersattempts: ids.map(id => describeUserAttempts(call.site, activity, id)),
            warnings: [],
        };
    },
});
