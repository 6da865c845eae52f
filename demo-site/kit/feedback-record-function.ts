/*
 * Builds site functions that report one response of the caller to a feedback. The finder passed in
 * decides which response counts, and the name passed in becomes the key of the record in both the
 * declared answer and the result, so the two can't drift apart.
 */
import { missingRecord } from './errors';
import type { getUnfinished } from './feedback';
import { getFeedbackFor } from './feedback';
import { defineFunction, type SiteFunction } from './function';
import { int, record, warnings } from './types';

/** Declares a function that tells when the caller has answered a feedback, under the name that the site gives to it. */
export function defineFeedbackRecordFunction(name: string, find: typeof getUnfinished): SiteFunction {
    return defineFunction({
        parameters: { feedbackid: int(), courseid: int().optional() },
        answer: {
            [name]: record({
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
            const response = find(call.site, feedback, call.user);

            // No response is an error here, whereas the function for values answers with an empty
            // list.
            if (!response) {
                throw missingRecord('feedback_completed');
            }

            // The key is known only at run time, so the type can't be checked and the cast stands
            // in. An anonymous feedback gives 1, a named one 2.
            return {
                [name]: {
                    id: response.id,
                    feedback: feedbackid,
                    userid: response.user,
                    timemodified: response.timemodified,
                    anonymous_response: feedback.anonymous ? 1 : 2,
                },
                warnings: [],
            } as never;
        },
    });
}
