import { Injectable } from '@angular/core';
import type { Outbox } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreActivityAnswersSyncBaseProvider } from '@core/features/course/classes/activity-answers-sync';
import { getUpdatesSince } from '@core/features/course/classes/activity-sync';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModChoice, type ChoiceOptionRecord } from './choice';
import { AddonModChoiceOffline, type ChoiceResponseRow, mergeOfflineAnswer } from './choice-offline';

export const CHOICE_ANSWERS: Outbox<ChoiceResponseRow> = {
    table: AddonModChoiceOffline.table,
    getItem: row => ({
        ...AddonModChoiceOffline.getItem(row),
        label: row.deleting ? Translate.instant('addon.mod_choice.removemychoice') : undefined,
        text: siteId => describeAnswer(row, siteId),
    }),

    async send({ choiceid, responses, deleting }, siteId) {
        const options = JSON.parse(responses) as number[];

        await (deleting
            ? AddonModChoice.deleteResponsesOnline(choiceid, options, siteId)
            : AddonModChoice.submitResponseOnline(choiceid, options, siteId));
    },

    async isOnSite(row, siteId) {
        const options = await readOptionsOnSite(row.choiceid, siteId);
        const responses = JSON.parse(row.responses) as number[];
        // Without an option that the teacher has taken out, nothing chosen would look like this answer.
        const isOffered = responses.every(response => options.some(({ id }) => id === response));

        return (!!row.deleting || isOffered) && getChosen(options) === getChosen(mergeOfflineAnswer(options, row));
    },

    async whenSent(row, siteId) {
        await AddonModChoice.keepAnswer(row, siteId);
        await AddonModChoice.invalidateAnswers(row.choiceid, siteId);
    },

    renew: ({ choiceid }, options) =>
        Promise.allSettled([
            AddonModChoice.getOptions(choiceid, options),
            AddonModChoice.getResults(choiceid, options),
        ]),

    /** An answer that was given elsewhere since. The device's clock may be wrong: what it has seen already isn't newer. */
    async findNewer({ choiceid, courseid, timecreated }, siteId) {
        const stored = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const { coursemodule } = await AddonModChoice.getActivityByField(courseid, 'id', choiceid, stored);
        const updates = await getUpdatesSince(courseid, coursemodule, timecreated, siteId);
        if (!updates.includes('answers')) {
            return undefined;
        }

        const options = { readingStrategy: ReadingStrategy.ONLY_CACHE, siteId };
        const known = await ignoreErrors(AddonModChoice.getOptions(choiceid, options), []);
        if (getChosen(known) === getChosen(await readOptionsOnSite(choiceid, siteId))) {
            return undefined;
        }

        await AddonModChoice.invalidateOptions(choiceid, siteId);

        return Translate.instant('addon.mod_choice.newerchoice');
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

/** The options that the user wanted, for the time when the choice shows them no more. */
async function describeAnswer(row: ChoiceResponseRow, siteId: string): Promise<string> {
    const options = await AddonModChoice.getOptions(row.choiceid, {
        readingStrategy: ReadingStrategy.ONLY_CACHE,
        siteId,
    });

    return mergeOfflineAnswer(options, row)
        .filter(({ checked }) => checked)
        .map(({ text }) => `<p>${text}</p>`)
        .join('');
}

function getChosen(options: ChoiceOptionRecord[]): string {
    return options
        .filter(({ checked }) => checked)
        .map(({ id }) => id)
        .sort()
        .join();
}
