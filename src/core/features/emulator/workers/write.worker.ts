import type { WriteReply, WriteRequest } from './write-messages';

/** Bytes that are in memory at once. */
const PIECE_SIZE = 1024 * 1024;

/** Where files are written that take the place of others, in the storage of the app's origin. */
const UNFINISHED_FOLDER = 'unfinished-files';

/** Members that the standard library's types lack. */
type MovableHandle = FileSystemFileHandle & {
    move(parent: FileSystemDirectoryHandle, name: string): Promise<void>;
};

let unfinishedFolder: Promise<FileSystemDirectoryHandle> | undefined;

/** Requests are dealt with one after the other, so that the pieces of a file keep their order. */
let lastWrite: Promise<void> = Promise.resolve();

addEventListener('message', ({ data }: MessageEvent<WriteRequest>) => {
    lastWrite = lastWrite.then(() => answer(data));
});

async function answer(request: WriteRequest): Promise<void> {
    const reply: WriteReply = { id: request.id };

    try {
        await write(request);
    } catch (error) {
        const { name, message } = error as Error;
        reply.error = { name, message };
    }

    postMessage(reply);
}

async function write({ id, path, content, keep }: WriteRequest): Promise<void> {
    const folder = await findFolder(path.slice(0, -1));
    const name = path.at(-1)!;

    if (keep !== 0) {
        return writeAfter(await folder.getFileHandle(name), content, keep);
    }

    // The old content stays until the new one is there.
    unfinishedFolder ??= makeUnfinishedFolder();
    const file = (await (await unfinishedFolder).getFileHandle(String(id), { create: true })) as MovableHandle;
    await writeAfter(file, content, keep);
    await file.move(folder, name);
}

async function writeAfter(file: FileSystemFileHandle, content: Blob, keep = Infinity): Promise<void> {
    const handle = await file.createSyncAccessHandle();

    try {
        let position = Math.min(handle.getSize(), keep);
        handle.truncate(position);

        for (let start = 0; start < content.size; start += PIECE_SIZE) {
            const piece = await content.slice(start, start + PIECE_SIZE).arrayBuffer();
            if (handle.write(piece, { at: position }) < piece.byteLength) {
                throw new DOMException('The disk took only a part.', 'QuotaExceededError');
            }
            position += piece.byteLength;
        }

        handle.flush();
    } finally {
        handle.close();
    }
}

async function findFolder(path: string[]): Promise<FileSystemDirectoryHandle> {
    let folder = await navigator.storage.getDirectory();
    for (const name of path) {
        folder = await folder.getDirectoryHandle(name);
    }

    return folder;
}

/** An app that was closed may have left something. */
async function makeUnfinishedFolder(): Promise<FileSystemDirectoryHandle> {
    const root = await navigator.storage.getDirectory();
    await root.removeEntry(UNFINISHED_FOLDER, { recursive: true }).catch(() => undefined);

    return root.getDirectoryHandle(UNFINISHED_FOLDER, { create: true });
}
