import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { type ChoiceResponseRow, RESPONSES_TABLE_NAME } from './database/choice';

/** What the user wants their answer to be. */
export interface ChoiceOfflineAnswer extends Omit<ChoiceResponseRow, 'responses' | 'deleting'> {
    /** Ids of options. */
    responses: number[];

    /** The options are taken away: all of them when none is named. */
    deleting: boolean;
}

/** Keeps answers until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceOfflineProvider {
    async saveResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[],
        deleting: boolean,
        siteId?: string,
    ): Promise<ChoiceResponseRow> {
        const site = await CoreSites.getSite(siteId);
        const row: ChoiceResponseRow = {
            choiceid: choiceId,
            name,
            courseid: courseId,
            userid: site.getUserId() ?? 0,
            responses: JSON.stringify(responses),
            deleting: deleting ? 1 : 0,
            timecreated: Date.now(),
        };
        await site.getDb().insertRecord(RESPONSES_TABLE_NAME, row);

        return row;
    }

    async deleteResponse(choiceId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const answer = { choiceid: choiceId, userid: site.getUserId() ?? 0 };

        await site.getDb().deleteRecords(RESPONSES_TABLE_NAME, answer);
    }

    async hasResponse(choiceId: number, siteId?: string): Promise<boolean> {
        return this.getResponse(choiceId, siteId).then(
            () => true,
            () => false,
        );
    }

    /** Rejects when there is none. */
    async getResponse(choiceId: number, siteId?: string): Promise<ChoiceOfflineAnswer> {
        const site = await CoreSites.getSite(siteId);

        return readResponse(
            await site.getDb().getRecord<ChoiceResponseRow>(RESPONSES_TABLE_NAME, {
                choiceid: choiceId,
                userid: site.getUserId() ?? 0,
            }),
        );
    }

    async getResponses(siteId?: string): Promise<ChoiceOfflineAnswer[]> {
        const site = await CoreSites.getSite(siteId);

        return (await site.getDb().getRecords<ChoiceResponseRow>(RESPONSES_TABLE_NAME)).map(readResponse);
    }
}

export const AddonModChoiceOffline = makeSingleton(AddonModChoiceOfflineProvider);

export function readResponse({ responses, deleting, ...row }: ChoiceResponseRow): ChoiceOfflineAnswer {
    return { ...row, responses: CoreTextUtils.parseJSON<number[]>(responses, []), deleting: !!deleting };
}
