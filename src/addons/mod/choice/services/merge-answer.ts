/*
 * Works out options and counts for an unsent answer, on copies, so the caller's list stays as it
 * was.
 */
import type { ChoiceOptionRecord } from './choice';
import type { ChoiceOfflineAnswer } from './choice-offline';

/** The options as they will be once the site has the answer. */
export function mergeOfflineAnswer(
    options: ChoiceOptionRecord[],
    { responses, deleting }: Pick<ChoiceOfflineAnswer, 'responses' | 'deleting'>,
): ChoiceOptionRecord[] {
    return options
        .map(option => {
            const isNamed = responses.includes(option.id);
            // Deleting with an empty list unchecks everything. Replacing 2 by 3 takes counts of 4
            // and 1 to 3 and 2.
            const checked = deleting ? option.checked && responses.length > 0 && !isNamed : isNamed;

            return {
                ...option,
                checked,
                countanswers: option.countanswers + Number(checked) - Number(option.checked),
            };
        })
        .sort((a, b) => a.id - b.id);
}
