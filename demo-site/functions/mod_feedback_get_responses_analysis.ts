import type { FeedbackResponse } from '../content/activities/feedback';
import { fullName } from '../content/people';
import { getFeedbackFor, getItemId, getResponses, printValue, requireReports } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

const responses = list({ id: int(), name: text(), printval: text(), rawval: text() });

export default defineFunction({
    parameters: {
        feedbackid: int(),
        groupid: int().default(0),
        page: int().default(0),
        perpage: int().default(0),
        courseid: int().optional(),
    },
    answer: {
        attempts: list({
            id: int(),
            courseid: int(),
            userid: int(),
            timemodified: int(),
            fullname: text(),
            responses,
        }),
        totalattempts: int(),
        anonattempts: list({ id: int(), courseid: int(), number: int(), responses }),
        totalanonattempts: int(),
        warnings: warnings(),
    },
    run({ feedbackid, groupid, page, perpage }, call) {
        const feedback = getFeedbackFor(call, feedbackid);
        requireReports(call, feedback);

        const all = getResponses(call.site, feedback, groupid);
        const shown = perpage ? all.slice(page * perpage, (page + 1) * perpage) : all;
        const describe = ({ id, values }: FeedbackResponse) => ({
            id,
            courseid: feedback.course,
            responses: feedback.items.flatMap((item, index) => {
                const value = values[getItemId(feedback, index + 1)];

                return value === undefined
                    ? []
                    : [
                          {
                              id: getItemId(feedback, index + 1),
                              name: call.html(item.name ?? ''),
                              printval: printValue(item, value),
                              rawval: value,
                          },
                      ];
            }),
        });

        return {
            attempts: feedback.anonymous
                ? []
                : shown.map(response => ({
                      ...describe(response),
                      userid: response.user,
                      timemodified: response.timemodified,
                      fullname: fullName(call.site.users.get(response.user)),
                  })),
            totalattempts: feedback.anonymous ? 0 : all.length,
            anonattempts: feedback.anonymous
                ? shown.map(response => ({ ...describe(response), number: all.indexOf(response) + 1 }))
                : [],
            totalanonattempts: feedback.anonymous ? all.length : 0,
            warnings: [],
        };
    },
});
