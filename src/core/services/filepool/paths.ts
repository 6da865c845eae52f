import { CoreError } from '@core/classes/errors/error';
import type { FilepoolFileRow } from '@core/services/database/filepool';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { getExtensionOfType } from './answers';
import { getFileIdByUrl } from './file-ids';
import type { FilepoolTables } from './tables';

export const FOLDER = 'filepool';

/** Where the files of the pool are, on the site and on the device. */
export class FilepoolPaths {
    constructor(private readonly tables: FilepoolTables) {}

    /**
     * The record to download for an address, with the address in the form that downloads use.
     *
     * @param isForDownload Whether the address must work: the site may have to be asked which of its forms does. To find a
     *                      copy on the device any form will do.
     */
    async fixPluginfileURL(
        siteId: string,
        fileUrl: string,
        timemodified = 0,
        isForDownload = true,
    ): Promise<RemoteFileInfo> {
        const file = {
            ...(await CorePluginFileDelegate.getDownloadableFile({ fileurl: fileUrl, timemodified }, siteId)),
        };
        const site = await CoreSites.getSite(siteId);
        const address = CoreFileHelper.getFileUrl(file);
        // File ids are digests of the low byte of each character. Unparsed, a foreign host such as "ųchool.example" would get
        // the ids of the files of "school.example".
        const url = site.containsUrl(address) || !URL.canParse(address) ? address : new URL(address).href;

        file['fileurl' in file ? 'fileurl' : 'url'] = isForDownload
            ? await site.checkAndFixPluginfileURL(url)
            : site.fixPluginfileURL(url);

        return file;
    }

    async getFileId(siteId: string, fileUrl: string): Promise<string> {
        return getFileIdByUrl(CoreFileHelper.getFileUrl(await this.fixPluginfileURL(siteId, fileUrl, 0, false)));
    }

    getFilepoolFolderPath(siteId: string): string {
        return `${CoreFile.getSiteFolder(siteId)}/${FOLDER}`;
    }

    /** Without an extension the one of the stored file is taken; an empty one adds none. */
    async getFilePath(siteId: string, fileId: string, extension?: string): Promise<string> {
        const path = `${this.getFilepoolFolderPath(siteId)}/${fileId}`;
        const usedExtension = extension ?? (await this.findFile(siteId, fileId))?.extension;

        return usedExtension ? `${path}.${usedExtension}` : path;
    }

    async getFilePathByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.getStoredPath(siteId, await this.getFileId(siteId, fileUrl));
    }

    /**
     * The path that a download of the address writes to.
     *
     * @param contentType What the site sent, once that is known: not each address tells.
     * @param isMedia     Whether the file itself was looked at, and is a picture, film or sound of this type.
     */
    async getDownloadPath(
        siteId: string,
        fileId: string,
        fileUrl: string,
        filePath?: string | null,
        contentType?: string,
        isMedia = false,
    ): Promise<string> {
        if (filePath) {
            return filePath;
        }

        const storedPath = (await this.findFile(siteId, fileId))?.path;
        if (
            storedPath &&
            CoreFile.getFileAndDirectoryFromPath(storedPath).directory !== this.getFilepoolFolderPath(siteId)
        ) {
            // The rest of a package looks for it there.
            return storedPath;
        }

        const extension = CoreMimetypeUtils.guessExtensionFromUrl(fileUrl);
        // "php" is the script that sends the file. A picture called "page.html" would open as a page.
        const isOfFile = extension && extension !== 'php' && (!isMedia || isMediaExtension(extension));

        return this.getFilePath(siteId, fileId, isOfFile ? extension : getExtensionOfType(contentType));
    }

    async hasFileInPool(siteId: string, fileId: string): Promise<FilepoolFileRow> {
        return this.tables.filesTables[siteId].getOneByPrimaryKey({ fileId });
    }

    async findFile(siteId: string, fileId: string): Promise<FilepoolFileRow | undefined> {
        return this.hasFileInPool(siteId, fileId).catch(() => undefined);
    }

    async getInternalUrlById(siteId: string, fileId: string): Promise<string> {
        this.checkFileSystem();

        return this.getInternalUrlByPath(await this.getStoredPath(siteId, fileId));
    }

    async getInternalSrcById(siteId: string, fileId: string): Promise<string> {
        return CoreFile.convertFileSrc(await this.getInternalUrlById(siteId, fileId));
    }

    async getInternalUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        this.checkFileSystem();

        return this.getInternalUrlById(siteId, await this.getFileId(siteId, fileUrl));
    }

    async getInternalUrlByPath(filePath: string): Promise<string> {
        this.checkFileSystem();

        return (await CoreFile.getFile(filePath)).toURL();
    }

    /** The address of a recorded copy. There is none if the app ended while files were being deleted. */
    async findCopy({ path }: FilepoolFileRow): Promise<string | undefined> {
        return this.getInternalUrlByPath(path).catch(() => undefined);
    }

    /** The address of a stored file if it came from the account's own site, and not only from a text there. */
    async findCopyFromSite(siteId: string, localUrl: string): Promise<string | undefined> {
        const path = CoreFile.removeBasePath(localUrl.replace(/[?#].*$/s, ''));
        const site = await CoreSites.getSite(siteId);
        const rows = await this.tables.filesTables[siteId].getMany({ path });
        const row = rows.find(({ isexternalfile, url }) => !isexternalfile && site.containsUrl(url));

        return row && this.findCopy(row);
    }

    async getDirectoryUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        this.checkFileSystem();

        const path = await this.getFilePath(siteId, await this.getFileId(siteId, fileUrl), '');

        return (await CoreFile.getDir(path)).toURL();
    }

    /** Brings a row of the pool's first version, whose id held the extension, into today's form. */
    async fillExtensionInFile(entry: FilepoolFileRow, siteId: string): Promise<void> {
        if (entry.extension !== undefined) {
            return;
        }

        const { fileId, path } = entry;
        const extension = CoreMimetypeUtils.getFileExtension(path);
        if (!extension) {
            return this.tables.filesTables[siteId].update({ stale: 1 }, { fileId });
        }

        Object.assign(entry, { fileId: CoreMimetypeUtils.removeExtension(fileId), extension });
        await this.tables.filesTables[siteId].update(entry, { fileId });
        if (entry.fileId !== fileId) {
            await this.tables.linksTables[siteId].update({ fileId: entry.fileId }, { fileId });
        }
    }

    /** Files of a package are in a folder of their own. */
    private async getStoredPath(siteId: string, fileId: string): Promise<string> {
        const path = (await this.findFile(siteId, fileId))?.path;

        return path || this.getFilePath(siteId, fileId, '');
    }

    checkFileSystem(): void {
        if (!CoreFile.isAvailable()) {
            throw new CoreError('File system cannot be used.');
        }
    }
}

function isMediaExtension(extension: string): boolean {
    return /^(image|audio|video)\//.test(CoreMimetypeUtils.getMimeType(extension) ?? '');
}
