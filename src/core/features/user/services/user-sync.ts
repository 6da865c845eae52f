/*
 * Describes to the outbox how changed preferences are sent, compared and settled, and runs that on
 * one account or on all. A row holds the user's value beside the site's, and a preference counts
 * as changed until the two agree. `CoreUser` is used only inside functions, since its module
 * imports this one too.
 */
import { Injectable } from '@angular/core';
import type { Outbox } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CHANGED_PREFERENCES, type UserPreferenceRow } from './database/user';
import { CoreUser } from './user';

/** Preferences that the user has changed. They stay in the table, with what the site has. */
export const PREFERENCES: Outbox<UserPreferenceRow> = {
    ...CHANGED_PREFERENCES,
    // Their own names say nothing to people.
    getItem: ({ name }) => ({ syncId: name, name: async () => Translate.instant('core.user.preferences') }),
    // SQL assignments that make both columns equal: with value '2' and onlinevalue '1', acceptance
    // leaves '2' in both and refusal leaves '1'.
    settle: isAccepted => (isAccepted ? 'onlinevalue = value' : 'value = onlinevalue'),

    async send({ name, value }, siteId) {
        await CoreUser.updateUserPreferences([{ type: name, value }], undefined, undefined, siteId);
        // The cached reading is now old. The value has already been sent, so a failure here
        // mustn't look like a failed delivery.
        await ignoreErrors(CoreUser.invalidateUserPreference(name, siteId));
    },

    versions: {
        column: 'onlinevalue',

        async read({ name, value }, siteId) {
            // Skips the cache, which could hide a change made elsewhere.
            const siteValue = await CoreUser.getUserPreferenceOnline(name, siteId, true);

            // For a value of '2', a site that has '3' gives version '3'. One that has '2' already,
            // or nothing, gives no conflict.
            return siteValue && siteValue !== value
                ? { id: siteValue, reason: Translate.instant('core.warningchangedonsite') }
                : undefined;
        },
    },
};

/** Sends the preferences that the user has changed. */
@Injectable({ providedIn: 'root' })
export class CoreUserSyncProvider extends CoreOutboxSyncProvider {
    static readonly AUTO_SYNCED = 'core_user_autom_synced';

    override readonly syncedEvent = CoreUserSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'core.user.account';
    protected override readonly outboxes = [PREFERENCES];

    constructor() {
        super('CoreUserSync');
    }

    /** @param siteId All signed-in accounts unless given. */
    syncPreferences(siteId?: string): Promise<void> {
        return this.syncOnSites('user preferences', id => this.syncSite(id, true), siteId);
    }
}

export const CoreUserSync = makeSingleton(CoreUserSyncProvider);
