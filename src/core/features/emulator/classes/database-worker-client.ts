/*
 * Turns messages to and from a database worker into promises. Each request gets an id, under which
 * its promise waits until a reply with that id settles it. Statements gather in an outbox that is
 * posted in a microtask, while other actions are posted at once, after whatever the outbox holds.
 * When the worker fails or is terminated, all waiting requests are rejected, and so is every later
 * one.
 */
import { DatabaseError, DatabaseErrorCode, type SqlStatement } from '@core/native/database';
import type {
    DatabaseReply,
    DatabaseRequest,
    DatabaseWorkerMessage,
    StatementsRequest,
    TransferredError,
    TransferredResult,
} from '../workers/database-messages';

const ERROR_CODES: Record<number, DatabaseErrorCode | undefined> = {
    1: DatabaseErrorCode.STATEMENT,
    5: DatabaseErrorCode.IN_USE,
    13: DatabaseErrorCode.QUOTA,
    14: DatabaseErrorCode.NO_STORAGE,
    19: DatabaseErrorCode.CONSTRAINT,
};

interface PendingRequest {
    resolve(results: TransferredResult[]): void;
    reject(error: DatabaseError): void;
}

/** Talks to the worker that owns the databases. Requests made in one go travel in one message, and share a transaction. */
export class DatabaseWorkerClient {
    private readonly pending = new Map<number, PendingRequest>();
    private outbox: StatementsRequest[] = [];
    private lastId = 0;
    private crash?: DatabaseError;

    constructor(private readonly worker: Worker) {
        this.worker.addEventListener('message', ({ data }: MessageEvent<DatabaseReply[]>) => data.forEach(this.settle));
        this.worker.addEventListener('error', event => this.fail(event.message));
    }

    /** Runs all statements, or none when one fails. */
    async run(database: string, statements: SqlStatement[]): Promise<TransferredResult[]> {
        return this.request(id => {
            // Only the request that finds the outbox empty schedules a flush; those that follow in
            // the same turn join its batch.
            if (!this.outbox.length) {
                queueMicrotask(() => this.flush());
            }
            this.outbox.push({ id, database, statements });
        });
    }

    async handle(database: string, action: DatabaseRequest['action']): Promise<void> {
        await this.request(id => {
            // Statements requested earlier must reach the worker before this action does.
            this.flush();
            this.post({ id, database, action });
        });
    }

    terminate(): void {
        this.worker.terminate();
        // A terminated worker sends no more replies, so the waiting promises have to be settled
        // here.
        this.fail('the app has ended');
    }

    private request(send: (id: number) => void): Promise<TransferredResult[]> {
        return new Promise((resolve, reject) => {
            if (this.crash) {
                reject(this.crash);

                return;
            }

            const id = ++this.lastId;
            // Registered before sending, because `settle` ignores an id that it doesn't find, and
            // the promise would then stay open.
            this.pending.set(id, { resolve, reject });
            send(id);
        });
    }

    private flush(): void {
        const requests = this.outbox;
        this.outbox = [];

        // Happens when `handle` has emptied the outbox before the scheduled microtask runs.
        if (!requests.length) {
            return;
        }

        try {
            this.post(requests);
        } catch {
            // One of them holds a value that can't travel. The others must not suffer.
            requests.forEach(request => this.postAlone(request));
        }
    }

    private postAlone(request: StatementsRequest): void {
        try {
            this.post([request]);
        } catch (error) {
            // The worker never saw this request, so its failure is settled here like a reply.
            // Without a result code it becomes UNKNOWN.
            this.settle({ id: request.id, error: { message: (error as Error).message } });
        }
    }

    private post(message: DatabaseWorkerMessage): void {
        this.worker.postMessage(message);
    }

    /**
     * An arrow function, since `forEach` gets it as a bare callback and `this` must still be the
     * client.
     */
    private readonly settle = ({ id, results, error }: DatabaseReply): void => {
        const request = this.pending.get(id);
        this.pending.delete(id);

        if (error) {
            request?.reject(toDatabaseError(error));
        } else {
            request?.resolve(results ?? []);
        }
    };

    private fail(reason: string): void {
        const crash = new DatabaseError(`The database stopped: ${reason}`, DatabaseErrorCode.UNKNOWN);
        this.crash = crash;
        this.pending.forEach(({ reject }) => reject(crash));
        this.pending.clear();
    }
}

/**
 * For example, 787 & 0xff is 19, which gives CONSTRAINT. A code that isn't in the table gives
 * UNKNOWN.
 */
function toDatabaseError({ message, resultCode = 0, statement }: TransferredError): DatabaseError {
    // The low byte holds the kind of failure, the rest details.
    return new DatabaseError(message, ERROR_CODES[resultCode & 0xff] ?? DatabaseErrorCode.UNKNOWN, statement);
}
