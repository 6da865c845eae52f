import { CoreLoginError } from '@core/classes/errors/loginerror';
import type { SiteInfo } from '@core/classes/site/types';
import { CoreSite } from '@core/classes/site/site';
import { Translate } from '@core/singletons/translate';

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

/** "4.3.1" of "4.3.1+ (Build: 20240105)". */
export function getReleaseNumber(release: string): string | undefined {
    return release.match(/^\d+(\.\d+)*/)?.[0];
}

/** "4.3" of "4.3.1+ (Build: 20240105)". */
export function getMajorReleaseNumber(release: string): string | undefined {
    const number = getReleaseNumber(release);

    return number && [...number.split('.'), 0].slice(0, 2).join('.');
}

/** A number that grows with the version: 40300 for "4.3.0" and "4.3". */
export function convertVersionName(name: string): number {
    const [major, minor = 0, patch = 0] = name.split('-')[0].split('.').map(Number);

    return (major * 100 + minor) * 100 + patch;
}

function isReleaseFrom(release: string, minimum: string): boolean {
    return release.localeCompare(minimum, 'en', { numeric: true }) >= 0;
}
