import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';

/** The size of those files that are on the device or on their way to it. */
export async function getFilesSizeOnDevice(files: RemoteFileInfo[], siteId: string): Promise<number> {
    const sizes = await Promise.all(
        files.map(async file => {
            const url = CoreFileHelper.getFileUrl(file);
            const path = await CoreFilepool.getFilePathByUrl(siteId, url);

            try {
                return await CoreFile.getFileSize(path);
            } catch {
                return (await CoreFilepool.isFileDownloadingByUrl(siteId, url)) ? (file.filesize ?? 0) : 0;
            }
        }),
    );

    return sizes.reduce((sum, size) => sum + size, 0);
}

/** The size of the site's answers that are stored for a module. */
export async function getStoredAnswersSize(component: string, moduleId: number): Promise<number> {
    return (await CoreSites.getCurrentSite()?.getComponentCacheSize(component, moduleId)) ?? 0;
}
