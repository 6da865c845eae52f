import { makeSingleton } from '@core/singletons/singletons';

/** Path of the app's own origin under which a service worker serves stored files, where it runs in a browser. */
export const LOCAL_FILES_PATH = '/_fs/';

/** What every file and folder on the device offers. */
interface BaseEntry {
    readonly name: string;

    /** Path inside the file system, beginning with "/". */
    readonly fullPath: string;

    /** Address under which pages and frames of the app can load the entry. */
    toURL(): string;

    /** Address in the platform's own scheme, where it has one. */
    toInternalURL?(): string;

    getMetadata(): Promise<EntryMetadata>;
    copyTo(parent: DirectoryEntry, newName?: string): Promise<FileSystemEntry>;
    moveTo(parent: DirectoryEntry, newName?: string): Promise<FileSystemEntry>;
    remove(): Promise<void>;
}

export interface FileEntry extends BaseEntry {
    readonly isFile: true;
    readonly isDirectory: false;
    file(): Promise<File>;
}

export interface DirectoryEntry extends BaseEntry {
    readonly isFile: false;
    readonly isDirectory: true;

    /** All entries of the folder, one level deep. */
    readEntries(): Promise<FileSystemEntry[]>;
    getFile(name: string, flags?: LookupFlags): Promise<FileEntry>;
    getDirectory(name: string, flags?: LookupFlags): Promise<DirectoryEntry>;

    /** Removes the folder with all it holds. */
    removeRecursively(): Promise<void>;
}

export type FileSystemEntry = FileEntry | DirectoryEntry;

export interface EntryMetadata {
    modificationTime: Date;
    size: number;
}

export interface LookupFlags {
    /** Makes a missing entry. */
    create?: boolean;

    /** With `create`: fails when the entry exists. */
    exclusive?: boolean;
}

export interface WriteOptions {
    /** Writes over an existing file, which otherwise fails the call. */
    replace?: boolean;

    /** Writes after the current end of a file that exists. */
    append?: boolean;

    /** With `append`: cuts the file to this length before. */
    truncate?: number;
}

/** The codes that callers tell apart. */
export const FileErrorCode = {
    NOT_FOUND: 1,
    SECURITY: 2,
    NOT_READABLE: 4,
    ENCODING: 5,
    INVALID_MODIFICATION: 9,
    QUOTA_EXCEEDED: 10,
    TYPE_MISMATCH: 11,
    PATH_EXISTS: 12,
    WRONG_KIND: 13,
} as const;

export class FileError extends Error {
    override readonly name = 'FileError';

    constructor(
        readonly code: number,
        message: string,
    ) {
        super(message);
    }
}

/**
 * The device's file system. Paths are addresses of folders (`toURL()` of an entry, or the base path and a path below it);
 * names are relative to the folder before them.
 */
export abstract class CoreFileSystem {
    /** Folders of the app on a phone; missing elsewhere. */
    readonly externalApplicationStorageDirectory?: string;
    readonly documentsDirectory?: string;
    readonly applicationDirectory?: string;

    abstract checkDir(path: string, dir: string): Promise<true>;
    abstract checkFile(path: string, file: string): Promise<true>;
    abstract createDir(path: string, dirName: string, replace: boolean): Promise<DirectoryEntry>;
    abstract createFile(path: string, fileName: string, replace: boolean): Promise<FileEntry>;
    abstract getDirectory(folder: DirectoryEntry, directoryName: string, flags: LookupFlags): Promise<DirectoryEntry>;
    abstract getFile(folder: DirectoryEntry, fileName: string, flags: LookupFlags): Promise<FileEntry>;
    abstract listDir(path: string, dirName: string): Promise<FileSystemEntry[]>;
    abstract copyDir(path: string, dirName: string, newPath: string, newName: string): Promise<FileSystemEntry>;
    abstract copyFile(path: string, fileName: string, newPath: string, newName: string): Promise<FileSystemEntry>;
    abstract moveDir(path: string, dirName: string, newPath: string, newName: string): Promise<FileSystemEntry>;
    abstract moveFile(path: string, fileName: string, newPath: string, newName: string): Promise<FileSystemEntry>;
    abstract readAsText(path: string, file: string): Promise<string>;
    abstract readAsDataURL(path: string, file: string): Promise<string>;
    abstract readAsBinaryString(path: string, file: string): Promise<string>;
    abstract readAsArrayBuffer(path: string, file: string): Promise<ArrayBuffer>;
    abstract writeFile(
        path: string,
        fileName: string,
        data: string | Blob | ArrayBuffer,
        options?: WriteOptions,
    ): Promise<FileEntry>;
    abstract removeDir(path: string, dirName: string): Promise<void>;
    abstract removeFile(path: string, fileName: string): Promise<void>;
    abstract removeRecursively(path: string, dirName: string): Promise<void>;
    abstract resolveLocalFilesystemUrl(url: string): Promise<FileSystemEntry>;
    abstract resolveDirectoryUrl(url: string): Promise<DirectoryEntry>;

    /** Kilobytes, except on iOS, where it is bytes. */
    abstract getFreeDiskSpace(): Promise<number>;

    /**
     * Lets pages and windows open the files of this account by their addresses, and no other account's. Without an id, nobody
     * is signed in.
     */
    abstract setReadableAccount(siteId?: string): Promise<void>;

    /** Whether the address of a folder shows what the folder holds. */
    abstract setFoldersReadable(isReadable: boolean): Promise<void>;
}

export const FileSystem = makeSingleton(CoreFileSystem);
