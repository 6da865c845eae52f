import { describeItem, feedbackItem, getFeedbackFor } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { feedbackid: int(), courseid: int().optional() },
    answer: { items: list(feedbackItem), warnings: warnings() },
    run({ feedbackid }, call) {
        const feedback = getFeedbackFor(call, feedbackid);

        return { items: feedback.items.map(item => describeItem(call, feedback, item)), warnings: [] };
    },
});
