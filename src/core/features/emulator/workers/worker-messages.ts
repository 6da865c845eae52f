/** A message to a worker: starts a task or, without `task`, aborts the task with this id. */
export interface WorkerRequest<Task> {
    id: number;
    task?: Task;
}

/** A message from a worker: a task's progress, or finally its result or error. */
export interface WorkerReply<Result, Progress> {
    id: number;
    progress?: Progress;
    result?: Result;
    error?: { name: string; message: string };
}
