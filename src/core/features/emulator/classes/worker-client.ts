import { NgZone } from '@core/singletons/angular';
import type { WorkerReply, WorkerRequest } from '../workers/worker-messages';

/** Has a worker do things, of which several can be under way. It starts with the first one. */
export class WorkerClient<Task, Result = void, Progress = never> {
    private worker?: Worker;
    private lastId = 0;
    private readonly listeners = new Map<number, (reply: WorkerReply<Result, Progress>) => void>();

    constructor(private readonly start: () => Worker) {}

    async run(task: Task, onProgress?: (progress: Progress) => void, signal?: AbortSignal): Promise<Result> {
        signal?.throwIfAborted();
        const id = ++this.lastId;
        // Only what somebody does with its answers can change a screen.
        const worker = (this.worker ??= NgZone.runOutsideAngular(() => this.open()));
        signal?.addEventListener('abort', () => worker.postMessage({ id } satisfies WorkerRequest<Task>));

        return new Promise((resolve, reject) => {
            this.listeners.set(id, ({ progress, error, result }) => {
                if (progress) {
                    return onProgress?.(progress);
                }

                this.listeners.delete(id);
                if (error) {
                    reject(new DOMException(error.message, error.name));
                } else {
                    resolve(result as Result);
                }
            });
            worker.postMessage({ id, task } satisfies WorkerRequest<Task>);
        });
    }

    private open(): Worker {
        const worker = this.start();
        worker.addEventListener('message', ({ data }: MessageEvent<WorkerReply<Result, Progress>>) =>
            this.listeners.get(data.id)?.(data),
        );
        // Its script didn't come: the next one may.
        worker.addEventListener('error', ({ message }) => {
            this.worker = undefined;
            this.listeners.forEach((listener, id) => listener({ id, error: { name: 'AbortError', message } }));
        });

        return worker;
    }
}
