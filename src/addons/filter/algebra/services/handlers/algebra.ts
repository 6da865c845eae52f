/*
 * Binds the filter name algebra to the inherited site handler. It adds no processing of its own,
 * so a change in CoreFilterSiteHandler reaches it directly.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Draws algebra notation; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterAlgebraHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterAlgebraHandler';
    override filterName = 'algebra';
}

export const AddonFilterAlgebraHandler = makeSingleton(AddonFilterAlgebraHandlerService);
