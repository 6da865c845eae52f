/*
 * Turns an entry of the table of contents into an address for a frame, and stores the last page
 * per package and site. An address comes from the downloaded folder if there is one, and otherwise
 * from the site when the device is online.
 */
import { Injectable } from '@angular/core';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { findPackageFile } from './package-contents';

/** Reads content packages, and remembers which page of each was open last. */
@Injectable({ providedIn: 'root' })
export class AddonModImscpProvider extends CoreCourseActivityServiceBase {
    /**
     * Last pages are stored under this name together with the package's id. With another name,
     * those stored before would no longer be found.
     */
    static readonly COMPONENT = 'zqaModImscp';

    constructor() {
        super({ modName: 'imscp', component: AddonModImscpProvider.COMPONENT, isMadeOfFiles: true });
    }

    /** Where a frame finds a page of the package: on the device, or else on the site. */
    async getIframeSrc(module: CourseModuleRecord, itemHref: string): Promise<string> {
        const site = CoreSites.getRequiredCurrentSite();
        const file = findPackageFile(module.contents, itemHref);

        try {
            const folder = await CoreFilepool.getPackageDirUrlByUrl(site.getId(), module.url ?? '');

            // For 'my page.html#part' the file's address is 'my%20page.html#part'. An `href` that
            // fits no file is used as it stands.
            return CorePath.concatenatePaths(folder, file?.address ?? itemHref);
        } catch (error) {
            // Offline there is no second place to look, so the first error goes to the caller.
            if (!CoreNetwork.isOnline()) {
                throw error;
            }

            // The module may have come without its contents, so they are fetched if the first
            // search found nothing.
            const found = file ?? findPackageFile(await CoreCourse.getModuleContents(module), itemHref);
            if (!found?.fileurl) {
                throw error;
            }

            // The file's own URL doesn't hold the anchor from the `href`, so it is put at the end,
            // once the URL has been fixed.
            return (await site.checkAndFixPluginfileURL(found.fileurl)) + found.anchor;
        }
    }

    /** @param id The package's own id. */
    async getLastItemViewed(id: number, siteId?: string): Promise<string | undefined> {
        const site = await CoreSites.getSite(siteId);

        // Undefined when no page of this package has been stored.
        return (await site.getLastViewed(this.component, id))?.value;
    }

    async storeLastItemViewed(id: number, href: string, courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.storeLastViewed(this.component, id, href, { data: String(courseId) });
    }
}

export const AddonModImscp = makeSingleton(AddonModImscpProvider);
