import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import {
    type DirectoryEntry,
    type EntryMetadata,
    type FileEntry,
    type FileError,
    FileErrorCode,
    FileSystem,
    type FileSystemEntry,
} from '@core/native/file-system';
import { Zip, type ZipProgress } from '@core/native/zip';
import { CoreLogger } from '@core/singletons/logger';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { CorePlatform } from './platform';
import { CoreMimetypeUtils } from './utils/mimetype';
import { CoreTextUtils } from './utils/text';
import { FileReadFormat, readFileObject, readStoredFile } from './file/read';
import { calculateUniqueName, cleanFileName, cleanText } from './file/unique-names';
import { convertFileSrc, unconvertFileSrc } from './file/web-address';

export { FileReadFormat };

export interface WriteProgress {
    lengthComputable: true;
    loaded: number;
    total: number;
}

/** The app's only way to the device's files. Paths are relative to the base folder; full addresses under it do as well. */
@Injectable({ providedIn: 'root' })
export class CoreFileProvider {
    /** Folder for temporary copies, emptied whenever the app starts. */
    static readonly TMPFOLDER = 'tmp';

    /** Bytes written in one go, so that large files are never in memory whole. */
    static readonly CHUNK_SIZE = 1024 * 1024;

    protected readonly logger = CoreLogger.getInstance('CoreFileProvider');
    protected basePath = '';
    protected initialized = false;
    protected isHTMLAPI = false;
    private readableAccount?: string;

    // The base folder.

    /** Finds the base folder. Every operation on it does this first. */
    async init(): Promise<void> {
        if (this.initialized) {
            return;
        }

        await CorePlatform.ready();

        if (CorePlatform.isAndroid()) {
            this.basePath = FileSystem.externalApplicationStorageDirectory || this.basePath;
        } else if (CorePlatform.isIOS()) {
            this.basePath = FileSystem.documentsDirectory || this.basePath;
        } else if (!this.isAvailable() || !this.basePath) {
            this.logger.error('Error getting device OS.');

            throw new CoreError('Error getting device OS to initialize file system.');
        }

        this.initialized = true;
        this.logger.debug(`FS initialized: ${this.basePath}`);
    }

    /** Whether files can be kept on this device now. */
    isAvailable(): boolean {
        return CorePlatform.isMobile() || this.isHTMLAPI;
    }

    /** Called when the app runs in a desktop browser and its file system is open. */
    setHTMLBasePath(path: string): void {
        this.isHTMLAPI = true;
        this.basePath = path;
    }

    usesHTMLAPI(): boolean {
        return this.isHTMLAPI;
    }

    async getBasePath(): Promise<string> {
        await this.init();

        return this.basePath;
    }

    /** The base folder's address, or an empty text as long as it is not known. */
    getBasePathInstant(): string {
        return this.basePath;
    }

    /** The base folder in the form that downloads take as their target. */
    async getBasePathToDownload(): Promise<string> {
        await this.init();

        if (!CorePlatform.isIOS()) {
            return this.basePath;
        }

        const folder = await FileSystem.resolveDirectoryUrl(this.basePath);

        return folder.toInternalURL?.() ?? folder.toURL();
    }

    /** Folder of an account's copies of what its site has. The user can free its space at any time. */
    getSiteFolder(siteId: string): string {
        return `sites/${siteId}`;
    }

    /** Folder of an account's files that still have to reach its site. It goes with the account only. */
    getUnsentFolder(siteId: string): string {
        return `unsent/${siteId}`;
    }

    // Access by address.

    /** Lets pages show the files of this account only. Without an id, nobody is signed in. */
    async setReadableAccount(siteId?: string): Promise<void> {
        this.readableAccount = siteId;
        await FileSystem.setReadableAccount(siteId);
    }

    /** Whether pages can show the files of this account by their addresses. The app itself can read them all. */
    isReadableAccount(siteId: string): boolean {
        return siteId === this.readableAccount;
    }

    /** Lets developers look into the folders. */
    async setFoldersReadable(isReadable: boolean): Promise<void> {
        await FileSystem.setFoldersReadable(isReadable);
    }

    // Paths.

