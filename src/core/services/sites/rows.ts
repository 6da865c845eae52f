import type { CoreSite } from '@core/classes/site/site';
import type { SiteConfig, SiteInfo } from '@core/classes/site/types';
import type { SiteListRow } from '@core/services/database/sites';
import { CoreSitesFactory } from '@core/services/sites-factory';
import type { SiteSecrets } from './secrets';

/** Throws when the row's JSON can't be read. */
export function makeSite(row: SiteListRow, secrets?: SiteSecrets): CoreSite {
    const info = parse<SiteInfo>(row.info);

    if (info && secrets?.accessKey) {
        info.userprivateaccesskey = secrets.accessKey;
    }

    const site = CoreSitesFactory.makeSite(
        row.id,
        row.siteUrl,
        secrets?.token,
        info,
        secrets?.privateToken,
        parse<SiteConfig>(row.config),
        // An account whose token was lost can only be signed in to again.
        row.loggedOut === 1 || !secrets?.token,
    );

    site.setOAuthId(row.oauthId || undefined);

    return site;
}

/** The information without its secret, and without what the site object adds to it. */
export function serializeInfo(info: SiteInfo): string {
    return JSON.stringify({ ...info, userprivateaccesskey: undefined, functionsByName: undefined });
}

/** Throws when the JSON can't be read. */
export function parse<T>(json?: string | null): T | undefined {
    return json ? JSON.parse(json) : undefined;
}
