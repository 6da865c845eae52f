import type { SiteVersion } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { FeedbackPageRow } from './database/offline';
import { describeItems, isSameAnswer, readAnswers } from './describe-answers';
import { AddonModFeedback } from './feedback';
import { AddonModFeedbackOffline } from './feedback-offline';
import type { FeedbackItem, FeedbackPageResponses, FeedbackValue } from './types';

// People begin a form on one device and go on with another.

/**
 * Returns the answers of the site that the user of a page has seen, for `FeedbackPageRow.seen`. Call it right after the page was
 * read. Answers of an earlier visit that are still on the device hide newer ones of the site.
 */
export async function readSeenAnswers(feedbackId: number, page: number, siteId: string): Promise<string | null> {
    const begun = (await AddonModFeedbackOffline.getAnswers(feedbackId, siteId)).find(stored => stored.page === page);
    const onSite = await readCachedAnswers(feedbackId, siteId);
    if (!begun) {
        return JSON.stringify(onSite);
    }
    if (!begun.seen) {
        return null;
    }

    // The site may have taken the page, and have it as the device does.
    const own = await readAnswers(feedbackId, begun.responses, siteId);
    const arrived = onSite.filter(({ item, value }) =>
        own.some(answered => answered.id === item && isSameAnswer(answered, answered.rawValue, value)),
    );
    const seen = (JSON.parse(begun.seen) as FeedbackValue[]).filter(
        ({ item }) => !arrived.some(value => value.item === item),
    );

    return JSON.stringify([...seen, ...arrived]);
}

/** Finds answers that were given on another device and that a page would replace unseen. */
export async function findNewerAnswers(
    row: FeedbackPageRow,
    siteId: string,
): Promise<SiteVersion<FeedbackPageRow> | undefined> {
    const { feedbackid } = row;
    const [own, onSite] = await Promise.all([
        readRow(row, siteId),
        AddonModFeedback.getValuesOnSite(feedbackid, siteId),
    ]);
    const seen = onSite.length ? await readSeen(row, siteId) : [];
    const newer = own.flatMap(item => {
        const rawValue = findValue(onSite, item);
        const isReplaced =
            rawValue !== undefined &&
            !isSameAnswer(item, rawValue, findValue(seen, item)) &&
            !isSameAnswer(item, rawValue, item.rawValue);

        return isReplaced ? { ...item, rawValue } : [];
    });
    const keepNewer = (items: FeedbackItem[]): FeedbackItem[] =>
        items.filter(({ id }) => newer.some(item => item.id === id));

    return newer.length
        ? {
              id: JSON.stringify(onSite),
              reason: Translate.instant('addon.mod_feedback.neweranswers'),
              isSeenByOldRow: false,
              async isWrittenBy(sent) {
                  const answers = keepNewer(await readRow(sent, siteId));

                  return newer.every(item =>
                      answers.some(({ id, rawValue }) => id === item.id && isSameAnswer(item, item.rawValue, rawValue)),
                  );
              },
              compare: async () => ({
                  onSite: await describeItems(newer),
                  own: await describeItems(keepNewer(own)),
              }),
          }
        : undefined;
}

/** Rows of earlier versions of the app have only the time at which they were stored. */
async function readSeen({ feedbackid, seen, timemodified }: FeedbackPageRow, siteId: string): Promise<FeedbackValue[]> {
    if (seen) {
        return JSON.parse(seen) as FeedbackValue[];
    }

    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const time = await AddonModFeedback.getCurrentCompletedTimeModified(feedbackid, options);

    return time > timemodified ? [] : readCachedAnswers(feedbackid, siteId);
}

const readCachedAnswers = (feedbackId: number, siteId: string): Promise<FeedbackValue[]> =>
    ignoreErrors(
        AddonModFeedback.getCurrentValues(feedbackId, { readingStrategy: ReadingStrategy.ONLY_CACHE, siteId }),
        [],
    );

const readRow = ({ feedbackid, responses }: FeedbackPageRow, siteId: string): Promise<FeedbackItem[]> =>
    readAnswers(feedbackid, JSON.parse(responses) as FeedbackPageResponses, siteId);

const findValue = (values: FeedbackValue[], { id }: FeedbackItem): string | undefined =>
    values.find(({ item }) => item === id)?.value;
