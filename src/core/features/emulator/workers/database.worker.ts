import type { DatabaseReply, DatabaseRequest, DatabaseWorkerMessage, StatementsRequest } from './database-messages';
import { DatabaseStore } from './database-store.worker';
import { describe } from './open-database.worker';

/** Owns SQLite and the app's databases. Messages are answered one after the other. */
let store: Promise<DatabaseStore>;
let previous = Promise.resolve();

addEventListener('message', ({ data }: MessageEvent<DatabaseWorkerMessage>) => {
    previous = previous.then(async () => {
        if (Array.isArray(data)) {
            await runStatements(data);
        } else if ('store' in data) {
            store = DatabaseStore.open(data);
            // Each request reports the failure.
            await store.catch(() => undefined);
        } else {
            await handleDatabase(data);
        }
    });
});

async function runStatements(requests: StatementsRequest[]): Promise<void> {
    for (const name of new Set(requests.map(({ database }) => database))) {
        const own = requests.filter(({ database }) => database === name);

        try {
            const database = await (await store).getDatabase(name);
            reply(database.run(own));
        } catch (error) {
            reply(own.map(({ id }) => ({ id, error: describe(error) })));
        }
    }
}

async function handleDatabase({ id, database, action }: DatabaseRequest): Promise<void> {
    try {
        (await store)[action](database);
        reply([{ id, results: [] }]);
    } catch (error) {
        reply([{ id, error: describe(error) }]);
    }
}

function reply(replies: DatabaseReply[]): void {
    postMessage(replies);
}
