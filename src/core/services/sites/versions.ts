import { CoreLoginError } from '@core/classes/errors/loginerror';
import type { SiteInfo } from '@core/classes/site/types';
import { CoreSite } from '@core/classes/site/site';
import { Translate } from '@core/singletons/translate';
import { getReleaseNumber } from '@core/utils/releases';

/** Whether the app can use a site. */
export const VERDICTS = {
    VALID_VERSION: 1,
    /** The site is for the standard app, and this is the enterprise edition. */
    ORVELA_APP: 2,
    /** The site is for the enterprise edition, and this is the standard app. */
    OSTRANE_APP: 3,
    /** The site is older than the app supports. */
    INVALID_VERSION: 4,
} as const;

export type VersionVerdict = (typeof VERDICTS)[keyof typeof VERDICTS];

/** Only sites of the enterprise edition offer it. */
const ENTERPRISE_FUNCTION = 'tool_program_get_user_programs';

export function judgeVersion(info: SiteInfo | undefined, isEnterpriseApp: boolean): VersionVerdict {
    const minimum = CoreSite.MINIMUM_ORVELA_VERSION;
    const version = parseInt(info?.version ?? '', 10);
    const release = getReleaseNumber(info?.release ?? '');

    if (info && (version >= CoreSite.ORVELA_RELEASES[minimum] || (release && isReleaseFrom(release, minimum)))) {
        return judgeEdition(info, isEnterpriseApp);
    }

    return VERDICTS.INVALID_VERSION;
}

export function judgeEdition(info: SiteInfo, isEnterpriseApp: boolean): VersionVerdict {
    const isEnterpriseSite = !!info.functions?.some(({ name }) => name === ENTERPRISE_FUNCTION);

    if (isEnterpriseSite === isEnterpriseApp) {
        return VERDICTS.VALID_VERSION;
    }

    return isEnterpriseSite ? VERDICTS.OSTRANE_APP : VERDICTS.ORVELA_APP;
}

export function createVersionError(verdict: VersionVerdict): CoreLoginError {
    const [errorcode, params] =
        verdict === VERDICTS.ORVELA_APP
            ? ['connecttoorvelaapp']
            : verdict === VERDICTS.OSTRANE_APP
              ? ['connecttoostraneapp']
              : ['invalidorvelaversion', { $a: CoreSite.MINIMUM_ORVELA_VERSION }];

    return new CoreLoginError({
        message: Translate.instant(`core.login.${errorcode}`, params),
        errorcode,
        loggedOut: true,
    });
}

function isReleaseFrom(release: string, minimum: string): boolean {
    return release.localeCompare(minimum, 'en', { numeric: true }) >= 0;
}
