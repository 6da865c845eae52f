/*
 * Downloads a resource with its files, choosing first where they go. A resource shown in a frame
 * gets the package folder that belongs to its address, the same one `getIframeSrc` of the helper
 * looks in later; others keep the folder the caller gave. The download itself is left to the base
 * class.
 */
import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModResource, AddonModResourceProvider } from '../resource';
import { AddonModResourceHelper } from '../resource-helper';

/** Makes files available without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModResourcePrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModResource';
    override modName = 'resource';
    override component = AddonModResourceProvider.COMPONENT;

    override async downloadOrPrefetch(
        module: CourseModuleRecord,
        courseId: number,
        prefetch?: boolean,
        dirPath?: string,
    ): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();

        // Older sites tell the type of a file only in the list of files.
        if (!module.contentsinfo) {
            // A failure is ignored here: the folder is then chosen by what the module already
            // holds.
            await ignoreErrors(this.loadContents(module, courseId));
        }

        // A page finds its pictures beside it only in a folder of its own.
        const folder =
            AddonModResourceHelper.isDisplayedInIframe(module) && module.url
                ? await CoreFilepool.getPackageDirPathByUrl(siteId, module.url)
                : dirPath;
        // The user may have changed sites during the waits above. The folder belongs to the first
        // site, so going on would mix the files of two sites.
        if (siteId !== CoreSites.getCurrentSiteId()) {
            throw new CoreCanceledError();
        }

        await super.downloadOrPrefetch(module, courseId, prefetch, folder);
    }

    protected override async loadService(): Promise<AddonModResourceProvider> {
        return AddonModResource;
    }
}

export const AddonModResourcePrefetchHandler = makeSingleton(AddonModResourcePrefetchHandlerService);
