import { hasSameWords } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { AddonModFeedback } from './feedback';
import { getAnswerText } from './item-forms';
import { fillStoredValues, isMultichoice } from './pages';
import type { FeedbackItem, FeedbackPageResponses } from './types';

/** The questions of a page with their answers, for who wants to read them where the form can't open any more. */
export async function describeAnswers(
    feedbackId: number,
    responses: FeedbackPageResponses,
    siteId: string,
): Promise<string> {
    return describeItems(await readAnswers(feedbackId, responses, siteId));
}

export async function describeItems(items: FeedbackItem[]): Promise<string> {
    const paragraphs = await Promise.all(
        items.map(async item => {
            const lines = [await getPlainName(item.name), await getAnswerText(item)];

            return lines[1] && `<p>${lines.map(line => CoreTextUtils.escapeHTML(line)).join('<br>')}</p>`;
        }),
    );

    return paragraphs.join('');
}

/** The questions that a page answers, with those answers. */
export async function readAnswers(
    feedbackId: number,
    responses: FeedbackPageResponses,
    siteId: string,
): Promise<FeedbackItem[]> {
    const readingStrategy = ReadingStrategy.PREFER_CACHE;
    const { items } = await AddonModFeedback.getItems(feedbackId, { readingStrategy, siteId });

    fillStoredValues(items, [{ responses }]);

    return items.filter(({ rawValue }) => rawValue !== undefined);
}

/** Whether a question was answered in the same way, whatever the site has made of the words. */
export function isSameAnswer(item: FeedbackItem, ...answers: (number | string | undefined)[]): boolean {
    const [a, b] = answers.map((answer = '') => (isMultichoice(item) && Number(answer) === 0 ? '' : String(answer)));

    return hasSameWords(a, b);
}
