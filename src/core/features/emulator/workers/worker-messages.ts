/** To a worker: something to do, or the end of it if there is nothing in it. */
export interface WorkerRequest<Task> {
    id: number;
    task?: Task;
}

/** From a worker: how far it is, or at last the result or an error. */
export interface WorkerReply<Result, Progress> {
    id: number;
    progress?: Progress;
    result?: Result;
    error?: { name: string; message: string };
}
