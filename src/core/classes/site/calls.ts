import type { CoreWSError } from '@core/classes/errors/wserror';
import { CoreApp } from '@core/services/app';
import { CoreLang } from '@core/services/lang';
import type { WSCallSettings } from '@core/services/ws/types';
import { isExpiredTokenError } from '@core/utils/site-refusals';
import { announceRefusal } from './refusals';
import { SiteRequestQueue } from './request-queue';
import type { CoreSite } from './site';
import type { WSPreSets } from './types';

/** The function that returns information about the site and the user. */
export const SITE_INFO_FUNCTION = 'core_webservice_get_site_info';

type SentParameters = { orvelawssettinglang?: string };

/** Calls the site's functions with the user's token. */
export class SiteCalls {
    private readonly queue: SiteRequestQueue;
    private readonly slowQueue: SiteRequestQueue;
    private readonly secondaryQueue: SiteRequestQueue;

    constructor(private readonly site: CoreSite) {
        this.queue = new SiteRequestQueue(site);
        this.slowQueue = new SiteRequestQueue(site);
        this.secondaryQueue = new SiteRequestQueue(site);
    }

    async callOrEnqueueWS(method: string, data: object, preSets: WSPreSets): Promise<unknown> {
        const { typeExpected, responseExpected, splitRequest } = preSets;
        const wsPreSets: WSCallSettings = {
            siteUrl: this.site.getURL(),
            wsToken: this.site.getToken() ?? '',
            typeExpected,
            responseExpected,
            splitRequest,
        };
        const language = preSets.lang ?? (await CoreLang.getCurrentLanguage());
        const parameters = { ...data, orvelawssettinglang: CoreLang.formatLanguage(language, 'lms') };
        const queue = preSets.isSlow ? this.slowQueue : preSets.isSecondary ? this.secondaryQueue : this.queue;
        const call = (): Promise<unknown> => queue.callOrEnqueueRequest(method, parameters, preSets, wsPreSets);

        try {
            return await call().catch(async error => {
                if (await this.prepareRetry(method, parameters, wsPreSets, error)) {
                    return call();
                }

                throw error;
            });
        } catch (error) {
            await announceRefusal(this.site, parameters, wsPreSets.wsToken, error);

            throw error;
        }
    }

    /** Adjusts a failed call for one retry. Resolves with false when a retry would fail the same way. */
    private async prepareRetry(
        method: string,
        parameters: SentParameters,
        wsPreSets: WSCallSettings,
        error: unknown,
    ): Promise<boolean> {
        if (isExpiredTokenError(error)) {
            if (wsPreSets.wsToken === (this.site.getToken() ?? '')) {
                // Single sign-on calls the site before the account exists, and must not wait for itself.
                if (!this.site.getId() || !CoreApp.isSSOAuthenticationOngoing()) {
                    return false;
                }

                await CoreApp.waitForSSOAuthentication();
            }

            wsPreSets.wsToken = this.site.getToken() ?? '';

            return true;
        }

        // Old sites reject the language parameter, and this response is needed to check the site's version.
        if (method === SITE_INFO_FUNCTION && (error as CoreWSError | undefined)?.errorcode === 'invalidparameter') {
            delete parameters.orvelawssettinglang;

            return true;
        }

        return false;
    }
}
