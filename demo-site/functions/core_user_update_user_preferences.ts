/*
 * Changes the caller's own preferences and, if asked, the setting that stops emails. Preferences
 * not mentioned keep their values.
 */
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int().default(0),
        emailstop: bool().optional(),
        /** A preference without a value is forgotten. */
        preferences: list({ type: text(), value: text().optional() }).default([]),
    },
    answer: null,
    run({ userid, preferences, emailstop }, { user }) {
        if (userid && userid !== user.id) {
            throw noPermission('Change the preferences of others');
        }

        // Compared with undefined because false is a real choice that has to be stored.
        if (emailstop !== undefined) {
            user.emailstop = emailstop;
        }

        // Entries are applied in order, so the last one wins when a type occurs twice.
        for (const { type, value } of preferences) {
            if (value === undefined) {
                delete user.preferences[type];
            } else {
                user.preferences[type] = value;
            }
        }
    },
});
