import { inject, Injectable, NgZone, type OnDestroy } from '@angular/core';
import { CoreNativeDatabase, type DatabaseConnection } from '@core/native/database';
import { DatabaseWorkerClient } from '../classes/database-worker-client';
import { SQLiteDBMock } from '../classes/sqlitedb';
import { DATABASES_FOLDER } from '../workers/database-messages';

/** The device's databases, kept by a worker in the browser's private storage of the app's origin. */
@Injectable({ providedIn: 'root' })
export class DatabaseMock extends CoreNativeDatabase implements OnDestroy {
    /** Folder of the databases. A change counts until the first database opens. */
    store = DATABASES_FOLDER;

    private readonly zone = inject(NgZone);
    private worker?: Promise<DatabaseWorkerClient>;

    async open(name: string): Promise<DatabaseConnection> {
        return new SQLiteDBMock(name, await this.getWorker());
    }

    async delete(name: string): Promise<void> {
        const worker = await this.getWorker();
        await worker.handle(name, 'delete');
    }

    async ngOnDestroy(): Promise<void> {
        window.removeEventListener('pagehide', this.handlePageChange);
        window.removeEventListener('pageshow', this.handlePageChange);
        (await this.worker)?.terminate();
    }

    /** A browser can keep a page that was left, with its worker. Nobody else could open the databases meanwhile. */
    private readonly handlePageChange = async ({ type, persisted }: PageTransitionEvent): Promise<void> => {
        if (persisted && type === 'pageshow') {
            location.reload();
        } else if (persisted) {
            (await this.worker)?.terminate();
        }
    };

    private getWorker(): Promise<DatabaseWorkerClient> {
        // Inside the zone every message would redraw the app once more.
        this.worker ??= this.zone.runOutsideAngular(async () => {
            window.addEventListener('pagehide', this.handlePageChange);
            window.addEventListener('pageshow', this.handlePageChange);

            const { earlyDatabaseWorker } = window;
            if (earlyDatabaseWorker && this.store === DATABASES_FOLDER) {
                // It ends with this app.
                window.earlyDatabaseWorker = undefined;

                return new DatabaseWorkerClient(earlyDatabaseWorker);
            }

            // A chunk of its own, because the worker's address depends on the file that names it, and tests move files.
            const { startDatabaseWorker } = await import('../workers/start-database-worker');

            return new DatabaseWorkerClient(startDatabaseWorker(this.store));
        });

        return this.worker;
    }
}
