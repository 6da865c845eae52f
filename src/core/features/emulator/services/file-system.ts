import { Injectable } from '@angular/core';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import {
    CoreFileSystem,
    type DirectoryEntry,
    type FileEntry,
    FileError,
    FileErrorCode,
    type FileSystemEntry,
    LOCAL_FILES_PATH,
    type LookupFlags,
    type WriteOptions,
} from '@core/native/file-system';
import { ignoreErrors } from '@core/utils/promises';
import { CoreQueueRunner } from '@core/utils/queue-runner';
import { BrowserDirectoryEntry, type BrowserFileEntry, withFileErrors } from '../classes/file-entries';
import { appendContent, replaceContent } from '../classes/file-writer';

/**
 * Holds an empty file for each thing that the service worker may serve: named like an account, or `folders`. The browser can
 * start the worker without the app, so the worker can't ask for it.
 */
const ACCESS_FOLDER = 'access';
const FOLDERS_MARK = 'folders';

/** The device's file system, kept in the browser's private storage of the app's origin. */
@Injectable({ providedIn: 'root' })
export class FileMock extends CoreFileSystem {
    private root?: Promise<BrowserDirectoryEntry>;
    private rootUrl = '';

    /** Folders that were looked up, by address. They name a place, so one that is removed and made again stays right. */
    private readonly folders = new Map<string, DirectoryEntry>();

    /** Folders that are being removed. Whoever wants something in one of them waits, or it would disappear with the rest. */
    private readonly removals = new Map<Promise<void>, string>();

    /** What is added to files, in the order it came: browsers may find the file for the second piece before the first. */
    private readonly additions = new CoreQueueRunner();

    private readonly accessChanges = new CoreQueueRunner();

    /** Resolves with the address of the root folder. Operations wait by themselves until it is open. */
    async load(rootFolder = 'files'): Promise<string> {
        this.rootUrl = `${location.origin}${LOCAL_FILES_PATH}${rootFolder}`;
        this.root = openRoot(this.rootUrl, rootFolder);
        // Every operation reports the failure.
        this.root.catch(() => undefined);
        this.folders.clear();

        return this.rootUrl;
    }

    async checkDir(path: string, dir: string): Promise<true> {
        await this.resolveDirectoryUrl(join(path, dir));

        return true;
    }

    async checkFile(path: string, file: string): Promise<true> {
        const entry = await this.resolveLocalFilesystemUrl(join(path, file));
        if (!entry.isFile) {
            throw new FileError(FileErrorCode.WRONG_KIND, 'input is not a file');
        }

        return true;
    }

    async createDir(path: string, dirName: string, replace: boolean): Promise<DirectoryEntry> {
        return this.getDirectory(await this.openFolder(path), dirName, { create: true, exclusive: !replace });
    }

    async createFile(path: string, fileName: string, replace: boolean): Promise<FileEntry> {
        return this.getFile(await this.openFolder(path), fileName, { create: true, exclusive: !replace });
    }

    async getDirectory(folder: DirectoryEntry, name: string, flags: LookupFlags): Promise<DirectoryEntry> {
        await this.waitForRemoval(join(folder.toURL(), name));
        const [parent, lastName] = await this.descend(folder, name);

        return lastName ? parent.getDirectory(lastName, flags) : parent;
    }

    async getFile(folder: DirectoryEntry, name: string, flags: LookupFlags): Promise<FileEntry> {
        await this.waitForRemoval(join(folder.toURL(), name));
        const [parent, lastName] = await this.descend(folder, name);

        return parent.getFile(lastName, flags);
    }

    async listDir(path: string, dirName: string): Promise<FileSystemEntry[]> {
        const folder = await this.getDirectory(await this.openFolder(path), dirName, {});

        return folder.readEntries();
    }

    copyDir(path: string, dirName: string, newPath: string, newName: string): Promise<FileSystemEntry> {
        return this.transfer('copyTo', join(path, dirName), join(newPath, newName));
    }

