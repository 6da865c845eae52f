import { CorePromisedValue } from './promised-value';

interface Job {
    id: string;
    run: () => Promise<void>;
    outcome: Promise<unknown>;
}

export interface CoreQueueRunnerOptions {
    /** Queue the job even if another one with its id waits or runs. */
    allowRepeated?: boolean;
}

/** Runs jobs in the order they came, a limited number at once. */
export class CoreQueueRunner {
    private readonly waiting: Job[] = [];
    private readonly running = new Set<Job>();

    constructor(private readonly maxParallel = 1) {}

    /** Settles like the job. A job whose id waits or runs already isn't run: it shares the other one's outcome. */
    run<T>(id: string, job: () => T | Promise<T>, options: CoreQueueRunnerOptions = {}): Promise<T> {
        const same = [...this.running, ...this.waiting].find(other => other.id === id);
        if (same && !options.allowRepeated) {
            return same.outcome as Promise<T>;
        }

        const outcome = new CorePromisedValue<T>();
        const run = async (): Promise<void> => {
            try {
                outcome.resolve(await job());
            } catch (error) {
                outcome.reject(error);
            }
        };
        this.waiting.push({ id, run, outcome });
        this.runNext();

        return outcome;
    }

    private runNext(): void {
        if (this.running.size >= this.maxParallel) {
            return;
        }

        const job = this.waiting.shift();
        if (!job) {
            return;
        }

        this.running.add(job);
        void job.run().then(() => {
            this.running.delete(job);
            this.runNext();
        });
    }
}
