// The library's other entries load a part of themselves later, which the build of a worker loses.
import { BlobReader, configure, type Entry, ZipReader } from '@zip.js/zip.js/index.min.js';
import { isSafeRelativePath } from '@core/utils/safe-path';
import { answerRequests } from './answer-requests.worker';
import type { UnzipProgress, UnzipTask } from './file-tasks';
import { writeBehind } from './open-files.worker';
import { findFolder } from './unfinished-files';

/** How often it tells how far it is, in milliseconds. */
const PROGRESS_INTERVAL = 50;

// This is one already.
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
    const { quota = Infinity, usage = 0 } = (await navigator.storage.estimate?.()) ?? {};
    if (total > quota - usage) {
        throw new DOMException('The unpacked archive would not fit into the free space.', 'QuotaExceededError');
    }

    const folders = new Map([['', await findFolder(folder)]]);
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
        await writeBehind(await parent.getFileHandle(name, { create: true }), 0, write =>
            entry.getData(new WritableStream({ write })),
        );

        loaded += entry.uncompressedSize;
        if (Date.now() - lastReport >= PROGRESS_INTERVAL) {
            lastReport = Date.now();
            onProgress({ loaded, total });
        }
    }
});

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

/** The path of the folder, and the name in it. */
function split(path: string): [folder: string, name: string] {
    const separator = path.lastIndexOf('/');

    return [path.substring(0, Math.max(0, separator)), path.substring(separator + 1)];
}

/** Some programs write "./" before names, or "\\" between them. */
function getPath({ filename }: Entry): string {
    return filename
        .replaceAll('\\', '/')
        .replace(/^(\.\/+)+/, '')
        .replace(/\/+$/, '');
}
