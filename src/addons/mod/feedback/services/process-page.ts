import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { FEEDBACK_CAPTCHA_FIELD } from '@core/site-protocol/feedback';
import { Translate } from '@core/singletons/translate';
import type { FeedbackPageRow } from './database/offline';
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
    const { courseId, siteId, goPrevious = false, formHasErrors = false, isLast, seen } = options;

    if (formHasErrors) {
        // The site would refuse the page. It stays half-written, also when its writer looks at another one.
        await AddonModFeedbackOffline.saveDraft(feedbackId, page, responses, courseId, siteId, seen);

        return goPrevious ? findNextPage(feedbackId, page, options) : { jumpto: page, completed: false };
    }

    const stored = await AddonModFeedbackOffline.getPages(feedbackId, siteId);
    const row = await AddonModFeedbackOffline.saveResponses(
        ...([feedbackId, page, responses, courseId, siteId, seen, isLast] as const),
    );
    const answer = await deliverInOrder([...stored.filter(other => other.page < page), row], goPrevious, siteId);

    if (!answer && FEEDBACK_CAPTCHA_FIELD in responses) {
        // What proves that somebody is a person would be too old later.
        await AddonModFeedbackOffline.keepAsDraft(row, siteId);
        if (!goPrevious) {
            throw new CoreError(Translate.instant('addon.mod_feedback.captchaofflinewarning'));
        }
    }

    const result = answer ?? (await findNextPage(feedbackId, page, options));
    if (!goPrevious) {
        const next = result.completed ? undefined : result.jumpto;
        await AddonModFeedbackOffline.setAside(feedbackId, page, next, siteId);
    }

    return result;
}

/** Whether the device has all pages, so that the site gets a whole response with the next connection. */
export async function isFinishedOffline(feedbackId: number, options: ActivityWsOptions): Promise<boolean> {
    const page = await AddonModFeedbackOffline.getLastWaitingPage(feedbackId, options.siteId);

    return page !== undefined && (await findNextPage(feedbackId, page, options)).completed;
}

/** Resolves with the site's answer to the last page, or with nothing when it gets one of them later. */
async function deliverInOrder(
    rows: FeedbackPageRow[],
    goPrevious: boolean,
    siteId?: string,
): Promise<FeedbackProcessPageResult | undefined> {
    let answer: FeedbackProcessPageResult | undefined;

    for (const row of rows) {
        answer = await AddonModFeedbackSync.deliverPage(row, goPrevious && row === rows.at(-1), siteId);
        if (!answer) {
            return undefined;
        }
    }

    return answer;
}

async function findNextPage(
    feedbackId: number,
    page: number,
    { cmId, siteId, goPrevious }: Omit<FeedbackProcessPageOptions, 'courseId'>,
): Promise<FeedbackProcessPageResult> {
    const result = { jumpto: page, completed: false, offline: true };
    const readOptions = { cmId, siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };

    if (goPrevious) {
        const previous = page > 0 && (await AddonModFeedback.getPageJumpTo(feedbackId, page - 1, -1, readOptions));

        return { ...result, jumpto: previous || 0 };
    }

    const { hasnextpage } = await AddonModFeedback.getPage(feedbackId, page, readOptions);
    const next = hasnextpage && (await AddonModFeedback.getPageJumpTo(feedbackId, page + 1, 1, readOptions));

    return next === false ? { ...result, completed: true } : { ...result, jumpto: next };
}
