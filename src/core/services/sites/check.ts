/*
 * Finds out whether a typed address leads to a site that people can sign in to, and turns failures
 * into errors that can be shown. One check asks for the site's public configuration with one
 * protocol and, if that fails, mostly with the other. The `critical` flag of the first error links
 * the two attempts: it ends the search at once. A separate check posts to the address that gives
 * tokens and leaves it to its caller to build the errors. Nothing is kept between calls.
 */
import { CoreAjaxError } from '@core/classes/errors/ajaxerror';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoginError, type LoginErrorOptions } from '@core/classes/errors/loginerror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import type { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreSite } from '@core/classes/site/site';
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreLang } from '@core/services/lang';
import { CoreNetwork } from '@core/services/network';
import { CoreSitesFactory } from '@core/services/sites-factory';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreWS } from '@core/services/ws';
import { getSupportConfig } from '@core/services/ws/errors';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { isFalseOrZero } from '@core/utils/values';
import { toSiteUrl } from '@core/utils/web-address';
import { requiresHttps } from './fixed-sites';
import type { SiteCheckResult } from './types';

/** Error code for a site that gives no usable answer. */
const NO_ANSWER = 'publicconfigfailed';

/** Makes the error for an address where nobody can sign in. Without an address it speaks of the current site. */
export type MakeCannotConnectError = (siteUrl: string | null, options: LoginErrorOptions) => CoreLoginError;

export async function checkSite(typedUrl: string, protocol = 'https://'): Promise<SiteCheckResult> {
    const siteUrl = toSiteUrl(typedUrl);

    if (!siteUrl) {
        throw new CoreError(Translate.instant('core.login.invalidsite'));
    }
    // Tested before any request, so that a missing connection isn't reported as a fault of the
    // site.
    if (!CoreNetwork.isOnline()) {
        throw new CoreNetworkError();
    }

    try {
        return await checkSiteWithProtocol(siteUrl, protocol);
    } catch (firstError) {
        if ((firstError as CoreLoginError).critical || (protocol === 'https://' && (await requiresHttps(siteUrl)))) {
            throw firstError;
        }

        try {
            return await checkSiteWithProtocol(siteUrl, protocol === 'https://' ? 'http://' : 'https://');
        } catch (secondError) {
            if ((secondError as CoreLoginError).critical) {
                throw secondError;
            }

            // A site that has answered says more than an address where nobody does.
            const errors = [firstError, secondError].filter(error => getErrorMessageFromError(error));

            throw (
                errors.find(error => (error as CoreLoginError).errorcode !== NO_ANSWER) ??
                errors[0] ??
                new CoreError(Translate.instant('core.sitenotfoundhelp'))
            );
        }
    }
}

