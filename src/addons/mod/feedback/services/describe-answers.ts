import { ReadingStrategy } from '@core/classes/site/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModFeedback } from './feedback';
import { getAnswerText } from './item-forms';
import { fillStoredValues } from './pages';
import type { FeedbackPageResponses } from './types';

/** The questions of a page with their answers, for who wants to read them where the form can't open any more. */
export async function describeAnswers(
    feedbackId: number,
    responses: FeedbackPageResponses,
    siteId: string,
): Promise<string> {
    const readingStrategy = ReadingStrategy.PREFER_CACHE;
    const { items } = await AddonModFeedback.getItems(feedbackId, { readingStrategy, siteId });

    items.forEach(item => delete item.rawValue);
    fillStoredValues(items, [{ responses }]);

    return items
        .filter(({ rawValue }) => rawValue !== undefined && rawValue !== '')
        .map(item => {
            const answer = getAnswerText(item);

            return answer && `<p>${item.name}<br>${CoreTextUtils.escapeHTML(answer)}</p>`;
        })
        .join('');
}
