import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSites } from '@core/services/sites';
import { CoreWS } from '@core/services/ws';
import type { WSWarning } from '@core/services/ws/types';

/** The site wants people to agree to a policy and names no address of it. */
export class NoSitePolicyError extends CoreError {
    override name = 'NoSitePolicyError';
}

export async function getSitePolicy(siteId?: string): Promise<string> {
    const site = await CoreSites.getSite(siteId);

    // A site can refuse its settings to those who haven't agreed. It tells the address to everybody who signs up.
    const url = await site.getConfig('sitepolicy', true).catch(async () => {
        const settings = await CoreWS.callAjax<{ sitepolicy?: string }>(
            'auth_email_get_signup_settings',
            {},
            { siteUrl: site.getURL() },
        );

        return settings.sitepolicy;
    });

    if (!url) {
        throw new NoSitePolicyError('Cannot retrieve site policy');
    }

    return url;
}

export async function acceptSitePolicy(siteId?: string): Promise<void> {
    const site = await CoreSites.getSite(siteId);
    const { status, warnings = [] } = await site.write<{ status: boolean; warnings?: WSWarning[] }>(
        'core_user_agree_site_policy',
        {},
        // The site refuses a whole batch of calls as long as nobody has agreed.
        { skipQueue: true },
    );

    if (status || warnings.some(({ warningcode }) => warningcode === 'alreadyagreed')) {
        return;
    }

    throw warnings.length ? new CoreWSError(warnings[0]) : new CoreError('Cannot agree site policy');
}
