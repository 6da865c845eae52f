/*
 * Unpacks an archive in a worker and reports the outcome as a number: 0 for success, -1 for
 * failure. A full disk is the exception, which reaches the caller as an error. The page only
 * resolves the archive and creates the destination; the worker gets the file and the folder's
 * path, and its progress comes back through the callback. All calls share one worker client.
 */
import { Injectable } from '@angular/core';
import { FileSystem } from '@core/native/file-system';
import { CoreZip, type ZipProgress } from '@core/native/zip';
import { CoreFile } from '@core/services/file';
import { NgZone } from '@core/singletons/angular';
import { CoreLogger } from '@core/singletons/logger';
import { isDiskFull } from '@core/services/utils/dom/errors';
import { type BrowserDirectoryEntry, withFileErrors } from '../classes/file-entries';
import { findPath } from '../classes/file-writer';
import { WorkerClient } from '../classes/worker-client';
import type { UnzipProgress, UnzipTask } from '../workers/file-tasks';

/** The page would stand still for what many files cost. */
const worker = new WorkerClient<UnzipTask, void, UnzipProgress>(
    () => new Worker(new URL('../workers/unzip.worker', import.meta.url), { type: 'module' }),
);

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

            const folder = (await CoreFile.createDir(destination)) as BrowserDirectoryEntry;
            const task = { archive: await archive.file(), folder: await findPath(folder.handle) };
            // Progress arrives in a worker's message, so the callback is run inside Angular's zone
            // for the view to follow it. Without a callback, `undefined` is passed on.
            await withFileErrors(() =>
                worker.run(task, onProgress && (progress => NgZone.run(() => onProgress(progress)))),
            );

            return 0;
        } catch (error) {
            // Has to come before the general case, which would reduce the error to -1.
            if (isDiskFull(error)) {
                throw error;
            }
            this.logger.error('Error unpacking an archive', error);

            return -1;
        }
    }
}
