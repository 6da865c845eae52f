/*
 * Reports how the caller wants to be told about personal messages, together with who may write to
 * them.
 */
import { MESSAGES_PREFERENCE_KEY } from '../../src/core/site-protocol/messages';
import { defineFunction } from '../kit/function';
import { getPrivacy, requireOwn } from '../kit/messages';
import { describePreferences, preferencesFields } from '../kit/notification-preferences';
import { bool, int, record, warnings } from '../kit/types';

/**
 * Has the nested shape that describePreferences takes, a group with its kinds, though there is a
 * single kind to offer.
 */
const KINDS = [{ name: 'System', kinds: [{ key: MESSAGES_PREFERENCE_KEY, name: 'Personal messages between users' }] }];

export default defineFunction({
    parameters: { userid: int().default(0) },
    answer: {
        preferences: record(preferencesFields),
        blocknoncontacts: int(),
        entertosend: bool(),
        warnings: warnings(),
    },
    run({ userid }, call) {
        requireOwn(call, userid);

        // The privacy setting is a number, not a yes or no, as the answer's int() shows.
        return {
            preferences: describePreferences(call, KINDS),
            blocknoncontacts: getPrivacy(call.user),
            entertosend: false,
            warnings: [],
        };
    },
});
