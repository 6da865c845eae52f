import { inject, Injectable } from '@angular/core';
import { CoreFile } from '@core/services/file';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { untilCalm } from '@core/utils/calm';
import { wait } from '@core/utils/timing';
import { FileMock } from './file-system';
import { FolderFramesMock } from './folder-frames';

/** Milliseconds. The app starts without stored pictures rather than not at all. */
const MAX_WAIT = 2000;

/** Milliseconds from the app's being hidden until a new version of the worker takes over. */
const ACTIVATION_DELAY = 2000;

/** How long the first page has the network for itself, in milliseconds. */
const STORING_DELAY = 1000;

/** Prepares what stands in for the device when the app runs in a desktop browser. */
@Injectable({ providedIn: 'root' })
export class CoreEmulatorHelperProvider {
    private readonly files = inject(FileMock);
    private readonly frames = inject(FolderFramesMock);
    private readonly logger = CoreLogger.getInstance('CoreEmulatorHelperProvider');
    private registration?: Promise<ServiceWorkerRegistration>;
    private start?: Promise<unknown>;

    /** Files of the app can be used afterwards. */
    async load(rootFolder?: string): Promise<void> {
        CoreFile.setHTMLBasePath(await this.files.load(rootFolder));
    }

    /** Has stored files served to pages and frames. */
    async startFilesWorker(): Promise<void> {
        if (!navigator.serviceWorker?.controller) {
            // A server that doesn't answer would hold up the start for minutes.
            await (this.start ??= Promise.race([this.tryWithWorker(takePage), wait(MAX_WAIT)]));
        }
    }

    /** Does what only somebody with an account needs. The page for signing in comes first, and without questions. */
    prepareForAccounts(): void {
        CoreEvents.on(CoreEvents.LOGOUT, () => navigator.serviceWorker?.controller?.postMessage('reload-files'));
        CoreEvents.once(CoreEvents.LOGIN, () => {
            // Else the browser may delete everything when the device runs out of space. Some ask the user.
            void navigator.storage.persist();

            // The app itself is kept for times without a network. Its hundreds of files would hold up the first page, and so
            // would the search for a newer worker.
            afterFirstPage(() => this.tryWithWorker(worker => worker?.postMessage('store-app')));

            afterFirstPage(() =>
                this.frames
                    .prepare()
                    .catch(error => this.logger.warn('HTML files of courses need a connection', error)),
            );
        });
    }

    private async tryWithWorker(work: (worker: ServiceWorker | null) => unknown): Promise<void> {
        try {
            this.registration ??= registerFilesWorker();
            await work((await this.registration).active);
        } catch (error) {
            this.logger.warn('Stored files cannot be shown in frames', error);
        }
    }
}

export const CoreEmulatorHelper = makeSingleton(CoreEmulatorHelperProvider);

function afterFirstPage(run: () => Promise<void>): void {
    ApplicationInit.whenDone(async () => {
        await wait(STORING_DELAY);
        await untilCalm();
        await run();
    });
}

async function registerFilesWorker(): Promise<ServiceWorkerRegistration> {
    await navigator.serviceWorker.register('/files-worker.js');

    const registration = await navigator.serviceWorker.ready;
    activateOutOfSight(registration);

    return registration;
}

/** Lets a new version of the worker take over while the app is out of sight, because nobody loads a page then. */
function activateOutOfSight(registration: ServiceWorkerRegistration): void {
    let timer = 0;

    document.addEventListener('visibilitychange', () => {
        clearTimeout(timer);
        if (document.hidden) {
            // A page that is being left for another one is hidden, too, but only for a moment.
            timer = window.setTimeout(() => registration.waiting?.postMessage('take-over'), ACTIVATION_DELAY);
        }
    });
}

/** On the first visit, and after a reload that skips the cache, the worker has to take the page. */
async function takePage(worker: ServiceWorker | null): Promise<void> {
    const { serviceWorker } = navigator;

    if (!serviceWorker.controller) {
        const isTaken = new Promise(done => serviceWorker.addEventListener('controllerchange', done, { once: true }));
        worker?.postMessage('claim');
        await Promise.race([isTaken, wait(MAX_WAIT)]);
    }
}
