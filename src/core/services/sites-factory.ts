import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import type { SiteConfig, SiteInfo } from '@core/classes/site/types';
import { makeSingleton } from '@core/singletons/singletons';

/** Makes site objects. */
@Injectable({ providedIn: 'root' })
export class CoreSitesFactoryService {
    /** An object without an id belongs to no account: it has no database, and asks the site only. */
    makeSite(
        id: string | undefined,
        siteUrl: string,
        token?: string,
        info?: SiteInfo,
        privateToken?: string,
        config?: SiteConfig,
        loggedOut?: boolean,
    ): CoreSite {
        return new CoreSite(id, siteUrl, token, info, privateToken, config, loggedOut);
    }
}

export const CoreSitesFactory = makeSingleton(CoreSitesFactoryService);
