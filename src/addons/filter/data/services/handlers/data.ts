/*
 * Gives the inherited site handler the filter name data. The handler's own name is separate from
 * it, and nothing else is overridden in this class.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Links entries of databases; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterDataHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterDataHandler';
    override filterName = 'data';
}

export const AddonFilterDataHandler = makeSingleton(AddonFilterDataHandlerService);