    copyFile(path: string, fileName: string, newPath: string, newName: string): Promise<FileSystemEntry> {
        return this.transfer('copyTo', join(path, fileName), join(newPath, newName));
    }

    moveDir(path: string, dirName: string, newPath: string, newName: string): Promise<FileSystemEntry> {
        return this.transfer('moveTo', join(path, dirName), join(newPath, newName));
    }

    moveFile(path: string, fileName: string, newPath: string, newName: string): Promise<FileSystemEntry> {
        return this.transfer('moveTo', join(path, fileName), join(newPath, newName));
    }

    async readAsText(path: string, file: string): Promise<string> {
        return (await this.fileObject(path, file)).text();
    }

    async readAsDataURL(path: string, file: string): Promise<string> {
        return this.read(path, file, (reader, data) => reader.readAsDataURL(data));
    }

    async readAsBinaryString(path: string, file: string): Promise<string> {
        return this.read(path, file, (reader, data) => reader.readAsBinaryString(data));
    }

    async readAsArrayBuffer(path: string, file: string): Promise<ArrayBuffer> {
        return (await this.fileObject(path, file)).arrayBuffer();
    }

    async writeFile(
        path: string,
        fileName: string,
        data: string | Blob | ArrayBuffer,
        options: WriteOptions = {},
    ): Promise<FileEntry> {
        const write = (): Promise<FileEntry> => this.write(path, fileName, data, options);

        return options.append ? this.additions.run(fileName, write, { allowRepeated: true }) : write();
    }

    async removeDir(path: string, dirName: string): Promise<void> {
        await (await this.getDirectory(await this.openFolder(path), dirName, {})).remove();
    }

    async removeFile(path: string, fileName: string): Promise<void> {
        await (await this.getFile(await this.openFolder(path), fileName, {})).remove();
    }

    async removeRecursively(path: string, dirName: string): Promise<void> {
        const url = join(path, dirName);
        const removal = this.resolveDirectoryUrl(url).then(folder => folder.removeRecursively());
        this.removals.set(removal, url);

        try {
            await removal;
        } finally {
            this.removals.delete(removal);
        }
    }

    async resolveLocalFilesystemUrl(url: string): Promise<FileSystemEntry> {
        if (!this.root) {
            throw new CoreInternalError('File system not available.');
        }
        if (url !== this.rootUrl && !url.startsWith(`${this.rootUrl}/`)) {
            throw new FileError(FileErrorCode.ENCODING, 'The address is not one of a local file.');
        }

        const address = url.replace(/\/+$/, '');
        if (address === this.rootUrl) {
            return this.root;
        }

        const separator = address.lastIndexOf('/');

        return findChild(await this.openFolder(address.substring(0, separator)), address.substring(separator + 1));
    }

    async resolveDirectoryUrl(url: string): Promise<DirectoryEntry> {
        const entry = await this.resolveLocalFilesystemUrl(url);
        if (!entry.isDirectory) {
            throw new FileError(FileErrorCode.WRONG_KIND, 'input is not a directory');
        }

        return entry;
    }

    async getFreeDiskSpace(): Promise<number> {
        if (!navigator.storage?.estimate) {
            throw new CoreInternalError('File system not available.');
        }

        const { quota = 0, usage = 0 } = await navigator.storage.estimate();

        return Math.max(0, quota - usage) / 1024;
    }

    setReadableAccount(siteId?: string): Promise<void> {
        return this.changeAccess(async folder => {
            const marks = await folder.readEntries();
            const others = marks.filter(({ name }) => name !== siteId && name !== FOLDERS_MARK);
            await Promise.all(others.map(mark => mark.remove()));
            if (siteId) {
                await folder.getFile(siteId, { create: true });
            }
        });
    }

    setFoldersReadable(isReadable: boolean): Promise<void> {
        return this.changeAccess(async folder => {
            if (isReadable) {
                await folder.getFile(FOLDERS_MARK, { create: true });
            } else {
                await ignoreErrors(folder.getFile(FOLDERS_MARK).then(mark => mark.remove()));
            }
        });
    }

