/*
 * Measures and deletes an account's folders on the device, ignoring errors from the file
 * operations, so callers can't tell a failure from success.
 */
import { CoreFile } from '@core/services/file';
import { ignoreErrors } from '@core/utils/promises';

export async function getSpaceUsage(siteId: string): Promise<number> {
    // A result of 0 can also mean that measuring failed.
    return hasFolder(siteId) ? ignoreErrors(CoreFile.getDirectorySize(CoreFile.getSiteFolder(siteId)), 0) : 0;
}

export function deleteSiteFolder(siteId: string): Promise<void> {
    return deleteFolder(siteId, CoreFile.getSiteFolder(siteId));
}

export function deleteUnsentFolder(siteId: string): Promise<void> {
    return deleteFolder(siteId, CoreFile.getUnsentFolder(siteId));
}

/** Never fails: there may be no folder. */
async function deleteFolder(siteId: string, path: string): Promise<void> {
    if (hasFolder(siteId)) {
        await ignoreErrors(CoreFile.removeDir(path));
    }
}

/**
 * Doesn't look for the folder itself: any non-empty id passes while `CoreFile` is available.
 */
function hasFolder(siteId: string): boolean {
    return !!siteId && CoreFile.isAvailable();
}
