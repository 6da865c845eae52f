import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreLang } from '@core/services/lang';
import { CorePlatform } from '@core/services/platform';
import { clone } from '@core/utils/objects';
import type { ContentArguments } from '../types';

/** Adds what every plug-in is told about the app and the user. */
export async function addDefaultArgs(args: ContentArguments, site: CoreSite): Promise<ContentArguments> {
    const { CONFIG } = CoreConstants;
    const isMobile = CorePlatform.isMobile();

    return {
        ...args,
        userid: args['userid'] ?? site.getUserId(),
        appid: CONFIG.app_id,
        appversioncode: CONFIG.versioncode,
        appversionname: CONFIG.versionname,
        applang: await CoreLang.getCurrentLanguage('lms'),
        appcustomurlscheme: CONFIG.customurlscheme,
        appisdesktop: false,
        appismobile: isMobile,
        appiswide: CoreApp.isWide(),
        appplatform: !isMobile ? 'browser' : CorePlatform.isIOS() ? 'ios' : 'android',
    };
}

/**
 * The arguments that tell stored answers apart. Naming the site's own user is as good as naming nobody: downloads do, and
 * screens don't.
 */
export function getOwnArgs(args: ContentArguments, site: CoreSite): ContentArguments {
    const { userid, ...others } = args;

    return userid == null || userid === site.getUserId() ? others : args;
}

/** @param names Which of the other data join the arguments: none, a list, or with anything else all. */
export function loadOtherDataInArgs(
    args: ContentArguments | undefined,
    otherData: Record<string, unknown> = {},
    names?: unknown,
): ContentArguments {
    const result = clone(args ?? {});
    const chosen = names == null ? [] : Array.isArray(names) ? names : Object.keys(otherData);

    for (const name of chosen) {
        const value = otherData[name];

        result[name] = typeof value === 'object' && value ? JSON.stringify(value) : value;
    }

    return result;
}