    private changeAccess(change: (folder: BrowserDirectoryEntry) => Promise<void>): Promise<void> {
        return this.accessChanges.run(
            '',
            async () => change(await (await this.root!).getDirectory(ACCESS_FOLDER, { create: true })),
            { allowRepeated: true },
        );
    }

    private async write(
        path: string,
        fileName: string,
        data: string | Blob | ArrayBuffer,
        options: WriteOptions,
    ): Promise<FileEntry> {
        const folder = await this.openFolder(path);
        const entry = (await this.getFile(folder, fileName, {
            create: !options.append,
            exclusive: !options.append && !options.replace,
        })) as BrowserFileEntry;

        const content = data instanceof Blob ? data : new Blob([data]);
        await withFileErrors(() =>
            options.append
                ? appendContent(entry.handle, content, options.truncate || undefined)
                : replaceContent(entry.handle, content),
        );

        return entry;
    }

    /** The folder of what an operation is about. Whether it is still there shows in the operation itself. */
    private async openFolder(url: string): Promise<DirectoryEntry> {
        const folder = this.folders.get(url) ?? (await this.resolveDirectoryUrl(url));
        this.folders.set(url, folder);

        return folder;
    }

    private async waitForRemoval(url: string): Promise<void> {
        const removals = [...this.removals].filter(([, folder]) => `${url}/`.startsWith(`${folder}/`));

        await Promise.allSettled(removals.map(([removal]) => removal));
    }

    /** A name can hold folders before it, which must exist. */
    private async descend(folder: DirectoryEntry, path: string): Promise<[DirectoryEntry, string]> {
        const segments = path.split('/').filter(Boolean);
        const lastName = segments.pop() ?? '';

        return [segments.length ? await this.openFolder(join(folder.toURL(), segments.join('/'))) : folder, lastName];
    }

    private async transfer(operation: 'copyTo' | 'moveTo', from: string, to: string): Promise<FileSystemEntry> {
        const entry = await this.resolveLocalFilesystemUrl(from);
        const parent = await this.openFolder(to.substring(0, to.lastIndexOf('/')));
        const newName = to.substring(to.lastIndexOf('/') + 1);

        return entry[operation](parent, newName);
    }

    private async fileObject(path: string, file: string): Promise<File> {
        return (await this.getFile(await this.openFolder(path), file, {})).file();
    }

    private async read(path: string, file: string, start: (reader: FileReader, data: File) => void): Promise<string> {
        const data = await this.fileObject(path, file);

        return new Promise((resolve, reject) => {
            const reader = new FileReader();
            reader.onloadend = () => {
                if (reader.result !== null) {
                    resolve(reader.result as string);
                } else {
                    reject(reader.error ?? { code: null, message: 'READER_ONLOADEND_ERR' });
                }
            };
            start(reader, data);
        });
    }
}

async function openRoot(url: string, name: string): Promise<BrowserDirectoryEntry> {
    const storage = await navigator.storage.getDirectory();

    return new BrowserDirectoryEntry(url, '/', await storage.getDirectoryHandle(name, { create: true }));
}

function join(folder: string, path: string): string {
    return path ? `${folder.replace(/\/$/, '')}/${path.replace(/^\/|\/$/g, '')}` : folder;
}

/** Entries are found by their plain name, or by its encoded form as `toURL()` gives it. */
async function findChild(folder: DirectoryEntry, segment: string): Promise<FileSystemEntry> {
    let lastError: unknown;
    for (const name of new Set([segment, decode(segment)])) {
        try {
            return await folder.getFile(name);
        } catch (error) {
            lastError = error;
            if (error instanceof FileError && error.code === FileErrorCode.TYPE_MISMATCH) {
                return folder.getDirectory(name);
            }
        }
    }

    throw lastError;
}

function decode(segment: string): string {
    try {
        return decodeURIComponent(segment);
    } catch {
        return segment;
    }
}
