/** @param path Relative to the root of the origin private file system. */
export async function findFolder(path: string[]): Promise<FileSystemDirectoryHandle> {
    let folder = await navigator.storage.getDirectory();
    for (const name of path) {
        folder = await folder.getDirectoryHandle(name);
    }

    return folder;
}

/** A folder of temporary files, each of which replaces its target only when it is completely written. */
export class UnfinishedFiles {
    private folder?: Promise<FileSystemDirectoryHandle>;
    private lastNumber = 0;

    /** @param name The folder's name in the origin private file system. No other worker may use it. */
    constructor(private readonly name: string) {}

    /**
     * Calls `write` with a temporary file, then moves that file to `path`. If either step fails, the old file is
     * unchanged.
     */
    async replace<T>(path: string[], write: (file: FileSystemFileHandle) => Promise<T>): Promise<T> {
        this.folder ??= this.makeFolder().catch(error => {
            // Tries again for the next file: a full disk may have free space by then.
            this.folder = undefined;

            throw error;
        });
        const folder = await this.folder;
        const name = String(++this.lastNumber);
        const file = (await folder.getFileHandle(name, { create: true })) as MovableHandle;

        try {
            const result = await write(file);
            await file.move(await findFolder(path.slice(0, -1)), path.at(-1)!);

            return result;
        } catch (error) {
            await folder.removeEntry(name).catch(() => undefined);

            throw error;
        }
    }

    /** Creates the folder, after deleting any temporary files that were left when the app was last closed. */
    private async makeFolder(): Promise<FileSystemDirectoryHandle> {
        const root = await navigator.storage.getDirectory();
        await root.removeEntry(this.name, { recursive: true }).catch(() => undefined);

        return root.getDirectoryHandle(this.name, { create: true });
    }
}

/** Members that the standard library's types lack. */
type MovableHandle = FileSystemFileHandle & {
    move(parent: FileSystemDirectoryHandle, name: string): Promise<void>;
};
