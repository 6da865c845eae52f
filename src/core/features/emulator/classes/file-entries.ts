/*
 * Presents the handles of the browser's file system as the file and folder entries that the app
 * works with. An entry pairs a handle with its full path and its parent's handle, which removal
 * needs. Folders create the entries below them, and copy or move themselves by doing so with each
 * child in turn. Operations on handles run inside `withFileErrors`, so that browser errors surface
 * as the app's own. An entry's path never changes, so after a move callers must go on with the
 * entry that is returned.
 */
import {
    type DirectoryEntry,
    type EntryMetadata,
    type FileEntry,
    FileError,
    FileErrorCode,
    type FileSystemEntry,
    type LookupFlags,
} from '@core/native/file-system';
import { replaceContent } from './file-writer';

/**
 * The keys are the `name` of the error that the browser throws.
 */
const CODES: Record<string, [code: number, message: string]> = {
    NotFoundError: [FileErrorCode.NOT_FOUND, 'File or folder not found.'],
    SecurityError: [FileErrorCode.SECURITY, 'Access to the file system was denied.'],
    NotAllowedError: [FileErrorCode.SECURITY, 'Access to the file system was denied.'],
    NotReadableError: [FileErrorCode.NOT_READABLE, 'The file cannot be read.'],
    TypeError: [FileErrorCode.ENCODING, 'The name is not a valid file name.'],
    InvalidModificationError: [FileErrorCode.INVALID_MODIFICATION, 'The folder is not empty.'],
    NoModificationAllowedError: [FileErrorCode.INVALID_MODIFICATION, 'The file is in use.'],
    QuotaExceededError: [FileErrorCode.QUOTA_EXCEEDED, 'There is not enough free space.'],
    TypeMismatchError: [FileErrorCode.TYPE_MISMATCH, 'The entry is of the wrong kind.'],
};

/** Runs a file system operation; its failure gets the code and the message that the app knows. */
export async function withFileErrors<T>(operation: () => Promise<T>): Promise<T> {
    try {
        // The `await` is needed: without it, a rejection would bypass the `catch`.
        return await operation();
    } catch (error) {
        const known = error instanceof Error ? CODES[error.name] : undefined;

        // An error whose name isn't in the table is passed on unchanged.
        throw known ? new FileError(...known) : error;
    }
}

/** What the two kinds of entry share. A root has neither a parent nor a name. */
abstract class BrowserEntry<H extends FileSystemHandle> {
    constructor(
        protected readonly rootUrl: string,
        readonly fullPath: string,
        readonly handle: H,
        protected readonly parent?: FileSystemDirectoryHandle,
    ) {}

    get name(): string {
        // '/a/b.txt' gives 'b.txt', and the root's path '/' gives an empty name.
        return this.fullPath.substring(this.fullPath.lastIndexOf('/') + 1);
    }

    toURL(): string {
        // Each segment is encoded by itself, so the slashes between them survive: '/a b/c#.txt'
        // becomes '/a%20b/c%23.txt'. For the root, the final replacement drops the slash and
        // leaves just the root URL.
        return this.rootUrl + this.fullPath.split('/').map(encodeURIComponent).join('/').replace(/\/$/, '');
    }

    /**
     * Unless `recursive` is set, the browser refuses to remove a folder that still has entries,
     * which is reported as "The folder is not empty."
     */
    protected removeEntry(recursive: boolean): Promise<void> {
        return withFileErrors(async () => {
            if (!this.parent) {
                throw new FileError(FileErrorCode.INVALID_MODIFICATION, 'The base folder cannot be removed.');
            }

            await this.parent.removeEntry(this.handle.name, { recursive });
        });
    }

    /**
     * Builds the entry for a handle inside a folder. `folderPath` must be given when that folder
     * isn't this entry, as after a copy or a move. The check for '/' avoids a double slash: 'a' in
     * the root becomes '/a', and 'b' in '/a' becomes '/a/b'.
     */
    protected child<T extends FileSystemHandle, E>(
        type: new (rootUrl: string, fullPath: string, handle: T, parent: FileSystemDirectoryHandle) => E,
        handle: T,
        parent: FileSystemDirectoryHandle,
        folderPath = this.fullPath,
    ): E {
        return new type(this.rootUrl, `${folderPath === '/' ? '' : folderPath}/${handle.name}`, handle, parent);
    }
}

/** A file of the browser's private file system. */
export class BrowserFileEntry extends BrowserEntry<FileSystemFileHandle> implements FileEntry {
    readonly isFile = true;
    readonly isDirectory = false;

    file(): Promise<File> {
        return withFileErrors(() => this.handle.getFile());
    }

    async getMetadata(): Promise<EntryMetadata> {
        const file = await this.file();

        return { modificationTime: new Date(file.lastModified), size: file.size };
    }

    copyTo(parent: BrowserDirectoryEntry, newName = this.name): Promise<FileEntry> {
        return withFileErrors(async () => {
            const target = await parent.handle.getFileHandle(newName, { create: true });
            // A file copied onto itself is left as it is, instead of being overwritten with its
            // own content.
            if (await target.isSameEntry(this.handle)) {
                return this;
            }

            await replaceContent(target, await this.handle.getFile());

            return this.child(BrowserFileEntry, target, parent.handle, parent.fullPath);
        });
    }