    /** The path of an address below the base folder. Paths are given back as they are. */
    removeBasePath(path: string): string {
        if (!this.basePath || !path.includes(this.basePath)) {
            return path;
        }

        const names = path.replace(this.basePath, '').replace(/^\//, '').split('/');

        return names.map(name => CoreTextUtils.decodeURIComponent(name)).join('/');
    }

    addBasePathIfNeeded(path: string): string {
        return path.includes(this.basePath)
            ? path
            : CorePath.concatenatePaths(this.basePath, path.split('/').map(encodeURIComponent).join('/'));
    }

    isPathInAppFolder(path: string): boolean {
        return !/^[a-z][a-z\d+.-]*:/i.test(path) || (!!this.basePath && path.includes(this.basePath));
    }

    isFileInAppFolder(path: string): boolean {
        return !!this.basePath && path.includes(this.basePath);
    }

    getFileAndDirectoryFromPath(path: string): { directory: string; name: string } {
        const separator = path.lastIndexOf('/');

        return { directory: path.substring(0, Math.max(0, separator)), name: path.substring(separator + 1) };
    }

    getFileName(file: FileEntry | { filename?: string }): string | undefined {
        return 'name' in file ? file.name : file.filename;
    }

    // Entries.

    async getFile(path: string): Promise<FileEntry> {
        await this.init();

        const folder = await FileSystem.resolveDirectoryUrl(this.basePath);

        return FileSystem.getFile(folder, this.removeBasePath(path), {});
    }

    async getDir(path: string): Promise<DirectoryEntry> {
        await this.init();

        const folder = await FileSystem.resolveDirectoryUrl(this.basePath);

        return FileSystem.getDirectory(folder, this.removeBasePath(path), {});
    }

    /** A file anywhere on the device, by its full address. */
    async getExternalFile(fullPath: string): Promise<FileEntry> {
        return (await FileSystem.resolveLocalFilesystemUrl(fullPath)) as FileEntry;
    }

    getFileObjectFromFileEntry(entry: FileEntry): Promise<File> {
        return entry.file();
    }

    async getMetadata(entry: FileSystemEntry): Promise<EntryMetadata> {
        if (!entry?.getMetadata) {
            throw new CoreError('Cannot get metadata from file entry.');
        }

        return entry.getMetadata();
    }

    isDirectoryEntry(entry: FileSystemEntry): entry is DirectoryEntry {
        return entry.isDirectory;
    }

    // Creating, listing and removing.

    /** Makes a file or folder with its missing parents; an existing one is left as it is unless that is to fail. */
    protected async create(
        isDirectory: boolean,
        path: string,
        failIfExists = false,
        base?: string,
    ): Promise<FileSystemEntry> {
        await this.init();

        const relativePath = this.removeBasePath(path);
        const parent = base ?? this.basePath;
        const separator = relativePath.indexOf('/');

        if (separator < 0) {
            return isDirectory
                ? FileSystem.createDir(parent, relativePath, !failIfExists)
                : FileSystem.createFile(parent, relativePath, !failIfExists);
        }

        const folder = await FileSystem.createDir(parent, relativePath.substring(0, separator), true);

        return this.create(isDirectory, relativePath.substring(separator + 1), failIfExists, folder.toURL());
    }

    async createDir(path: string, failIfExists?: boolean, base?: string): Promise<DirectoryEntry> {
        return (await this.create(true, path, failIfExists, base)) as DirectoryEntry;
    }

    async createFile(path: string, failIfExists?: boolean, base?: string): Promise<FileEntry> {
        return (await this.create(false, path, failIfExists, base)) as FileEntry;
    }

    async getDirectoryContents(path: string): Promise<FileSystemEntry[]> {
        await this.init();

        return FileSystem.listDir(this.basePath, this.removeBasePath(path));
    }

    /** Removes a folder with all it holds. */
    async removeDir(path: string): Promise<void> {
        await this.init();
        await FileSystem.removeRecursively(this.basePath, this.removeBasePath(path));
    }

    async removeFile(path: string): Promise<void> {
        await this.init();

        const relativePath = this.removeBasePath(path);
        await this.withDecodedRetry([relativePath], file => FileSystem.removeFile(this.basePath, file));
    }

    async removeFileByFileEntry(entry: FileSystemEntry): Promise<void> {
        await entry.remove();
    }

    /** Removes a file that may lie outside the base folder. */
    async removeExternalFile(fullPath: string): Promise<void> {
        const { directory, name } = this.getFileAndDirectoryFromPath(fullPath);
        await FileSystem.removeFile(directory, name);
    }

    async clearTmpFolder(): Promise<void> {
        // There is none before the first use.
        await this.removeDir(CoreFileProvider.TMPFOLDER).catch(() => undefined);
    }

    /** Removes every file of a folder that is not among the files given. */
    async removeUnusedFiles(folderPath: string, files: (FileEntry | { filename?: string })[]): Promise<void> {
        const usedPaths = new Set(files.map(file => ('fullPath' in file ? file.fullPath : undefined)));

        try {
            const entries = await this.getDirectoryContents(folderPath);
            const unused = entries.filter(entry => !usedPaths.has(entry.fullPath));
            await Promise.all(unused.map(entry => this.removeFileByFileEntry(entry)));
        } catch {
            // The folder may not exist, and a file that stays does no harm.
        }
    }

    // Sizes.

    /** Bytes of a file, or of everything in a folder. */
    async getSize(entry: FileSystemEntry): Promise<number> {
        if (entry.isFile) {
            return (await entry.file()).size;
        }

        const sizes = await Promise.all((await entry.readEntries()).map(child => this.getSize(child)));

        return sizes.reduce((sum, size) => sum + size, 0);
    }

    async getDirectorySize(path: string): Promise<number> {
        return this.getSize(await this.getDir(path));
    }

    async getFileSize(path: string): Promise<number> {
        return this.getSize(await this.getFile(path));
    }

    /** Free bytes on the device, as far as the system tells. */
    async calculateFreeSpace(): Promise<number> {
        const space = await FileSystem.getFreeDiskSpace();

        return CorePlatform.isIOS() ? space : space * 1024;
    }

    // Reading and writing.

    async readFile(path: string, format?: FileReadFormat.FORMATTEXT, folder?: string): Promise<string>;
    async readFile(path: string, format: FileReadFormat.FORMATARRAYBUFFER, folder?: string): Promise<ArrayBuffer>;
    async readFile(
        path: string,
        format: FileReadFormat.FORMATDATAURL | FileReadFormat.FORMATBINARYSTRING,
        folder?: string,
    ): Promise<string>;
    async readFile<T = unknown>(path: string, format: FileReadFormat.FORMATJSON, folder?: string): Promise<T>;
    async readFile(path: string, format = FileReadFormat.FORMATTEXT, folder?: string): Promise<unknown> {
        await this.init();

        const filePath = folder ? path : this.removeBasePath(path);
        const folderPath = folder ?? this.basePath;
        this.logger.debug(`Read file ${filePath} with format ${format} in folder ${folderPath}`);

        return readStoredFile(folderPath, filePath, format);
    }

    /** Reads a file that the user picked and that is not stored yet. */
    readFileData(file: Blob, format = FileReadFormat.FORMATTEXT): Promise<unknown> {
        this.logger.debug(`Read file from file data with format ${format}`);

        return readFileObject(file, format);
    }

    /** Writes a file with its missing folders, over or after what it holds. */
    async writeFile(path: string, data: string | Blob | ArrayBuffer, append = false): Promise<FileEntry> {
        await this.init();

        const relativePath = this.removeBasePath(path);
        this.logger.debug(`Write file: ${relativePath}`);

        const content = this.isHTMLAPI && !(data instanceof Blob) ? this.toBlob(relativePath, data) : data;
        const write = () => FileSystem.writeFile(this.basePath, relativePath, content, { replace: !append, append });

        try {
            return await write();
        } catch (error) {
            if ((error as FileError).code !== FileErrorCode.NOT_FOUND) {
                throw error;
            }

            // Only the first file of a folder finds it missing, and only the first piece finds no file to follow.
            await this.createFile(relativePath);

            return write();
        }
    }

    /** Writes a large file in slices, one after another. */
    async writeFileDataInFile(
        file: Blob,
        path: string,
        onProgress?: (progress: WriteProgress) => void,
        offset = 0,
        append?: boolean,
    ): Promise<FileEntry> {
        const chunkSize = CoreFileProvider.CHUNK_SIZE;

        for (;;) {
            const entry = await this.writeSlice(path, file.slice(offset, offset + chunkSize), append);
            append = true;
            offset += chunkSize;
            onProgress?.({ lengthComputable: true, loaded: Math.min(offset, file.size), total: file.size });

            if (offset >= file.size) {
                return entry;
            }
        }
    }

    async replaceInFile(path: string, search: string | RegExp, newValue: string): Promise<void> {
        const content = await this.readFile(path);
        if (typeof content !== 'string' || !content) {
            throw new CoreError(`Error reading file ${path}`);
        }

        const isFound = typeof search === 'string' ? content.includes(search) : content.search(search) >= 0;
        if (isFound) {
            // Only patterns give "$1" and the like a meaning.
            const value = typeof search === 'string' ? newValue.replaceAll('$', '$$$$') : newValue;
            await this.writeFile(path, content.replace(search, value));
        }
    }

    // Copying and moving.

    copyDir(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry> {
        return this.copyOrMoveFileOrDir(from, to, true, true, destDirExists);
    }

    copyFile(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry> {
        return this.copyOrMoveFileOrDir(from, to, false, true, destDirExists);
    }

    moveDir(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry> {
        return this.copyOrMoveFileOrDir(from, to, true, false, destDirExists);
    }

    moveFile(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry> {
        return this.copyOrMoveFileOrDir(from, to, false, false, destDirExists);
    }

    /** The target's folder is made first, unless the caller knows that it exists. */
    async copyOrMoveFileOrDir(
        from: string,
        to: string,
        isDir: boolean,
        copy: boolean,
        destDirExists?: boolean,
    ): Promise<FileSystemEntry> {
        if (!this.isPathInAppFolder(from)) {
            return this.copyOrMoveExternalFile(from, to, copy);
        }

        await this.init();

        const target = this.removeBasePath(to);
        const { directory } = this.getFileAndDirectoryFromPath(target);
        if (directory && !destDirExists) {
            await this.createDir(directory);
        }

        return this.withDecodedRetry([this.removeBasePath(from), target], (source, destination) => {
            if (isDir) {
                return copy
                    ? FileSystem.copyDir(this.basePath, source, this.basePath, destination)
                    : FileSystem.moveDir(this.basePath, source, this.basePath, destination);
            }

            return copy
                ? FileSystem.copyFile(this.basePath, source, this.basePath, destination)
                : FileSystem.moveFile(this.basePath, source, this.basePath, destination);
        });
    }

    copyExternalFile(from: string, to: string): Promise<FileEntry> {
        return this.copyOrMoveExternalFile(from, to, true);
    }

    moveExternalFile(from: string, to: string): Promise<FileEntry> {
        return this.copyOrMoveExternalFile(from, to, false);
    }

    /** Brings in a file from outside the base folder. */
    async copyOrMoveExternalFile(from: string, to: string, copy: boolean): Promise<FileEntry> {
        const entry = await this.getExternalFile(from);
        const { directory, name } = this.getFileAndDirectoryFromPath(to);
        const folder = directory ? await this.createDir(directory) : await this.getDir('');

        return (await (copy ? entry.copyTo(folder, name) : entry.moveTo(folder, name))) as FileEntry;
    }

    /** Unpacks an archive, beside itself unless a folder is given. That folder is emptied first, unless it is to be kept. */
    async unzipFile(
        path: string,
        destFolder?: string,
        onProgress?: (progress: ZipProgress) => void,
        recreateDir = true,
    ): Promise<void> {
        const archive = await this.getFile(path);

        if (destFolder && recreateDir) {
            await this.removeDir(destFolder).catch(() => undefined);
            await this.createDir(destFolder);
        }

        const destination = this.addBasePathIfNeeded(destFolder || CoreMimetypeUtils.removeExtension(path));
        const result = await Zip.unzip(archive.toURL(), destination, onProgress);
        if (result === -1) {
            throw new CoreInternalError('Unzip failed.');
        }
    }

    // Names.

    /** A clean name for a new file of the folder, different from all names in it. */
    async getUniqueNameInFolder(folderPath: string, fileName: string, defaultExtension?: string): Promise<string> {
        try {
            const entries = await this.getDirectoryContents(folderPath);
            const usedNames = Object.fromEntries(entries.map(entry => [entry.name.toLowerCase(), entry]));

            return calculateUniqueName(usedNames, cleanFileName(fileName, defaultExtension));
        } catch {
            // Without a folder every name is free.
            return cleanText(fileName);
        }
    }

    calculateUniqueName(usedNames: Record<string, unknown>, name: string): string {
        return calculateUniqueName(usedNames, name);
    }

    // Addresses for the web view.

    /** The address of the app's own page, without its path. */
    getWWWPath(): string {
        const { href, pathname } = window.location;
        const position = href.indexOf(pathname);

        return pathname === '' || pathname === '/' || position < 0 ? href : href.substring(0, position);
    }

    /** The folder of the app's page files. */
    getWWWAbsolutePath(): string {
        const folder = FileSystem.applicationDirectory;

        return folder ? CorePath.concatenatePaths(folder, 'www') : this.getWWWPath();
    }

    /** The address under which the web view shows a local file; other addresses stay as they are. */
    convertFileSrc(src: string): string {
        return convertFileSrc(src);
    }

    unconvertFileSrc(src: string): string {
        return unconvertFileSrc(src);
    }

    private toBlob(path: string, data: string | ArrayBuffer): Blob {
        const extension = CoreMimetypeUtils.getFileExtension(path);
        const type = extension && CoreMimetypeUtils.getMimeType(extension);

        return new Blob([data], { type: type || 'text/plain' });
    }

    private async writeSlice(path: string, slice: Blob, append?: boolean): Promise<FileEntry> {
        try {
            return await this.writeFile(path, slice, append);
        } catch (error) {
            // Some platforms reject with the writer's event.
            throw (error as { target?: { error?: unknown } })?.target?.error ?? error;
        }
    }

    /** Paths of older versions hold escaped characters, so a failed operation is tried once more with decoded ones. */
    private async withDecodedRetry<T, P extends string[]>(paths: P, run: (...paths: P) => Promise<T>): Promise<T> {
        try {
            return await run(...paths);
        } catch (error) {
            const decoded = paths.map(path => CoreTextUtils.decodeURI(path)) as P;
            if (decoded.every((path, index) => path === paths[index])) {
                throw error;
            }

            return run(...decoded);
        }
    }
}

export const CoreFile = makeSingleton(CoreFileProvider);
