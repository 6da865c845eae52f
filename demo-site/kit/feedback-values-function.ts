/*
 * Builds site functions that list what the caller has answered in one response, chosen by the
 * finder passed in. The stored values, keyed by item id, become one entry for each item.
 */
import type { getUnfinished } from './feedback';
import { getFeedbackFor } from './feedback';
import { defineFunction, type SiteFunction } from './function';
import { int, list, text, warnings } from './types';

/** Declares a function that tells the caller's own answers to a feedback. */
export function defineFeedbackValuesFunction(find: typeof getUnfinished): SiteFunction {
    return defineFunction({
        parameters: { feedbackid: int(), courseid: int().optional() },
        answer: {
            responses: list({ id: int(), course_id: int(), item: int(), completed: int(), value: text() }),
            warnings: warnings(),
        },
        run({ feedbackid }, call) {
            const feedback = getFeedbackFor(call, feedbackid);
            const response = find(call.site, feedback, call.user);

            // Without a response the list is empty. Object.entries turns the keys into strings, so
            // "7002" becomes the number 7002 again, which serves as both id and item.
            return {
                responses: Object.entries(response?.values ?? {}).map(([item, value]) => ({
                    id: Number(item),
                    course_id: feedback.course,
                    item: Number(item),
                    completed: response?.id ?? 0,
                    value,
                })),
                warnings: [],
            };
        },
    });
}