    moveTo(parent: BrowserDirectoryEntry, newName = this.name): Promise<FileEntry> {
        return withFileErrors(async () => {
            // Files are moved without copying their bytes; an existing target is replaced. The handle goes with the file.
            await (this.handle as MovableHandle).move(parent.handle, newName);

            // Must come after the move, because `child` takes the new name from the handle.
            return this.child(BrowserFileEntry, this.handle, parent.handle, parent.fullPath);
        });
    }

    remove(): Promise<void> {
        return this.removeEntry(false);
    }
}

/** A folder of the browser's private file system. */
export class BrowserDirectoryEntry extends BrowserEntry<FileSystemDirectoryHandle> implements DirectoryEntry {
    readonly isFile = false;
    readonly isDirectory = true;

    /** The browser keeps no times of folders. */
    async getMetadata(): Promise<EntryMetadata> {
        // The start of the epoch stands in for the unknown time.
        return { modificationTime: new Date(0), size: 0 };
    }

    /**
     * Lists the direct children only. The list is complete before it is returned, so callers can
     * move or remove the entries while they loop over it.
     */
    readEntries(): Promise<(BrowserFileEntry | BrowserDirectoryEntry)[]> {
        return withFileErrors(async () => {
            const entries: (BrowserFileEntry | BrowserDirectoryEntry)[] = [];

            for await (const handle of (this.handle as IterableHandle).values()) {
                entries.push(
                    handle.kind === 'file'
                        ? this.child(BrowserFileEntry, handle as FileSystemFileHandle, this.handle)
                        : this.child(BrowserDirectoryEntry, handle as FileSystemDirectoryHandle, this.handle),
                );
            }

            return entries;
        });
    }

    getFile(name: string, flags: LookupFlags = {}): Promise<BrowserFileEntry> {
        return this.lookUp(name, flags, async create =>
            this.child(BrowserFileEntry, await this.handle.getFileHandle(name, { create }), this.handle),
        );
    }

    getDirectory(name: string, flags: LookupFlags = {}): Promise<BrowserDirectoryEntry> {
        return this.lookUp(name, flags, async create =>
            this.child(BrowserDirectoryEntry, await this.handle.getDirectoryHandle(name, { create }), this.handle),
        );
    }

    /**
     * Merges into a folder that already has the new name: files with equal names are replaced,
     * others stay.
     */
    async copyTo(parent: BrowserDirectoryEntry, newName = this.name): Promise<BrowserDirectoryEntry> {
        const target = await parent.getDirectory(newName, { create: true });
        // When a folder is copied into itself, the target is already one of its children. Copying
        // '/a' to '/a/b' must skip '/a/b', or the copy would include itself.
        const entries = (await this.readEntries()).filter(entry => entry.fullPath !== target.fullPath);

        for (const entry of entries) {
            await entry.copyTo(target);
        }

        return target;
    }

    async moveTo(parent: BrowserDirectoryEntry, newName = this.name): Promise<BrowserDirectoryEntry> {
        const newPath = `${parent.fullPath === '/' ? '' : parent.fullPath}/${newName}`;
        // Without this return, the folder would be its own target and would be deleted at the end.
        if (newPath === this.fullPath) {
            return this;
        }
        // The slash at the end limits the check to real descendants: '/a' can't move to '/a/b',
        // but it can move to '/ab'.
        if (newPath.startsWith(`${this.fullPath}/`)) {
            throw new FileError(FileErrorCode.INVALID_MODIFICATION, 'A folder cannot be moved into itself.');
        }

        // The browser moves files only, so a folder is made anew and its files follow.
        const target = await parent.getDirectory(newName, { create: true });
        for (const entry of await this.readEntries()) {
            await entry.moveTo(target);
        }
        // Comes last, so that when moving an entry fails, the entries that haven't moved yet are
        // still in the old folder.
        await this.removeRecursively();

        return target;
    }

    remove(): Promise<void> {
        return this.removeEntry(false);
    }

    /**
     * Also deletes everything inside the folder.
     */
    removeRecursively(): Promise<void> {
        return this.removeEntry(true);
    }

    /**
     * Applies the flags around `get`, which looks the entry up or creates it. Without `create`, a
     * missing entry is an error, and `exclusive` has no effect.
     */
    private lookUp<T extends FileSystemEntry>(
        name: string,
        flags: LookupFlags,
        get: (create: boolean) => Promise<T>,
    ): Promise<T> {
        return withFileErrors(async () => {
            if (!flags.create || !flags.exclusive) {
                return get(!!flags.create);
            }

            // The browser's lookups have no exclusive mode and would simply return an existing
            // entry, so the names are compared first. A file and a folder both count as taking the
            // name.
            for await (const existing of (this.handle as IterableHandle).keys()) {
                if (existing === name) {
                    throw new FileError(FileErrorCode.PATH_EXISTS, `"${name}" exists already.`);
                }
            }

            return get(true);
        });
    }
}

/** Members that the standard library's types lack. */
type MovableHandle = FileSystemFileHandle & {
    move(parent: FileSystemDirectoryHandle, name: string): Promise<void>;
};

type IterableHandle = FileSystemDirectoryHandle & {
    keys(): AsyncIterableIterator<string>;
    values(): AsyncIterableIterator<FileSystemHandle>;
};
