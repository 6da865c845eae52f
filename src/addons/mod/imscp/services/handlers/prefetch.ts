/*
 * Downloads a package into one folder and leaves out the manifest. The base class does the
 * downloading; this class gives it the folder, the list of files and the service.
 */
import { Injectable } from '@angular/core';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModImscp, AddonModImscpProvider } from '../imscp';

/** Describes the package to the site. No page uses it. */
const MANIFEST = 'imsmanifest.xml';

/** Makes content packages available without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModImscpPrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModImscp';
    override modName = 'imscp';
    override component = AddonModImscpProvider.COMPONENT;
    /**
     * Fits 'configuration' as a whole word, and whatever ends in 'files', such as 'contentfiles'.
     */
    override updatesNames = /^configuration$|^.*files$/;

    /** Pages find one another, their pictures and styles only in a folder of their own. */
    override async downloadOrPrefetch(module: CourseModuleRecord, courseId: number, prefetch?: boolean): Promise<void> {
        // The folder is found by the module's `url`. `getIframeSrc` looks it up by the same value,
        // so the two must stay alike or downloaded pages won't be found.
        const folder = await CoreFilepool.getPackageDirPathByUrl(CoreSites.getCurrentSiteId(), module.url ?? '');

        await super.downloadOrPrefetch(module, courseId, prefetch, folder);
    }

    override getContentDownloadableFiles(module: CourseModuleRecord): RemoteFileInfo[] {
        // Compares the bare name, so a manifest in a subfolder is left out too.
        return super.getContentDownloadableFiles(module).filter(({ filename }) => filename !== MANIFEST);
    }

    protected override async loadService(): Promise<AddonModImscpProvider> {
        return AddonModImscp;
    }
}

export const AddonModImscpPrefetchHandler = makeSingleton(AddonModImscpPrefetchHandlerService);
