/*
 * Names the emoticon filter for the inherited site handler. No smileys or pictures are listed
 * here, as the class overrides nothing but the two names.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Turns smileys into pictures; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterEmoticonHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterEmoticonHandler';
    override filterName = 'emoticon';
}

export const AddonFilterEmoticonHandler = makeSingleton(AddonFilterEmoticonHandlerService);
