/*
 * Brings answers that wait on the device to the site. CHOICE_ANSWERS holds what is special about
 * choices: how a row is sent, how to tell that it has already arrived, what to refresh afterwards
 * and whether a different answer stands on the site. The provider at the end hands it to the
 * shared sync. The checks read the options from the network, apply the row to them with
 * mergeOfflineAnswer and compare the chosen ids as text.
 */
import { Injectable } from '@angular/core';
import type { Outbox } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreActivityAnswersSyncBaseProvider } from '@core/features/course/classes/activity-answers-sync';
import { getUpdatesSince } from '@core/features/course/classes/activity-sync';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { AddonModChoice, type ChoiceOptionRecord } from './choice';
import { AddonModChoiceOffline, type ChoiceResponseRow, getChosen, mergeOfflineAnswer } from './choice-offline';

export const CHOICE_ANSWERS: Outbox<ChoiceResponseRow> = {
    table: AddonModChoiceOffline.table,
    getItem: row => ({
        ...AddonModChoiceOffline.getItem(row),
        label: row.deleting ? Translate.instant('addon.mod_choice.removemychoice') : undefined,
        text: siteId => describeAnswer(row, siteId),
    }),

    async send({ choiceid, responses, deleting }, siteId) {
        // For a removal the list may be empty, which takes the whole answer back.
        const options = JSON.parse(responses) as number[];

        await (deleting
            ? AddonModChoice.deleteResponsesOnline(choiceid, options, siteId)
            : AddonModChoice.submitResponseOnline(choiceid, options, siteId));
    },

    async isOnSite(row, siteId) {
        // The row has arrived if applying it to what the site holds changes nothing. With 2 and 3
        // on the site, a row with [3, 2] gives "2,3" on both sides.
        const options = await readOptionsOnSite(row.choiceid, siteId);
        const responses = JSON.parse(row.responses) as number[];
        // Without an option that the teacher has taken out, nothing chosen would look like this answer.
        const isOffered = responses.every(response => options.some(({ id }) => id === response));

        // A removal need not name offered options: one that the teacher has taken out is no longer
        // chosen anyway.
        return (!!row.deleting || isOffered) && getAnswer(options) === getAnswer(mergeOfflineAnswer(options, row));
    },

    // One after the other: if the answer can't be kept, nothing is invalidated.
    async whenSent(row, siteId) {
        await AddonModChoice.keepAnswer(row, siteId);
        await AddonModChoice.invalidateAnswers(row.choiceid, siteId);
    },

    // Options and results are settled separately, so a site that refuses the results does not stop
    // the options from being renewed.
    renew: ({ choiceid }, options) =>
        Promise.allSettled([
            AddonModChoice.getOptions(choiceid, options),
            AddonModChoice.getResults(choiceid, options),
        ]),

    versions: {
        column: 'seen',

        async read(row, siteId) {
            const options = await readOptionsOnSite(row.choiceid, siteId);
            const answer = mergeOfflineAnswer(options, row);
            const id = getAnswer(options);
            // There is nothing to protect if the site has no answer or if the row would leave it
            // as it is. With 3 on the site and a row that wants 1, "3" differs from "1" and the
            // site's answer is returned as a version.
            if (!id || id === getAnswer(answer)) {
                return undefined;
            }

            // A row with a text in `seen` is settled without another request. The site is asked
            // what has changed since the row was stored only when that text is absent.
            return {
                id,
                reason: Translate.instant('addon.mod_choice.newerchoice'),
                // Tells whether a given row produced the answer on the site. Rows that remove
                // something are ruled out.
                isWrittenBy: ({ deleting, responses }) =>
                    !deleting && getChosen(JSON.parse(responses) as number[]) === id,
                isSeenByOldRow: typeof row.seen === 'string' || !(await isAnsweredSince(row, siteId)),
                compare: () => ({ onSite: describe(options), own: row.deleting ? undefined : describe(answer) }),
            };
        },
    },
};

/** Sends the answers to choices. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncProvider extends CoreActivityAnswersSyncBaseProvider {
    protected override readonly componentTranslatableString = 'choice';
    override readonly syncedEvent = 'addon_mod_choice_autom_synced';
    protected override readonly outboxes = [CHOICE_ANSWERS];

    constructor() {
        super('AddonModChoiceSyncProvider');
    }
}

export const AddonModChoiceSync = makeSingleton(AddonModChoiceSyncProvider);

/** What the device remembers of them stays as the user has seen it. */
function readOptionsOnSite(choiceId: number, siteId: string): Promise<ChoiceOptionRecord[]> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };

    return AddonModChoice.getOptions(choiceId, options, { saveToCache: false });
}

/** Whether the site has got an answer after the row was stored. */
async function isAnsweredSince(
    { choiceid, courseid, timecreated }: ChoiceResponseRow,
    siteId: string,
): Promise<boolean> {
    // A stored copy will do, because only the id of the course module is needed.
    const stored = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
    const { coursemodule } = await AddonModChoice.getActivityByField(courseid, 'id', choiceid, stored);

    return (await getUpdatesSince(courseid, coursemodule, timecreated, siteId)).includes('answers');
}

/** The options that the user wanted, for the time when the choice shows them no more. */
async function describeAnswer(row: ChoiceResponseRow, siteId: string): Promise<string> {
    // Works without a connection, as it reads the options that the device remembers.
    const options = await AddonModChoice.getOptions(row.choiceid, {
        readingStrategy: ReadingStrategy.ONLY_CACHE,
        siteId,
    });

    return describe(mergeOfflineAnswer(options, row));
}

const describe = (options: ChoiceOptionRecord[]): string =>
    options
        .filter(({ checked }) => checked)
        .map(({ text }) => `<p>${text}</p>`)
        .join('');

/**
 * getChosen sorts the ids as numbers, so the order of the options makes no difference: 10 and 9
 * give "9,10". Nothing chosen gives an empty text.
 */
const getAnswer = (options: ChoiceOptionRecord[]): string =>
    getChosen(options.filter(({ checked }) => checked).map(({ id }) => id));
