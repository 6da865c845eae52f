/*
 * Gives the tex filter its handler: a subclass that sets two names, inherits all its behaviour,
 * and is exported as a singleton.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Draws TeX notation; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterTexHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterTexHandler';
    override filterName = 'tex';
}

export const AddonFilterTexHandler = makeSingleton(AddonFilterTexHandlerService);
