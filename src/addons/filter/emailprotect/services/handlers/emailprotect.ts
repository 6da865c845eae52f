/*
 * Connects the filter name emailprotect to CoreFilterSiteHandler. No address is altered by code in
 * this class, which sets two names and inherits the rest.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Hides e-mail addresses from robots; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterEmailProtectHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterEmailProtectHandler';
    override filterName = 'emailprotect';
}

export const AddonFilterEmailProtectHandler = makeSingleton(AddonFilterEmailProtectHandlerService);
