import type { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { confirmReplacing } from '@core/components/newer-version/newer-version';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { describeAnswers, describeItems, isSameAnswer, readAnswers } from './describe-answers';
import { AddonModFeedback } from './feedback';
import { AddonModFeedbackOffline } from './feedback-offline';
import type { FeedbackItem, FeedbackPageResponses } from './types';

// People begin a form on one device and go on with another.

/**
 * The site notes a time for the answers that this device sends, too. They make no stored page outdated.
 *
 * @param tolerance Seconds by which that time may be later than now.
 */
export async function rememberSave(site: CoreSite, feedbackId: number, tolerance: number): Promise<void> {
    await site.setLocalSiteConfig(getSaveName(feedbackId), Math.floor(site.clock.now() / 1000) + tolerance);
}

/** When another device has saved answers after this one, in seconds. 0 when none has. */
export async function getTimeOfOthers(feedbackId: number, siteId: string): Promise<number> {
    const site = await CoreSites.getSite(siteId);
    const [onSite, own] = await Promise.all([
        AddonModFeedback.getCurrentCompletedTimeModified(feedbackId, {
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
            siteId,
        }),
        site.getLocalSiteConfig(getSaveName(feedbackId), 0),
    ]);

    return onSite > own ? onSite : 0;
}

/** What another device has answered otherwise, and the user hasn't seen on this one. */
export async function findUnseenAnswers(
    feedbackId: number,
    responses: FeedbackPageResponses,
    siteId: string,
): Promise<FeedbackItem[]> {
    const [items, seen, onSite] = await Promise.all([
        readAnswers(feedbackId, responses, siteId),
        ignoreErrors(
            AddonModFeedback.getCurrentValues(feedbackId, { readingStrategy: ReadingStrategy.ONLY_CACHE, siteId }),
            [],
        ),
        AddonModFeedback.getValuesOnSite(feedbackId, siteId),
    ]);

    return items.flatMap(item => {
        const answer = onSite.find(value => value.item === item.id)?.value;
        const known = seen.find(value => value.item === item.id)?.value;

        return item.typ === 'info' || isSameAnswer(item, answer, known) || isSameAnswer(item, answer, item.rawValue)
            ? []
            : { ...item, rawValue: answer };
    });
}

/** Asks before a page, and those that wait before it, take the place of such answers. Rejects as `confirmReplacing`. */
export async function confirmNewerAnswers(
    feedbackId: number,
    page: number,
    responses: FeedbackPageResponses,
    siteId: string,
): Promise<void> {
    const stored = await AddonModFeedbackOffline.getFeedbackResponses(feedbackId, siteId);
    const earlier = stored.filter(other => other.page < page).map(other => other.responses);
    const all = Object.assign({}, ...earlier, responses) as FeedbackPageResponses;

    await confirmReplacing({
        known: '',
        // Nobody is kept from going on because the site doesn't tell all questions.
        own: (await waitBriefly(ignoreErrors(describeAnswers(feedbackId, all, siteId)))) ?? '',
        readOnSite: async () =>
            (await getTimeOfOthers(feedbackId, siteId))
                ? describeItems(await findUnseenAnswers(feedbackId, all, siteId))
                : undefined,
    });
}

const getSaveName = (feedbackId: number): string => `AddonModFeedbackSaved${feedbackId}`;
