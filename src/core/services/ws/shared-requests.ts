/** Requests in flight, so that identical ones are sent once. */
export class SharedRequests {
    protected ongoingCalls = new Map<string, Promise<unknown>>();

    constructor(protected getTimeout: () => number) {}

    /** The identical request in flight, if any. */
    getPromiseHttp<T>(method: string, url: string, params?: unknown): Promise<T> | undefined {
        return this.ongoingCalls.get(getQueueItemId(method, url, params)) as Promise<T> | undefined;
    }

    /** Shares a request until it settles, or until it has taken too long to be worth waiting for. */
    setPromiseHttp<T>(promise: Promise<T>, method: string, url: string, params?: unknown): Promise<T> {
        const id = getQueueItemId(method, url, params);
        const forget = (): void => {
            clearTimeout(timer);
            // A newer request may have taken the place of one that hung.
            if (this.ongoingCalls.get(id) === shared) {
                this.ongoingCalls.delete(id);
            }
        };
        const timer = setTimeout(forget, this.getTimeout());
        const shared = promise.finally(forget);

        this.ongoingCalls.set(id, shared);

        return shared;
    }
}

function getQueueItemId(method: string, url: string, params?: unknown): string {
    return JSON.stringify([method, url, params], (_, value) =>
        value && typeof value === 'object' && !Array.isArray(value)
            ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
            : value,
    );
}
