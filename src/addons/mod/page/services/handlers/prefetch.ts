/*
 * Downloads pages for use offline through the base class for resources, which gets its service
 * from loadService.
 */
import { Injectable } from '@angular/core';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModPage, AddonModPageProvider } from '../page';

/** Makes pages available without a connection: their text and all that is in it. */
@Injectable({ providedIn: 'root' })
export class AddonModPagePrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModPage';
    override modName = 'page';
    /**
     * AddonModPageHelper stores the index file under this same component.
     */
    override component = AddonModPageProvider.COMPONENT;
    /**
     * Matches 'configuration' as a whole, or whatever ends in 'files', such as 'contentfiles'.
     */
    override updatesNames = /^configuration$|^.*files$/;

    protected override async loadService(): Promise<AddonModPageProvider> {
        return AddonModPage;
    }
}

export const AddonModPagePrefetchHandler = makeSingleton(AddonModPagePrefetchHandlerService);
