/*
 * Trades a user name and password for a web service token. The typed address loses its parameters,
 * the site's token script is asked in the app's language, and the answer becomes either the token
 * with the address it belongs to or an error. Nothing is stored here; the caller gets the result.
 */
import { CoreLoginError } from '@core/classes/errors/loginerror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreConstants } from '@core/constants';
import { CoreLang } from '@core/services/lang';
import { CoreNetwork } from '@core/services/network';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { createConnectionError, createCannotConnectSiteError } from '@core/services/ws/errors';
import type { SiteUserToken } from './types';

interface TokenAnswer {
    token?: string;
    privatetoken?: string | null;
    error?: string;
    errorcode?: string;
}

export async function getUserToken(typedUrl: string, username: string, password: string): Promise<SiteUserToken> {
    if (!CoreNetwork.isOnline()) {
        throw new CoreNetworkError();
    }

    const siteUrl = CoreUrlUtils.removeUrlParams(typedUrl);
    const answer = await requestToken(siteUrl, { username, password, service: CoreConstants.CONFIG.wsservice });

    // A token wins over an error in the same answer. A private token that is null or empty leaves
    // no key in the result.
    if (answer?.token) {
        return { siteUrl, token: answer.token, ...(answer.privatetoken && { privateToken: answer.privatetoken }) };
    }
    if (answer?.error) {
        throw new CoreLoginError({ message: answer.error, errorcode: answer.errorcode });
    }

    // Reached when the body is null or holds neither a token nor an error.
    throw await createCannotConnectSiteError(siteUrl);
}

async function requestToken(siteUrl: string, data: Record<string, string>): Promise<TokenAnswer | null> {
    const lang = await CoreLang.getCurrentLanguage('lms');

    try {
        const { body } = await CoreWS.sendHTTPRequest<TokenAnswer>(`${siteUrl}/login/token.php?lang=${lang}`, {
            method: 'post',
            data,
        });

        return body;
    } catch (error) {
        // Only a failed request ends here. A refusal in the body is returned and read by
        // getUserToken.
        throw await createConnectionError(siteUrl, error);
    }
}
