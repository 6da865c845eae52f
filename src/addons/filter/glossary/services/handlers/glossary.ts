/*
 * Sets the filter name glossary on top of CoreFilterSiteHandler. Looking up and linking words is
 * not done in this class, which contributes only its names.
 */
import { Injectable } from '@angular/core';
import { CoreFilterSiteHandler } from '@core/features/filter/classes/site-filter-handler';
import { makeSingleton } from '@core/singletons/singletons';

/** Links words of glossaries; the site does it. */
@Injectable({ providedIn: 'root' })
export class AddonFilterGlossaryHandlerService extends CoreFilterSiteHandler {
    override name = 'AddonFilterGlossaryHandler';
    override filterName = 'glossary';
}

export const AddonFilterGlossaryHandler = makeSingleton(AddonFilterGlossaryHandlerService);
