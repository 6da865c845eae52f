import { inject, Injectable } from '@angular/core';
import { CoreFile } from '@core/services/file';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { FileMock } from './file-system';

/** Prepares what stands in for the device when the app runs in a desktop browser. */
@Injectable({ providedIn: 'root' })
export class CoreEmulatorHelperProvider {
    private readonly files = inject(FileMock);
    private readonly logger = CoreLogger.getInstance('CoreEmulatorHelperProvider');

    /** Opens the file system. Files of the app can be used afterwards. */
    async load(rootFolder?: string): Promise<void> {
        CoreFile.setHTMLBasePath(await this.files.load(rootFolder));
    }

    /** Has stored files served to pages and frames, and the app itself kept for times without a network. */
    async startFilesWorker(): Promise<void> {
        try {
            await navigator.serviceWorker.register('/files-worker.js');
            const registration = await navigator.serviceWorker.ready;

            // A reload that skips the cache also skips the worker, until it takes the page again.
            if (!navigator.serviceWorker.controller) {
                registration.active?.postMessage('claim');
            }
            registration.active?.postMessage('store-app');
        } catch (error) {
            this.logger.warn('Stored files cannot be shown in frames', error);
        }
    }
}

export const CoreEmulatorHelper = makeSingleton(CoreEmulatorHelperProvider);
