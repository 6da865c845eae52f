/*
 * Reports the completion state of a course's tracked activities for one user. The caller's own
 * access to the course is settled first, then the right to look at somebody else, and only then
 * are records read.
 */
import { COMPLETION_TRACKING } from '../../src/core/site-protocol/completion';
import { defineCapabilities, getCourseFor, requireCapability } from '../kit/access';
import { getModules } from '../kit/activities';
import { getTracking } from '../kit/completion';
import { defineFunction } from '../kit/function';
import { getCompletionRecord } from '../kit/modules';
import { bool, int, list, text, warnings } from '../kit/types';

const SEE_OTHERS = 'report/progress:view';

// Registered while the module loads, so the capability is defined before run can ask for it.
defineCapabilities({ [SEE_OTHERS]: ['editingteacher'] });

export default defineFunction({
    parameters: { courseid: int(), userid: int() },
    answer: {
        statuses: list({
            cmid: int(),
            modname: text(),
            instance: int(),
            state: int(),
            timecompleted: int(),
            tracking: int(),
            overrideby: int().nullable(),
            valueused: bool(),
            hascompletion: bool(),
            isautomatic: bool(),
            istrackeduser: bool(),
            uservisible: bool(),
        }),
        warnings: warnings(),
    },
    run({ courseid, userid }, { site, user }) {
        getCourseFor(site, user, courseid);

        // Users need no capability for their own statuses.
        if (userid !== user.id) {
            requireCapability(site, user, SEE_OTHERS, courseid);
        }

        const student = site.users.get(userid);

        // Activities without tracking get no entry at all. The spread record supplies the state,
        // time and flags, and is computed for the requested student, not the caller.
        return {
            statuses: getModules(site, courseid)
                .filter(module => getTracking(site, module) !== COMPLETION_TRACKING.NONE)
                .map(module => ({
                    cmid: module.id,
                    modname: module.type.name,
                    instance: module.activity.id,
                    ...getCompletionRecord(site, student, module),
                })),
            warnings: [],
        };
    },
});
