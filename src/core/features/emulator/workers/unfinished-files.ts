/** @param path From the root of the storage of the app's origin. */
export async function findFolder(path: string[]): Promise<FileSystemDirectoryHandle> {
    let folder = await navigator.storage.getDirectory();
    for (const name of path) {
        folder = await folder.getDirectoryHandle(name);
    }

    return folder;
}

/** A place for files that take the place of others once they are whole. */
export class UnfinishedFiles {
    private folder?: Promise<FileSystemDirectoryHandle>;
    private lastNumber = 0;

    /** @param name Its folder in the storage of the app's origin. No other worker uses it. */
    constructor(private readonly name: string) {}

    /** Has a file written, and moves it to its place. The old one stays until then, and if that fails. */
    async replace<T>(path: string[], write: (file: FileSystemFileHandle) => Promise<T>): Promise<T> {
        this.folder ??= this.makeFolder().catch(error => {
            // A full disk may have room for the next file.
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

    /** An app that was closed may have left something. */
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
