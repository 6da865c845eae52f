/*
 * Lets tasks overlap in one worker by keeping an `AbortController` for each under its request's
 * id, which every reply repeats.
 */
import type { WorkerReply, WorkerRequest } from './worker-messages';

/**
 * Handles the requests of a `WorkerClient` in this worker: runs each task, and replies with its progress and its
 * result.
 */
export function answerRequests<Task, Result = void, Progress = never>(
    run: (task: Task, onProgress: (progress: Progress) => void, signal: AbortSignal) => Promise<Result>,
): void {
    const running = new Map<number, AbortController>();

    addEventListener('message', async ({ data: { id, task } }: MessageEvent<WorkerRequest<Task>>) => {
        const reply = (message: Omit<WorkerReply<Result, Progress>, 'id'>): void => postMessage({ id, ...message });

        // A message without a task cancels the one with that id. If it has already ended, nothing
        // happens.
        if (!task) {
            return running.get(id)?.abort();
        }

        const controller = new AbortController();
        running.set(id, controller);
        try {
            // Aborting sends no reply by itself: that comes when `run` settles.
            reply({ result: await run(task, progress => reply({ progress }), controller.signal) });
        } catch (error) {
            // Only these two fields are sent, as a plain object.
            const { name, message } = error as Error;
            reply({ error: { name, message } });
        }
        running.delete(id);
    });
}
