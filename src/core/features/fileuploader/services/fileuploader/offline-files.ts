import { CoreOutdatedWorkError } from '@core/classes/outbox/outbox';
import type { FileEntry, FileSystemEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { getFileUrl } from '@core/services/file/remote-file';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import type { OfflineFilesSummary } from '../fileuploader';
import { uploadOrReuploadFiles } from './draft-areas';
import { getFreeNames } from './free-names';

export async function storeFilesToUpload(folderPath: string, files: readonly FileItem[]): Promise<OfflineFilesSummary> {
    if (!files.length) {
        return { online: [], offline: 0 };
    }

    await CoreFile.removeUnusedFiles(folderPath, [...files]);

    const folder = `${folderPath.replace(/\/$/, '')}/`;
    const isStored = (file: FileItem): boolean => valueIsFileEntry(file) && file.fullPath.includes(folder);
    const names = getFreeNames(files, file => isStored(file) || !valueIsFileEntry(file));
    const localFiles = files.filter(valueIsFileEntry);

    // Copied, not moved: when one fails, all are still where they were. One after another, because their times tell their order.
    for (const file of localFiles.filter(file => !isStored(file))) {
        await CoreFile.copyFile(file.toURL(), CorePath.concatenatePaths(folderPath, names.get(file)!));
    }

    return {
        online: files.flatMap(file => {
            if (valueIsFileEntry(file)) {
                return [];
            }
            const { filename = '', filesize, timemodified } = file;

            return [{ filename, fileurl: getFileUrl(file), filesize, timemodified }];
        }),
        offline: localFiles.length,
    };
}

export async function getStoredFiles(folderPath: string): Promise<FileEntry[]> {
    const entries = await CoreFile.getDirectoryContents(folderPath);
    const files = await Promise.all(
        entries
            .filter((entry: FileSystemEntry): entry is FileEntry => entry.isFile)
            .map(async file => ({ file, time: (await CoreFile.getMetadata(file)).modificationTime.getTime() })),
    );

    // Folders list them in any order.
    return files.sort((a, b) => a.time - b.time).map(({ file }) => file);
}

export async function getStoredFilesFromOfflineFilesObject(
    { online = [], offline }: OfflineFilesSummary,
    folderPath: string,
): Promise<FileItem[]> {
    const stored = offline > 0 ? await ignoreErrors(getStoredFiles(folderPath), []) : [];

    return [...online.map(file => ({ ...file })), ...stored];
}

/** The files of a form. Those that were in a folder of stored work are now where it went: in another one, or on the site. */
export function followFiles(files: readonly FileItem[], folder: string, moved: readonly FileItem[]): FileItem[] {
    const hasMoved = (file: FileItem): boolean => valueIsFileEntry(file) && file.fullPath.includes(`/${folder}/`);

    return files.map(
        file =>
            (hasMoved(file) && moved.find(other => CoreFile.getFileName(other) === CoreFile.getFileName(file))) || file,
    );
}

export async function uploadStoredFiles(
    { online = [], offline = 0 }: Partial<OfflineFilesSummary>,
    folder: string,
    component: string,
    componentId: string | number,
    siteId: string,
): Promise<number> {
    const path = `${CoreFile.getUnsentFolder(siteId)}/${folder}`;
    const files = await getStoredFilesFromOfflineFilesObject({ online, offline }, path);

    if (files.length < online.length + offline) {
        throw new CoreOutdatedWorkError(Translate.instant('core.filenotfound'));
    }

    return uploadOrReuploadFiles(files, component, componentId, siteId);
}
