/*
 * Describes the site's front page to the home delegate: its rank, whether it is there and how it
 * is shown. Rank and availability are worked out from the current site at each call, so nothing
 * has to be reset when the site changes.
 */
import { Injectable } from '@angular/core';
import { CoreSiteInfoUserHomepage } from '@core/classes/site/types';
import type { HomeHandler, HomeHandlerData } from '@core/features/mainmenu/services/home-delegate';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreSiteHome } from '../sitehome';

/** Offers the site's front page on the home page. */
@Injectable({ providedIn: 'root' })
export class CoreSiteHomeHomeHandlerService implements HomeHandler {
    /**
     * The feature's routes take their path from here too, so the page and its address stay the
     * same.
     */
    static readonly PAGE_NAME = 'site';

    readonly name = 'CoreSiteHomeDashboard';

    /** It comes before the dashboard where the site opens it first. */
    get priority(): number {
        // Without a site or its info this compares undefined, and the lower rank results.
        const isFirst = CoreSites.getCurrentSite()?.getInfo()?.userhomepage === CoreSiteInfoUserHomepage.HOMEPAGE_SITE;

        return isFirst ? 1200 : 1000;
    }

    isEnabled(): Promise<boolean> {
        return CoreSiteHome.isAvailable(CoreSites.getCurrentSiteId());
    }

    getDisplayData(): HomeHandlerData {
        return {
            title: 'core.sitehome.sitehome',
            page: CoreSiteHomeHomeHandlerService.PAGE_NAME,
            class: 'core-sitehome-dashboard-handler',
        };
    }
}

export const CoreSiteHomeHomeHandler = makeSingleton(CoreSiteHomeHomeHandlerService);
