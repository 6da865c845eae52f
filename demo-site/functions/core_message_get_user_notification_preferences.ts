/*
 * Describes the caller's notification preferences for the kinds in NOTIFICATION_KINDS. The user
 * comes from `call`, so the userid parameter has no say in whose preferences are returned.
 */
import { NOTIFICATION_KINDS } from '../content/notifications';
import { defineFunction } from '../kit/function';
import { describePreferences, preferencesFields } from '../kit/notification-preferences';
import { int, record, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int().default(0) },
    answer: { preferences: record(preferencesFields), warnings: warnings() },
    run(_, call) {
        return { preferences: describePreferences(call, NOTIFICATION_KINDS), warnings: [] };
    },
});
