import { Injectable } from '@angular/core';
import type { Entry } from '@zip.js/zip.js';
import { FileSystem, type DirectoryEntry } from '@core/native/file-system';
import { CoreZip, type ZipProgress } from '@core/native/zip';
import { isSafeRelativePath } from '@core/utils/safe-path';
import { nextTick } from '@core/utils/timing';
import { CoreFile } from '@core/services/file';
import { CoreLogger } from '@core/singletons/logger';
import { PieceWriter } from '../classes/piece-writer';

/** The page stands still while they are read. */
const ENTRIES_AT_ONCE = 200;

/** Unpacks archives of the browser's file system. */
@Injectable({ providedIn: 'root' })
export class ZipMock extends CoreZip {
    private readonly logger = CoreLogger.getInstance('ZipMock');

    async unzip(source: string, destination: string, onProgress?: (progress: ZipProgress) => void): Promise<number> {
        try {
            const archive = await FileSystem.resolveLocalFilesystemUrl(source);
            if (!archive.isFile) {
                return -1;
            }

            const { BlobReader, ZipReader } = await import('@zip.js/zip.js');
            const reader = new ZipReader(new BlobReader(await archive.file()));
            try {
                const folder = await CoreFile.createDir(destination);
                const entries: Entry[] = [];
                for await (const entry of reader.getEntriesGenerator()) {
                    entries.push(entry);
                    if (entries.length % ENTRIES_AT_ONCE === 0) {
                        await nextTick();
                    }
                }
                await this.unpack(entries, folder, onProgress);
            } finally {
                await reader.close();
            }

            return 0;
        } catch (error) {
            this.logger.error('Error unpacking an archive', error);

            return -1;
        }
    }

    private async unpack(
        entries: Entry[],
        destination: DirectoryEntry,
        onProgress?: (progress: ZipProgress) => void,
    ): Promise<void> {
        // An archive that tries to write outside its folder is not unpacked at all.
        const paths = entries.map(entry => getPath(entry));
        if (paths.some(path => path && !isSafeRelativePath(path))) {
            throw new Error('The archive holds a path outside its folder.');
        }

        const folders = new Map<string, DirectoryEntry>([['', destination]]);
        const total = entries.reduce((sum, entry) => sum + entry.uncompressedSize, 0);
        let loaded = 0;

        for (const [index, entry] of entries.entries()) {
            const path = paths[index];
            if (entry.directory || !path) {
                await this.makeFolder(folders, path);
                continue;
            }

            const separator = path.lastIndexOf('/');
            const folder = await this.makeFolder(folders, path.substring(0, Math.max(0, separator)));
            const writer = new PieceWriter((piece, isFirst) =>
                FileSystem.writeFile(folder.toURL(), path.substring(separator + 1), piece, {
                    replace: isFirst,
                    append: !isFirst,
                }),
            );
            await entry.getData(new WritableStream<Uint8Array<ArrayBuffer>>({ write: chunk => writer.write(chunk) }));
            await writer.close();

            loaded += entry.uncompressedSize;
            onProgress?.({ loaded, total });
        }
    }

    private async makeFolder(folders: Map<string, DirectoryEntry>, path: string): Promise<DirectoryEntry> {
        const known = folders.get(path);
        if (known) {
            return known;
        }

        const separator = path.lastIndexOf('/');
        const parent = await this.makeFolder(folders, path.substring(0, Math.max(0, separator)));
        const folder = await parent.getDirectory(path.substring(separator + 1), { create: true });
        folders.set(path, folder);

        return folder;
    }
}

/** Some programs write "./" before names, or "\\" between them. */
function getPath({ filename }: Entry): string {
    return filename
        .replaceAll('\\', '/')
        .replace(/^(\.\/+)+/, '')
        .replace(/\/+$/, '');
}
