/*
 * Supplies the filter name activitynames to the behaviour inherited from CoreFilterSiteHandler.
 * Only the two names are set here, and the singleton is what the start-up registration uses.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Links names of activities; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterActivityNamesHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterActivityNamesHandler';
    override filterName = 'activitynames';
}

export const AddonFilterActivityNamesHandler = makeSingleton(AddonFilterActivityNamesHandlerService);
