/*
 * Describes the censor filter by its two names alone and leaves the behaviour to
 * CoreFilterSiteHandler, from which the singleton exported below inherits everything else.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Hides words; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterCensorHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterCensorHandler';
    override filterName = 'censor';
}

export const AddonFilterCensorHandler = makeSingleton(AddonFilterCensorHandlerService);
