/*
 * Leads the user to a site's password reset and remembers when one was requested.
 * `forgottenPasswordClicked` prefers the address in the site's configuration; without one it
 * probes the web service and goes to the app's own page or to the site's standard page. Request
 * times are kept in the app's config as one JSON object, keyed by site URL, and count for an hour.
 */
import type { CoreAjaxWSError } from '@core/classes/errors/ajaxwserror';
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreWS } from '@core/services/ws';
import { CoreObject } from '@core/singletons/object';
import { CorePath } from '@core/singletons/path';
import type { PasswordResetAnswer, PasswordResets } from './types';

const PASSWORD_RESETS_CONFIG_KEY = 'password_resets';

export async function forgottenPasswordClicked(
    siteUrl: string,
    username: string,
    siteConfig?: SitePublicConfig,
): Promise<void> {
    if (siteConfig?.forgottenpasswordurl) {
        CoreUtils.openInApp(siteConfig.forgottenpasswordurl);

        return;
    }

    const modal = await CoreDomUtils.showModalLoading();

    try {
        if (await canRequestPasswordReset(siteUrl)) {
            await CoreNavigator.navigate('/login/forgottenpassword', { params: { siteUrl, siteConfig, username } });
        } else {
            openForgottenPassword(siteUrl);
        }
    } finally {
        void modal.dismiss();
    }
}

/**
 * Probes the site by sending a request with neither username nor email, so a refusal is the
 * expected outcome.
 */
export async function canRequestPasswordReset(siteUrl: string): Promise<boolean> {
    try {
        await requestPasswordReset(siteUrl);

        return true;
    } catch (error) {
        const { available, errorcode } = error as Partial<CoreAjaxWSError>;

        // A site that has the function refuses a request without a name.
        return available === 1 || (!!errorcode && errorcode !== 'invalidrecord');
    }
}

export function requestPasswordReset(siteUrl: string, username = '', email = ''): Promise<PasswordResetAnswer> {
    // Empty strings count as not given, which is what lets the probe call this with its defaults.
    const params = CoreObject.withoutEmpty({ username: username || undefined, email: email || undefined });

    return CoreWS.callAjax('core_auth_request_password_reset', params, { siteUrl });
}

export function openForgottenPassword(siteUrl: string): void {
    CoreUtils.openInApp(CorePath.concatenatePaths(siteUrl, 'login/forgot_password.php'));
}

export async function getPasswordResets(): Promise<PasswordResets> {
    // The last fallback covers a stored `null`, which is valid JSON and so doesn't count as a
    // parse failure.
    return (
        CoreTextUtils.parseJSON<PasswordResets | null>(await CoreConfig.get(PASSWORD_RESETS_CONFIG_KEY, '{}'), {}) ?? {}
    );
}

export async function passwordResetRequested(siteUrl: string): Promise<void> {
    // The new time comes after the spread, so it replaces an earlier one of the same site and
    // keeps those of the others.
    await store({ ...(await getPasswordResets()), [siteUrl]: Date.now() });
}

export async function wasPasswordResetRequestedRecently(siteUrl: string): Promise<boolean> {
    const resets = await getPasswordResets();

    return Object.hasOwn(resets, siteUrl) && isRecent(resets[siteUrl]);
}

export async function cleanUpPasswordResets(): Promise<void> {
    const recent = Object.entries(await getPasswordResets()).filter(([, time]) => isRecent(time));

    // With entries 20 and 90 minutes old, only the first is written back. If none is left, the key
    // is deleted, and reading falls back to an empty object.
    if (recent.length) {
        await store(Object.fromEntries(recent));
    } else {
        await CoreConfig.delete(PASSWORD_RESETS_CONFIG_KEY);
    }
}

function isRecent(time: number): boolean {
    // The limit is strict: an entry that is exactly one hour old no longer counts.
    return time > Date.now() - CoreConstants.MILLISECONDS_HOUR;
}

function store(resets: PasswordResets): Promise<void> {
    return CoreConfig.set(PASSWORD_RESETS_CONFIG_KEY, JSON.stringify(resets));
}
