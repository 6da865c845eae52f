import type { WriteReply, WriteRequest } from '../workers/write-messages';

/** Bytes that are in memory at once. */
const PIECE_SIZE = 1024 * 1024;

let worker: Worker | undefined;
const pending = new Map<number, (reply: WriteReply) => void>();
let lastId = 0;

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

async function writeInWorker(file: FileSystemFileHandle, content: Blob, keep?: number): Promise<void> {
    const path = await (await navigator.storage.getDirectory()).resolve(file);
    if (!path) {
        throw new DOMException('The file is not in the private storage.', 'NotFoundError');
    }

    const id = ++lastId;
    worker ??= startWorker();
    worker.postMessage({ id, path, content, keep } satisfies WriteRequest);
    const { error } = await new Promise<WriteReply>(resolve => pending.set(id, resolve));

    if (error) {
        throw new DOMException(error.message, error.name);
    }
}

function startWorker(): Worker {
    const newWorker = new Worker(new URL('../workers/write.worker', import.meta.url), { type: 'module' });
    newWorker.addEventListener('message', ({ data }: MessageEvent<WriteReply>) => settle(data));
    // Its script didn't come: the next one may.
    newWorker.addEventListener('error', ({ message }) => {
        worker = undefined;
        [...pending.keys()].forEach(id => settle({ id, error: { name: 'AbortError', message } }));
    });

    return newWorker;
}

function settle(reply: WriteReply): void {
    pending.get(reply.id)?.(reply);
    pending.delete(reply.id);
}