export async function checkSiteWithProtocol(siteUrl: string, protocol: string): Promise<SiteCheckResult> {
    const url = siteUrl.replace(/^https?:\/\//i, protocol);
    // No id is passed, as there is no account yet; the object only serves to ask for the
    // configuration.
    const site = CoreSitesFactory.makeSite(undefined, url);
    let config: SitePublicConfig;

    try {
        config = await site.getPublicConfig();
    } catch (error) {
        // The error is returned, not thrown, by the helper. Without `await` a promise would be
        // thrown in its place, and `critical` would be undefined on it.
        throw await treatGetPublicConfigError(url, error);
    }

    if (isOff(config.enablewebservices) || isOff(config.enablemobilewebservice)) {
        throw new CoreLoginError({
            title: Translate.instant('core.cannotconnect'),
            message: Translate.instant('core.login.webservicesnotenabled'),
            errorcode: 'enablewsdescription',
            supportConfig: await getSupportConfig(url),
            critical: true,
        });
    }

    return {
        // The address that the site gives itself: its files and notifications name it too.
        siteUrl: site.getURL(),
        code: Number(config.typeoflogin),
        service: CoreConstants.CONFIG.wsservice,
        config,
    };
}

/** The error to show for a site that doesn't tell its public configuration. Never fails. */
export async function treatGetPublicConfigError(siteUrl: string, error: unknown): Promise<CoreLoginError> {
    // The empty object lets a null or undefined error pass: it has no code and ends up in the next
    // branch.
    const { errorcode, errorDetails, message, supportConfig } = (error ?? {}) as Partial<CoreSiteError>;
    const options: LoginErrorOptions = {
        title: Translate.instant('core.cannotconnect'),
        message: Translate.instant('core.siteunavailablehelp', { site: siteUrl }),
    };

    // Not critical, so `checkSite` goes on to the other protocol. The original message is kept in
    // the details, while the user reads the general text.
    if (error instanceof CoreAjaxError || !errorcode) {
        return new CoreLoginError({
            ...options,
            errorcode: NO_ANSWER,
            errorDetails: message ?? '',
            critical: false,
        });
    }

    const details = errorDetails || message;
    // Critical unless a branch below takes it back, which happens for redirects only.
    Object.assign(options, { errorcode, errorDetails: details, supportConfig, critical: true });

    if (errorcode === 'codingerror') {
        // Without a redirect the general message stays, although details exist: the last branch of
        // this chain isn't reached for this code.
        if (await CoreUtils.checkRedirect(siteUrl)) {
            Object.assign(options, { errorcode: 'sitehasredirect', critical: false });
            options.message = options.errorDetails = Translate.instant('core.login.sitehasredirect');
        }
    } else if (errorcode === 'redirecterrordetected') {
        // Unlike above, the details keep what the error said.
        options.message = Translate.instant('core.login.sitehasredirect');
        options.critical = false;
    } else if (errorcode === 'invalidrecord') {
        // The site doesn't know the function.
        options.errorcode = 'invalidorvelaversion';
        options.message = options.errorDetails = Translate.instant('core.login.invalidorvelaversion', {
            $a: CoreSite.MINIMUM_ORVELA_VERSION,
        });
    } else if (details) {
        // What the site's own people have to say, for instance while they work on it.
        options.message = details;
    }

    return new CoreLoginError(options);
}

/** Asks the address that gives tokens whether it would give one. */
export async function siteExists(typedUrl: string, makeError: MakeCannotConnectError): Promise<void> {
    const siteUrl = CoreUrlUtils.removeUrlParams(typedUrl);
    const lang = await CoreLang.getCurrentLanguage('lms');
    // Never resolves. Callers return its promise: otherwise they would run on without an answer,
    // and the rejection would go unhandled.
    const fail = async (url: string | null, options: LoginErrorOptions): Promise<never> => {
        throw makeError(url, { ...options, supportConfig: await getSupportConfig(siteUrl) });
    };
    let answer: { error?: string; errorcode?: string } | null;

    try {
        ({ body: answer } = await CoreWS.sendHTTPRequest<typeof answer>(`${siteUrl}/login/token.php?lang=${lang}`, {
            method: 'post',
            data: { appsitecheck: 1 },
        }));
    } catch (error) {
        // Null instead of the address, here and for an empty answer, makes the error speak of the
        // current site.
        return fail(null, {
            errorcode: 'sitecheckfailed',
            errorDetails: CoreDomUtils.getErrorMessage(error) ?? undefined,
        });
    }

    if (!answer) {
        return fail(null, {
            errorcode: 'appsitecheckfailed',
            errorDetails: 'A request to /login/token.php with appsitecheck=1 returned an empty response',
        });
    }

    const { error, errorcode } = answer;

    // The English text is compared as well, for answers that carry the error without its code.
    if (errorcode === 'enablewsdescription' || error === 'Web services must be enabled in Advanced features.') {
        return fail(siteUrl, { errorcode: 'enablewsdescription', errorDetails: error, critical: true });
    }
    if (errorcode === 'requirecorrectaccess') {
        return fail(siteUrl, { errorcode, errorDetails: error, critical: false });
    }
}

function isOff(setting: unknown): boolean {
    // A setting that the site doesn't send counts as on, so only an explicit off value stops the
    // check.
    return setting !== undefined && isFalseOrZero(setting);
}
