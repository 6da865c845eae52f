import type { DatabaseReply, DatabaseRequest, DatabaseWorkerMessage, StatementsRequest } from './database-messages';
import { DatabaseStore } from './database-store.worker';
import { describe } from './open-database.worker';

/** How long a log may keep what was written, in milliseconds. */
const LOG_TIME = 1000;

/** Owns SQLite and the app's databases. Messages are answered one after the other. */
let store: Promise<DatabaseStore>;
const inbox: DatabaseWorkerMessage[] = [];
let isWorking = false;
let nextEmptying: ReturnType<typeof setTimeout> | undefined;

addEventListener('message', ({ data }: MessageEvent<DatabaseWorkerMessage>) => {
    const last = inbox.at(-1);

    if (Array.isArray(last) && Array.isArray(data)) {
        // Together they wait for the disk once.
        last.push(...data);
    } else {
        inbox.push(data);
    }

    nextEmptying ??= setTimeout(emptyLogs, LOG_TIME);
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

/** Lets the messages in that have come meanwhile. */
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
        // Each request reports the failure.
        await store.catch(() => undefined);
    } else {
        await handleDatabase(message);
    }
}

async function emptyLogs(): Promise<void> {
    nextEmptying = undefined;

    try {
        (await store).emptyLogs();
    } catch {
        // Nothing is lost: the logs still have it.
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
