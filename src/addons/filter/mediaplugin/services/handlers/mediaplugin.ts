import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Turns links to sounds and films into players. The site does it; the app sees to the players in any text. */
@Injectable({ providedIn: 'root' })
export class AddonFilterMediaPluginHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterMediaPluginHandler';
    override filterName = 'mediaplugin';
}

export const AddonFilterMediaPluginHandler = makeSingleton(AddonFilterMediaPluginHandlerService);
