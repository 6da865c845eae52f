import type { CoreWSError } from '@core/classes/errors/wserror';
import { Sites } from '@core/services/sites/contract';
import { REFUSED_USER_ERROR_CODES, UNFINISHED_ACCOUNT_ERROR_CODES } from '@core/site-protocol/errors';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { isExpiredTokenError } from '@core/utils/site-refusals';
import type { CoreSite } from './site';

/**
 * Triggers the events for errors that concern the session or a user's account. Callers can't do this themselves,
 * because they may receive a cached response instead of the error.
 */
export async function announceRefusal(
    site: CoreSite,
    params: object,
    refusedToken: string | undefined,
    error: unknown,
): Promise<void> {
    const siteId = site.getId();
    const errorCode = (error as CoreWSError | undefined)?.errorcode;

    if (!siteId || !errorCode) {
        return;
    }
    if (isExpiredTokenError(error)) {
        return endSession(site, refusedToken);
    }

    const { DELETED, SUSPENDED, NO_LOGIN } = REFUSED_USER_ERROR_CODES;
    const { NOT_FULLY_SETUP, PASSWORD_CHANGE, POLICY } = UNFINISHED_ACCOUNT_ERROR_CODES;
    const data = { params: params as Record<string, unknown> };

    if (DELETED.includes(errorCode)) {
        CoreEvents.trigger(CoreEvents.USER_DELETED, data, siteId);
    } else if (SUSPENDED.includes(errorCode)) {
        CoreEvents.trigger(CoreEvents.USER_SUSPENDED, data, siteId);
    } else if (NO_LOGIN.includes(errorCode)) {
        CoreEvents.trigger(CoreEvents.USER_NO_LOGIN, data, siteId);
    } else if (errorCode === NOT_FULLY_SETUP) {
        CoreEvents.trigger(CoreEvents.USER_NOT_FULLY_SETUP, {}, siteId);
    } else if (errorCode === PASSWORD_CHANGE) {
        CoreEvents.trigger(CoreEvents.PASSWORD_CHANGE_FORCED, {}, siteId);
    } else if (errorCode === POLICY) {
        CoreEvents.trigger(CoreEvents.SITE_POLICY_NOT_AGREED, {}, siteId);
    }
}

/** Marks the account as signed out, unless the user has signed in again since the call was sent. */
async function endSession(site: CoreSite, refusedToken = ''): Promise<void> {
    const siteId = site.getId();
    const account = await ignoreErrors(Sites.getSite(siteId));

    if (!account || account.isLoggedOut() || account.getToken() !== refusedToken) {
        return;
    }

    // Set at once, so that other calls that fail with the same token return early.
    account.setLoggedOut(true);
    await ignoreErrors(Sites.setSiteLoggedOut(siteId, true));

    if (Sites.isCurrentSite(siteId)) {
        CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, {}, siteId);
    }
}
