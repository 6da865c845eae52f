import { describeItem, feedbackItem, findPage, getFeedbackFor, getShownItems, getUnfinished } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { bool, int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { feedbackid: int(), page: int(), courseid: int().optional() },
    answer: { items: list(feedbackItem), hasprevpage: bool(), hasnextpage: bool(), warnings: warnings() },
    run({ feedbackid, page }, call) {
        const feedback = getFeedbackFor(call, feedbackid);
        const values = getUnfinished(call.site, feedback, call.user)?.values ?? {};

        return {
            items: getShownItems(feedback, page, values).map(item => describeItem(call, feedback, item)),
            hasprevpage: findPage(feedback, page, -1, values) !== undefined,
            hasnextpage: findPage(feedback, page, 1, values) !== undefined,
            warnings: [],
        };
    },
});
