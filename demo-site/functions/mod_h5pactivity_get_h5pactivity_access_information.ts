/*
 * Tells the caller what they may do in an H5P activity. One test decides it: a reviewer may add
 * activities and review attempts, anyone else may submit, and both may view.
 */
import { defineFunction } from '../kit/function';
import { getH5PActivityFor, isReviewer } from '../kit/h5p';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { h5pactivityid: int() },
    answer: {
        canview: bool().optional(),
        canaddinstance: bool().optional(),
        cansubmit: bool().optional(),
        canreviewattempts: bool().optional(),
        warnings: warnings(),
    },
    run({ h5pactivityid }, call) {
        // The activity is looked up first, because the role is judged for it.
        const isTeacher = isReviewer(call.site, call.user, getH5PActivityFor(call, h5pactivityid));

        return {
            canview: true,
            canaddinstance: isTeacher,
            cansubmit: !isTeacher,
            canreviewattempts: isTeacher,
            warnings: [],
        };
    },
});
