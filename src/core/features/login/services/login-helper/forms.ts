/*
 * Prepares data for signup forms: translated validator messages, and profile fields grouped by
 * category.
 */
import { Translate } from '@core/singletons/translate';
import type { FieldErrorMessages, SignupField, SignupFieldCategory } from './types';

/** Translates the keys that are given. */
export function getErrorMessages(keys: FieldErrorMessages): FieldErrorMessages {
    return Object.fromEntries(
        Object.entries(keys)
            .filter(([, key]) => key)
            .map(([validator, key]) => [validator, Translate.instant(key)]),
    );
}

export function formatProfileFieldsForSignup<Field extends SignupField>(
    fields: Field[] = [],
): SignupFieldCategory<Field>[] {
    const categories = new Map<number, SignupFieldCategory<Field>>();

    // Fields with categoryid 3, 1 and 3 give category 1 with one field, then category 3 with two
    // in their given order. A category takes its name from its first field.
    for (const field of fields) {
        const { signup, categoryid: id, categoryname: name = '' } = field;

        // A category id of 0 counts as missing, so such a field is left out.
        if (!signup || !id) {
            continue;
        }

        const category = categories.get(id) ?? { id, name, fields: [] };
        category.fields.push(field);
        categories.set(id, category);
    }

    return [...categories.values()].sort((a, b) => a.id - b.id);
}
