/*
 * Answers the group mode of one activity, with 0 for an activity that has none set.
 */
import { getModuleFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { cmid: int() },
    answer: { groupmode: int(), warnings: warnings() },
    run: ({ cmid }, { site, user }) => ({
        groupmode: getModuleFor(site, user, cmid).activity.groupmode ?? 0,
        warnings: [],
    }),
});
