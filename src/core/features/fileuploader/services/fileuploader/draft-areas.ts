import { CoreWSError } from '@core/classes/errors/wserror';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { getFileUrl } from '@core/services/file/remote-file';
import { CoreSites } from '@core/services/sites';
import { UPLOAD_FILE_EXISTS } from '@core/site-protocol/uploads';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import type { DraftFileReference, DraftUploadResult, UploadOptions, UploadWatch } from '../fileuploader';
import { DraftMemory } from './draft-memory';
import { getFreeNames } from './free-names';
import { getFileUploadOptions } from './names';
import { renewRecord } from './site-files';

/** What the site answers for a form without files. */
const NO_FILES_DRAFT_ID = 1;

export async function uploadFile(
    uri: string,
    { deleteAfterUpload, ...options }: UploadOptions,
    onProgress?: (event: ProgressEvent) => void,
    siteId?: string,
): Promise<DraftUploadResult> {
    const site = await CoreSites.getSite(siteId);
    const result = await site.uploadFile(uri, options, onProgress);

    if (deleteAfterUpload) {
        void ignoreErrors(CoreFile.removeExternalFile(uri));
    }

    return result;
}

export async function uploadFiles(itemId: number, files: readonly FileItem[], siteId?: string): Promise<void> {
    const names = getFreeNames(files, file => !valueIsFileEntry(file));

    for (const file of files.filter(valueIsFileEntry)) {
        await addToDraft(file.toURL(), getUploadOptions(names.get(file)!, itemId), siteId);
    }
}

export async function uploadOrReuploadFile(
    file: FileItem,
    itemId?: number,
    component?: string,
    componentId?: string | number,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<number> {
    const options = getUploadOptions(CoreFile.getFileName(file) ?? '', itemId);

    return sendFile(await renewRecord(file, siteId), options, component, componentId, siteId);
}

export async function uploadOrReuploadFiles(
    list: readonly FileItem[],
    component?: string,
    componentId?: string | number,
    siteId = CoreSites.getCurrentSiteId(),
    { onProgress, signal }: UploadWatch = {},
): Promise<number> {
    if (!list.length) {
        return NO_FILES_DRAFT_ID;
    }

    const files = await Promise.all(list.map(file => renewRecord(file, siteId)));
    const names = getFreeNames(files, file => !valueIsFileEntry(file));
    const memory = await DraftMemory.open(files, siteId);
    let { itemId } = memory;

    // The first one makes the area. The site keeps the order in which they come.
    for (const [index, file] of files.entries()) {
        if (index < memory.arrived) {
            continue;
        }

        const options = { ...getUploadOptions(names.get(file)!, itemId), signal };
        itemId = await sendFile(file, options, component, componentId, siteId, ({ loaded, total }) =>
            onProgress?.((index + (total && loaded / total)) / files.length),
        );
        await memory.remember(itemId, index + 1);
    }

    return itemId;
}

export function getFilesToDelete(
    originalFiles: readonly RemoteFileInfo[],
    currentFiles: readonly FileItem[] = [],
): DraftFileReference[] {
    const urls = new Set(currentFiles.map(file => (valueIsFileEntry(file) ? undefined : getFileUrl(file))));

    return originalFiles
        .filter(file => !urls.has(getFileUrl(file)))
        .map(({ filepath = '', filename = '' }) => ({ filepath, filename }));
}

export async function deleteDraftFiles(
    draftId: number,
    files: DraftFileReference[],
    siteId?: string,
): Promise<unknown> {
    const site = await CoreSites.getSite(siteId);

    return site.write('core_files_delete_draft_files', { draftitemid: draftId, files });
}

export async function canDeleteDraftFiles(siteId?: string): Promise<boolean> {
    const site = await ignoreErrors(CoreSites.getSite(siteId));

    return !!site && canDeleteDraftFilesInSite(site);
}

export function canDeleteDraftFilesInSite(site: CoreSite): boolean {
    return site.wsAvailable('core_files_delete_draft_files');
}

function getUploadOptions(name: string, itemId?: number): UploadOptions {
    return getFileUploadOptions(name, undefined, false, 'draft', itemId);
}

/** Sends a file of the device, or of the site, which has to be fetched before. */
async function sendFile(
    file: FileItem,
    options: UploadOptions,
    component: string | undefined,
    componentId: string | number | undefined,
    siteId: string,
    onProgress?: (event: ProgressEvent) => void,
): Promise<number> {
    if (valueIsFileEntry(file)) {
        return addToDraft(file.toURL(), options, siteId, onProgress);
    }

    const url = getFileUrl(file);
    const state = await CoreFilepool.getFileStateByUrl(siteId, url, file.timemodified);
    const path = await CoreFilepool.downloadUrl(
        siteId,
        url,
        false,
        component,
        componentId,
        file.timemodified,
        undefined,
        undefined,
        file,
    );
    const itemid = await addToDraft(path, options, siteId, onProgress);

    // It was fetched for this alone.
    if (state === CoreConstants.NOT_DOWNLOADED) {
        void ignoreErrors(CoreFilepool.removeFileByUrl(siteId, url));
    }

    return itemid;
}

/** Sends a file again also when an earlier attempt has reached the site, and only its answer got lost. */
async function addToDraft(
    uri: string,
    options: UploadOptions,
    siteId?: string,
    onProgress?: (event: ProgressEvent) => void,
): Promise<number> {
    try {
        return (await uploadFile(uri, options, onProgress, siteId)).itemid;
    } catch (error) {
        if (!options.itemId || !(error instanceof CoreWSError) || error.errorcode !== UPLOAD_FILE_EXISTS) {
            throw error;
        }
        if (!(await canDeleteDraftFiles(siteId))) {
            return options.itemId;
        }

        // The user may have replaced the file since.
        await deleteDraftFiles(options.itemId, [{ filepath: '/', filename: options.fileName! }], siteId);

        return (await uploadFile(uri, options, onProgress, siteId)).itemid;
    }
}
