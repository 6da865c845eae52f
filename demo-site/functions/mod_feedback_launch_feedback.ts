/*
 * Tells a client at which page of a feedback to start or resume, after checking that the feedback
 * is open.
 */
import { findPage, getFeedbackFor, getUnfinished, requireOpen } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { feedbackid: int(), courseid: int().optional() },
    answer: { gopage: int(), warnings: warnings() },
    run({ feedbackid }, call) {
        const feedback = getFeedbackFor(call, feedbackid);
        requireOpen(call, feedback);

        const unfinished = getUnfinished(call.site, feedback, call.user);

        // Without an unfinished response the answer is page 0. Otherwise the search goes forward
        // from the saved page with the saved values, and -1 says that no page is left.
        return {
            gopage: unfinished ? (findPage(feedback, unfinished.page, 1, unfinished.values) ?? -1) : 0,
            warnings: [],
        };
    },
});
