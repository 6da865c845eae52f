import { InjectionToken } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import type { CoreSitesProvider } from '../sites';

/**
 * What accounts are made of (requests, errors, dialogs) needs some of them in turn. It can't import `CoreSites` without all of
 * it hanging together, so the app hands these members over.
 */
export const SITES_CONTRACT = new InjectionToken<
    Pick<
        CoreSitesProvider,
        | 'getCurrentSite'
        | 'getReadingStrategyPreSets'
        | 'getSite'
        | 'getSitePublicConfig'
        | 'getSitesIds'
        | 'getSiteTable'
        | 'isCurrentSite'
        | 'isLoggedIn'
        | 'setSiteLoggedOut'
        | 'updateSiteInfo'
    >
>('SITES_CONTRACT');

/** `CoreSites`, for files that it imports. */
export const Sites = makeSingleton(SITES_CONTRACT);
