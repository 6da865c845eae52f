// The library's other entry points load some of their code lazily, and the build of a worker omits that code.
import { BlobReader, configure, type Entry, ZipReader } from '@zip.js/zip.js/index.min.js';
import { isSafeRelativePath } from '@core/utils/safe-path';
import { answerRequests } from './answer-requests.worker';
import type { UnzipProgress, UnzipTask } from './file-tasks';
import { truncateAndWrite } from './open-files.worker';
import { findFolder } from './unfinished-files';

/** The minimum time between progress reports, in milliseconds. */
const PROGRESS_INTERVAL = 50;

// This code already runs in a worker.
configure({ useWebWorkers: false });

answerRequests(async ({ archive, folder }: UnzipTask, onProgress: (progress: UnzipProgress) => void) => {
    const entries = await new ZipReader(new BlobReader(archive)).getEntries();

    // An archive that tries to write outside its folder is not unpacked at all.
    const paths = entries.map(entry => getPath(entry));
    if (paths.some(path => path && !isSafeRelativePath(path))) {
        throw new Error('The archive holds a path outside its folder.');
    }

    // The declared sizes can be relied on: the library stops an entry that grows beyond its own.
    const total = entries.reduce((sum, entry) => sum + entry.uncompressedSize, 0);
    const root = await findFolder(folder);
    if (!(await hasFreeSpace(root, total))) {
        throw new DOMException('The unpacked archive would not fit into the free space.', 'QuotaExceededError');
    }

    const folders = new Map([['', root]]);
    let loaded = 0;
    let lastReport = 0;

    for (const [index, entry] of entries.entries()) {
        const path = paths[index];
        if (entry.directory || !path) {
            await makeFolder(folders, path);
            continue;
        }

        const [parentPath, name] = split(path);
        const parent = await makeFolder(folders, parentPath);
        await truncateAndWrite(await parent.getFileHandle(name, { create: true }), 0, write =>
            entry.getData(new WritableStream({ write })),
        );

        loaded += entry.uncompressedSize;
        if (Date.now() - lastReport >= PROGRESS_INTERVAL) {
            lastReport = Date.now();
            onProgress({ loaded, total });
        }
    }
});

/** Whether that many bytes fit into the app's storage. The browser may also answer with a `QuotaExceededError`. */
async function hasFreeSpace(folder: FileSystemDirectoryHandle, size: number): Promise<boolean> {
    const { quota = Infinity, usage = 0 } = (await navigator.storage.estimate?.()) ?? {};
    if (size > quota - usage) {
        return false;
    }

    // Chromium estimates 10 GB of free space whatever its real limit is. Reserving the space for a moment tests that limit.
    const name = crypto.randomUUID();
    const probe = await (await folder.getFileHandle(name, { create: true })).createSyncAccessHandle();
    try {
        probe.truncate(size);

        // Private windows don't throw: they leave the file as it was.
        return probe.getSize() === size;
    } finally {
        probe.close();
        await folder.removeEntry(name);
    }
}

async function makeFolder(
    folders: Map<string, FileSystemDirectoryHandle>,
    path: string,
): Promise<FileSystemDirectoryHandle> {
    const known = folders.get(path);
    if (known) {
        return known;
    }

    const [parentPath, name] = split(path);
    const parent = await makeFolder(folders, parentPath);
    const folder = await parent.getDirectoryHandle(name, { create: true });
    folders.set(path, folder);

    return folder;
}

/** Splits a path into its parent folder and its last segment. */
function split(path: string): [folder: string, name: string] {
    const separator = path.lastIndexOf('/');

    return [path.substring(0, Math.max(0, separator)), path.substring(separator + 1)];
}

/** Normalises an entry's path: some programs prefix it with "./", or use backslashes as separators. */
function getPath({ filename }: Entry): string {
    return filename
        .replaceAll('\\', '/')
        .replace(/^(\.\/+)+/, '')
        .replace(/\/+$/, '');
}
