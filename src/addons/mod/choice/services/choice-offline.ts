import { type ActivityAnswerRow, CoreActivityAnswers } from '@core/features/course/classes/activity-answers';
import type { ChoiceOptionRecord } from './choice';

/** What the user wants their answer to be. */
export interface ChoiceResponseRow extends ActivityAnswerRow {
    choiceid: number;

    /** Ids of options, as a list in JSON. */
    responses: string;

    /** 1 when the options are taken away: all of them if none is named. */
    deleting: number;

    /** What the user had chosen on the site as far as they knew: see `getChosen`. Null in rows of earlier versions of the app. */
    seen?: string | null;
}

export const AddonModChoiceOffline = new CoreActivityAnswers<ChoiceResponseRow>({
    table: 'addon_mod_choice_responses',
    schema: 'AddonModChoiceOfflineProvider',
    version: 2,
    id: 'choiceid',
    columns: [
        { name: 'responses', type: 'TEXT' },
        { name: 'deleting', type: 'INTEGER' },
        { name: 'seen', type: 'TEXT' },
    ],
});

/** The chosen options as a text, for comparisons. */
export const getChosen = (ids: number[]): string => [...ids].sort((a, b) => a - b).join();

/** The options as they will be once the site has the answer. */
export function mergeOfflineAnswer(
    options: ChoiceOptionRecord[],
    { responses, deleting }: Pick<ChoiceResponseRow, 'responses' | 'deleting'>,
): ChoiceOptionRecord[] {
    const named = JSON.parse(responses) as number[];

    return options
        .map(option => {
            const isNamed = named.includes(option.id);
            const checked = deleting ? option.checked && named.length > 0 && !isNamed : isNamed;

            return {
                ...option,
                checked,
                countanswers: option.countanswers + Number(checked) - Number(option.checked),
            };
        })
        .sort((a, b) => a.id - b.id);
}
