/*
 * Two link handlers for pages, one for a single page and one for the list of them. Both take their
 * behaviour from the base classes and only pass on the names that tie them to this activity.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksModuleIndexHandler } from '@core/features/contentlinks/classes/module-index-handler';
import { CoreContentLinksModuleListHandler } from '@core/features/contentlinks/classes/module-list-handler';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModPageIndexLinkHandlerService extends CoreContentLinksModuleIndexHandler {
    override name = 'AddonModPageLinkHandler';

    constructor() {
        // The same 'p' is given as instanceIdParam in page.feature.ts, so the two have to change
        // together.
        super('AddonModPage', 'page', 'p');
    }
}

@Injectable({ providedIn: 'root' })
export class AddonModPageListLinkHandlerService extends CoreContentLinksModuleListHandler {
    override name = 'AddonModPageListLinkHandler';

    constructor() {
        super('AddonModPage', 'page');
    }
}

export const AddonModPageIndexLinkHandler = makeSingleton(AddonModPageIndexLinkHandlerService);
export const AddonModPageListLinkHandler = makeSingleton(AddonModPageListLinkHandlerService);
