/*
 * Ties books to the shared way of downloading resources. The base class does the work; this one
 * supplies the names to work under and the service to read with.
 */
import { Injectable } from '@angular/core';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModBook, AddonModBookProvider } from '../book';

/** Makes books available without a connection: their chapters and all that is in them. */
@Injectable({ providedIn: 'root' })
export class AddonModBookPrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModBook';
    override modName = 'book';
    override component = AddonModBookProvider.COMPONENT;
    /**
     * Matches "configuration" and "entries" only as whole names, but any name that ends in
     * "files", such as "contentfiles".
     */
    override updatesNames = /^configuration$|^.*files$|^entries$/;

    protected override async loadService(): Promise<AddonModBookProvider> {
        return AddonModBook;
    }
}

export const AddonModBookPrefetchHandler = makeSingleton(AddonModBookPrefetchHandlerService);
