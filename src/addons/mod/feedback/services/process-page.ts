import { ReadingStrategy } from '@core/classes/site/types';
import { AddonModFeedback } from './feedback';
import { AddonModFeedbackOffline } from './feedback-offline';
import { AddonModFeedbackSync } from './feedback-sync';
import type { FeedbackPageResponses, FeedbackProcessPageOptions, FeedbackProcessPageResult } from './types';

/**
 * Takes the answers of a page: they are on the device first, then go to the site behind those of earlier pages. Where the site
 * can't be reached, the device finds the next page.
 */
export async function processPage(
    feedbackId: number,
    page: number,
    responses: FeedbackPageResponses,
    options: FeedbackProcessPageOptions,
): Promise<FeedbackProcessPageResult> {
    const { courseId, siteId, goPrevious = false, formHasErrors = false } = options;

    if (formHasErrors) {
        // The site would refuse the page. It stays half-written, also when its writer looks at another one.
        await AddonModFeedbackOffline.saveDraft(feedbackId, page, responses, courseId, siteId);

        return goPrevious ? findNextPage(feedbackId, page, options) : { jumpto: page, completed: false };
    }

    const waiting = await AddonModFeedbackOffline.getWaitingPages(feedbackId, siteId);
    const row = await AddonModFeedbackOffline.saveResponses(feedbackId, page, responses, courseId, siteId);

    for (const earlier of waiting.filter(stored => stored.page < page)) {
        if (!(await AddonModFeedbackSync.deliverPage(earlier, false, siteId))) {
            return findNextPage(feedbackId, page, options);
        }
    }

    return (await AddonModFeedbackSync.deliverPage(row, goPrevious, siteId)) ?? findNextPage(feedbackId, page, options);
}

async function findNextPage(
    feedbackId: number,
    page: number,
    { cmId, siteId, goPrevious }: FeedbackProcessPageOptions,
): Promise<FeedbackProcessPageResult> {
    const result = { jumpto: page, completed: false, offline: true };
    const readOptions = { cmId, siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };

    if (goPrevious) {
        const previous = page > 0 && (await AddonModFeedback.getPageJumpTo(feedbackId, page - 1, -1, readOptions));

        return { ...result, jumpto: previous || 0 };
    }

    const { hasnextpage } = await AddonModFeedback.getPageItemsWithValues(feedbackId, page, readOptions);
    const next = hasnextpage && (await AddonModFeedback.getPageJumpTo(feedbackId, page + 1, 1, readOptions));

    return next === false ? { ...result, completed: true } : { ...result, jumpto: next };
}
