import { missingRecord } from '../kit/errors';
import { getFeedbackFor, getFinished } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { int, record, warnings } from '../kit/types';

export default defineFunction({
    parameters: { feedbackid: int(), courseid: int().optional() },
    answer: {
        completed: record({
            id: int(),
            feedback: int(),
            userid: int(),
            timemodified: int(),
            anonymous_response: int(),
        }),
        warnings: warnings(),
    },
    run({ feedbackid }, call) {
        const feedback = getFeedbackFor(call, feedbackid);
        const response = getFinished(call.site, feedback, call.user);

        if (!response) {
            throw missingRecord('feedback_completed');
        }

        return {
            completed: {
                id: response.id,
                feedback: feedbackid,
                userid: response.user,
                timemodified: response.timemodified,
                anonymous_response: feedback.anonymous ? 1 : 2,
            },
            warnings: [],
        };
    },
});
