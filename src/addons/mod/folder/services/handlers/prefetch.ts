import { Injectable } from '@angular/core';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModFolder, AddonModFolderProvider } from '../folder';

/** Makes all files of a folder available without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModFolderPrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModFolder';
    override modName = 'folder';
    override component = AddonModFolderProvider.COMPONENT;
    override updatesNames = /^configuration$|^.*files$/;

    protected override async loadService(): Promise<AddonModFolderProvider> {
        return AddonModFolder;
    }
}

export const AddonModFolderPrefetchHandler = makeSingleton(AddonModFolderPrefetchHandlerService);
