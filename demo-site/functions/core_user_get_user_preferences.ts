/*
 * Reads the caller's own preferences, either one by name or all of them.
 */
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { name: text().default(''), userid: int().default(0) },
    answer: { preferences: list({ name: text(), value: text().nullable() }), warnings: warnings() },
    run({ name, userid }, { user }) {
        if (userid && userid !== user.id) {
            throw noPermission('Read the preferences of others');
        }

        // A named preference that is not set is still listed, with null as its value, so asking by
        // name gives exactly one entry.
        return {
            preferences: name
                ? [{ name, value: user.preferences[name] ?? null }]
                : Object.entries(user.preferences).map(([key, value]) => ({ name: key, value })),
            warnings: [],
        };
    },
});
