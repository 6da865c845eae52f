import type { DatabaseReply, DatabaseRequest, DatabaseWorkerMessage, StatementsRequest } from './database-messages';
import { DatabaseStore } from './database-store.worker';
import { describe } from './open-database.worker';

/** The delay between a message and the next checkpoint of the write-ahead logs, in milliseconds. */
const CHECKPOINT_DELAY = 1000;

/** This worker owns SQLite and the app's databases. It handles messages one at a time. */
let store: Promise<DatabaseStore>;
const inbox: DatabaseWorkerMessage[] = [];
let isWorking = false;
let checkpointTimer: ReturnType<typeof setTimeout> | undefined;

addEventListener('message', ({ data }: MessageEvent<DatabaseWorkerMessage>) => {
    const last = inbox.at(-1);

    if (Array.isArray(last) && Array.isArray(data)) {
        // Merges consecutive batches of statements, so that they share one flush to the disk.
        last.push(...data);
    } else {
        inbox.push(data);
    }

    checkpointTimer ??= setTimeout(checkpointLogs, CHECKPOINT_DELAY);
    if (!isWorking) {
        void work();
    }
});

async function work(): Promise<void> {
    isWorking = true;

    for (let message = inbox.shift(); message; message = inbox.shift()) {
        await answer(message);
        await receiveMessages();
    }

    isWorking = false;
}

/** Yields to the event loop, so that messages that have arrived in the meantime are added to the inbox. */
function receiveMessages(): Promise<void> {
    return new Promise(resolve => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
            port1.close();
            resolve();
        };
        port2.postMessage(undefined);
    });
}

async function answer(message: DatabaseWorkerMessage): Promise<void> {
    if (Array.isArray(message)) {
        await runStatements(message);
    } else if ('store' in message) {
        store = DatabaseStore.open(message);
        // If opening fails, each later request reports the error.
        await store.catch(() => undefined);
    } else {
        await handleDatabase(message);
    }
}

async function checkpointLogs(): Promise<void> {
    checkpointTimer = undefined;

    try {
        (await store).checkpointLogs();
    } catch {
        // A failed checkpoint loses nothing: the data is still in the logs.
    }
}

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
