import { CoreFile } from '@core/services/file';
import { ignoreErrors } from '@core/utils/promises';

export async function getSpaceUsage(siteId: string): Promise<number> {
    return hasFolder(siteId) ? ignoreErrors(CoreFile.getDirectorySize(CoreFile.getSiteFolder(siteId)), 0) : 0;
}

/** Never fails: there may be no folder. */
export async function deleteSiteFolder(siteId: string): Promise<void> {
    if (hasFolder(siteId)) {
        await ignoreErrors(CoreFile.removeDir(CoreFile.getSiteFolder(siteId)));
    }
}

function hasFolder(siteId: string): boolean {
    return !!siteId && CoreFile.isAvailable();
}
