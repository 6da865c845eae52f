import type { WriteTask } from '../workers/file-tasks';
import { WorkerClient } from './worker-client';

/** Bytes that are in memory at once. */
const PIECE_SIZE = 1024 * 1024;

const worker = new WorkerClient<WriteTask>(
    () => new Worker(new URL('../workers/write.worker', import.meta.url), { type: 'module' }),
);

/** Gives a file a new content. The old one stays when that fails. */
export async function replaceContent(file: FileSystemFileHandle, content: Blob): Promise<void> {
    // Older browsers of Apple only write in workers.
    if (!('createWritable' in FileSystemFileHandle.prototype)) {
        return writeInWorker(file, content, 0);
    }

    const writable = await file.createWritable();
    try {
        for (let start = 0; start < content.size; start += PIECE_SIZE) {
            await writable.write(content.slice(start, start + PIECE_SIZE));
        }
        await writable.close();
    } catch (error) {
        // Without this the file stays locked.
        await writable.abort().catch(() => undefined);
        throw error;
    }
}

/**
 * Writes behind what a file holds, or behind its first bytes. A worker can do this where the file is: otherwise browsers
 * copy the whole file for each piece.
 */
export function appendContent(file: FileSystemFileHandle, content: Blob, keep?: number): Promise<void> {
    return writeInWorker(file, content, keep);
}

/** Where a worker finds a file or a folder, from the root of the storage of the app's origin. */
export async function findPath(handle: FileSystemHandle): Promise<string[]> {
    const path = await (await navigator.storage.getDirectory()).resolve(handle);
    if (!path) {
        throw new DOMException('It is not in the private storage.', 'NotFoundError');
    }

    return path;
}

async function writeInWorker(file: FileSystemFileHandle, content: Blob, keep?: number): Promise<void> {
    await worker.run({ path: await findPath(file), content, keep });
}
