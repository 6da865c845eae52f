/*
 * Gives the tidy filter its handler: a subclass that sets two names, inherits all its behaviour,
 * and is exported as a singleton.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Tidies up markup; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterTidyHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterTidyHandler';
    override filterName = 'tidy';
}

export const AddonFilterTidyHandler = makeSingleton(AddonFilterTidyHandlerService);
