import { Injectable } from '@angular/core';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider, getUpdatesSince } from '@core/features/course/classes/activity-sync';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModChoice, type ChoiceOptionRecord } from './choice';
import { readResponse } from './choice-offline';
import { type ChoiceResponseRow, RESPONSES_TABLE_NAME } from './database/choice';
import { mergeOfflineAnswer } from './merge-answer';

export const CHOICE_ANSWERS: Outbox<ChoiceResponseRow> = {
    table: RESPONSES_TABLE_NAME,
    getItem: ({ choiceid: choiceId, userid: userId, courseid: courseId, name }) => ({
        syncId: AddonModChoiceSync.getSyncId(choiceId, userId),
        event: { choiceId, userId },
        ...{ name, userId, courseId },
    }),

    async send(row, siteId) {
        const { choiceid, responses, deleting } = readResponse(row);

        await (deleting
            ? AddonModChoice.deleteResponsesOnline(choiceid, responses, siteId)
            : AddonModChoice.submitResponseOnline(choiceid, responses, siteId));
    },

    async isOnSite(row, siteId) {
        const options = await AddonModChoice.getOptionsOnSite(row.choiceid, siteId);

        return getChosen(options) === getChosen(mergeOfflineAnswer(options, readResponse(row)));
    },

    /** An answer that was given elsewhere since. The device's clock may be wrong: what it has seen already isn't newer. */
    async findNewer({ choiceid, courseid, timecreated }, siteId) {
        const { coursemodule } = await AddonModChoice.getActivityByField(courseid, 'id', choiceid, {
            readingStrategy: ReadingStrategy.PREFER_CACHE,
            siteId,
        });
        const updates = await getUpdatesSince(courseid, coursemodule, timecreated, siteId);
        if (!updates.includes('answers')) {
            return undefined;
        }

        const known = await ignoreErrors(
            AddonModChoice.getOptions(choiceid, { readingStrategy: ReadingStrategy.ONLY_CACHE, siteId }),
            [],
        );
        if (getChosen(known) === getChosen(await AddonModChoice.getOptionsOnSite(choiceid, siteId))) {
            return undefined;
        }

        await AddonModChoice.invalidateOptions(choiceid, siteId);

        return Translate.instant('addon.mod_choice.newerchoice');
    },
};

/** Sends the answers to choices. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_choice_autom_synced';

    protected override readonly componentTranslatableString = 'choice';
    override readonly syncedEvent = AddonModChoiceSyncProvider.AUTO_SYNCED;
    protected override readonly outboxes = [CHOICE_ANSWERS];

    constructor() {
        super('AddonModChoiceSyncProvider');
    }

    getSyncId(choiceId: number, userId: number): string {
        return `${choiceId}#${userId}`;
    }

    /** Without a site id, for all accounts that are signed in. */
    syncAllChoices(siteId?: string, force = false): Promise<void> {
        return this.syncOnSites('all choices', id => this.syncSite(id, force), siteId);
    }

    /** By default, for the account's own user. */
    async syncChoice(choiceId: number, userId?: number, siteId?: string): Promise<SyncResult> {
        const site = await CoreSites.getSite(siteId);

        return this.syncItem(this.getSyncId(choiceId, userId || site.getUserId() || 0), site.getId());
    }
}

export const AddonModChoiceSync = makeSingleton(AddonModChoiceSyncProvider);

function getChosen(options: ChoiceOptionRecord[]): string {
    return options
        .filter(({ checked }) => checked)
        .map(({ id }) => id)
        .sort()
        .join();
}
