import { FEEDBACK_SEPARATORS, FEEDBACK_TOO_FEW_RESPONSES } from '../../src/core/site-protocol/feedback';
import { isTeacher } from '../kit/access';
import { noPermission } from '../kit/errors';
import {
    describeItem,
    feedbackItem,
    getChoices,
    getFeedbackFor,
    getFinished,
    getItemId,
    getResponses,
    printValue,
} from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { int, list, record, text, warnings } from '../kit/types';

/** Fewer would tell who has answered what. */
const ANONYMOUS_MINIMUM = 2;

export default defineFunction({
    parameters: { feedbackid: int(), groupid: int().default(0), courseid: int().optional() },
    answer: {
        completedcount: int(),
        itemscount: int(),
        itemsdata: list({ item: record(feedbackItem), data: list(text()) }),
        warnings: warnings(),
    },
    run({ feedbackid, groupid }, call) {
        const { site, user } = call;
        const feedback = getFeedbackFor(call, feedbackid);
        const mayLook = feedback.publishstats && getFinished(site, feedback, user);
        if (!mayLook && !isTeacher(site, user, feedback.course)) {
            throw noPermission('View the analysis');
        }

        const responses = getResponses(site, feedback, groupid);
        const questions = feedback.items.filter(({ typ }) => !['label', 'pagebreak', 'captcha'].includes(typ));
        const isHidden = !!feedback.anonymous && responses.length < ANONYMOUS_MINIMUM;

        return {
            completedcount: responses.length,
            itemscount: questions.length,
            itemsdata: isHidden
                ? []
                : questions.map(item => {
                      const id = getItemId(feedback, feedback.items.indexOf(item) + 1);
                      const values = responses.map(response => response.values[id]).filter(Boolean);

                      return { item: describeItem(call, feedback, item), data: analyse(item, values) };
                  }),
            warnings: isHidden
                ? [{ warningcode: FEEDBACK_TOO_FEW_RESPONSES, message: 'There are too few responses to be shown.' }]
                : [],
        };
    },
});

function analyse(item: Parameters<typeof printValue>[0], values: string[]): string[] {
    if (item.typ === 'info') {
        return values.map(value => JSON.stringify({ show: printValue(item, value) }));
    }
    if (!item.typ.startsWith('multichoice')) {
        return values;
    }

    const weights = (item.presentation ?? '')
        .split(FEEDBACK_SEPARATORS.LINE)
        .map(line => parseInt(line.split(FEEDBACK_SEPARATORS.MULTICHOICE_TYPE).at(-1) ?? '', 10));

    return getChoices(item).map((answertext, index) => {
        const answercount = values.filter(value =>
            value.split(FEEDBACK_SEPARATORS.LINE).includes(String(index + 1)),
        ).length;
        const quotient = values.length ? answercount / values.length : 0;
        const rating =
            item.typ === 'multichoicerated' ? { value: weights[index], avg: weights[index] * quotient } : undefined;

        return JSON.stringify({ answertext, answercount, quotient, ...rating });
    });
}
