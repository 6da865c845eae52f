/*
 * Sets or clears the caller's own completion mark on one activity, after resolving the module for
 * that user.
 */
import { COMPLETION_TRACKING } from '../../src/core/site-protocol/completion';
import { getModuleFor } from '../kit/access';
import { getTracking, markCompletion } from '../kit/completion';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { cmid: int(), completed: bool() },
    answer: { status: bool(), warnings: warnings() },
    run({ cmid, completed }, { site, user }) {
        const module = getModuleFor(site, user, cmid);

        // Only manual tracking may be changed by hand; an activity with automatic or no tracking
        // is refused before markCompletion runs.
        if (getTracking(site, module) !== COMPLETION_TRACKING.MANUAL) {
            throw refusal('cannotmanualctrack', 'Activity does not provide manual completion tracking');
        }

        markCompletion(site, user, module, completed);

        return { status: true, warnings: [] };
    },
});
