import { Injectable } from '@angular/core';
import { CoreOwnRows } from '@core/classes/outbox/own-rows';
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
    private readonly rows = new CoreOwnRows<ChoiceResponseRow>(RESPONSES_TABLE_NAME);

    saveResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[],
        deleting: boolean,
        siteId?: string,
    ): Promise<ChoiceResponseRow> {
        const answer = { responses: JSON.stringify(responses), deleting: Number(deleting) };

        return this.rows.store({ choiceid: choiceId, name, courseid: courseId, ...answer }, siteId);
    }

    async getResponse(choiceId: number, siteId?: string): Promise<ChoiceOfflineAnswer | undefined> {
        const row = await this.rows.find({ choiceid: choiceId }, siteId);

        return row && readResponse(row);
    }

    /** The options that the user wanted and the site has refused. */
    async getRefusedOptions(choiceId: number, siteId?: string): Promise<number[]> {
        const row = await this.rows.findRefused({ choiceid: choiceId }, siteId);

        return row ? readResponse(row).responses : [];
    }
}

export const AddonModChoiceOffline = makeSingleton(AddonModChoiceOfflineProvider);

export function readResponse<Row extends Pick<ChoiceResponseRow, 'responses' | 'deleting'>>({
    responses,
    deleting,
    ...row
}: Row): Omit<Row, 'responses' | 'deleting'> & Pick<ChoiceOfflineAnswer, 'responses' | 'deleting'> {
    return { ...row, responses: CoreTextUtils.parseJSON<number[]>(responses, []), deleting: !!deleting };
}
