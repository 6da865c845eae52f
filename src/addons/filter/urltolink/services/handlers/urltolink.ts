/*
 * Leaves the behaviour to the base class and adds just the two names by which the handler and its
 * filter are known, exported through `makeSingleton`.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Makes links of addresses; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterUrlToLinkHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterUrlToLinkHandler';
    override filterName = 'urltolink';
}

export const AddonFilterUrlToLinkHandler = makeSingleton(AddonFilterUrlToLinkHandlerService);
