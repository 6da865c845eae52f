import { setTimeout as wait } from 'node:timers/promises';
import { refusal } from './errors';

/** Something that goes wrong on purpose when a function is called. */
export interface Fault {
    /** Milliseconds to wait before anything else happens. */
    delay?: number;
    /** Answer only once this has happened. */
    until?: Promise<unknown>;
    /** Answer with this HTTP status, without doing the work. */
    status?: number;
    /**
     * Close the connection: before the work is done, after it, or within the answer. On a used connection Chromium sends a
     * request again of which it has heard nothing: then the work is done several times, and no app can prevent it.
     */
    cut?: 'before' | 'after' | 'within';
    /** Refuse with this error code of the site, such as "invalidtoken" or "sitemaintenance". */
    errorcode?: string;
    message?: string;
    /** Headers to send with `status`, such as "Retry-After". */
    headers?: Record<string, string>;
    /** Answer without anything that may be missing. */
    bare?: boolean;
    /** Answer with an empty list, whatever was asked, without doing the work. */
    empty?: boolean;
    /** How many calls it hits. All of them unless given. */
    times?: number;
}

/** Faults by the name of a function or of a script; "*" stands for all functions. */
export class Faults {
    protected faults = new Map<string, Fault>();

    set(name: string, fault: Fault): void {
        this.faults.set(name, { ...fault });
    }

    clear(name?: string): void {
        if (name) {
            this.faults.delete(name);
        } else {
            this.faults.clear();
        }
    }

    /** The fault that hits this call, if any. Counts it. */
    take(name: string): Fault | undefined {
        const key = this.faults.has(name) ? name : '*';
        const fault = this.faults.get(key);

        if (fault?.times !== undefined && --fault.times <= 0) {
            this.faults.delete(key);
        }

        return fault;
    }

    list(): Record<string, Fault> {
        return Object.fromEntries(this.faults);
    }
}

/** Ends the whole exchange: with a bare HTTP status, or with a closed connection. */
export class Interruption extends Error {
    constructor(readonly fault: Fault) {
        super('Interrupted on purpose');
    }
}

/** Does some work, unless a fault is switched on that hinders it or its answer. */
export async function withFaults<T>(faults: Faults, name: string, work: (fault?: Fault) => Promise<T>): Promise<T> {
    const fault = faults.take(name);

    if (fault?.delay) {
        await wait(fault.delay);
    }
    await fault?.until;
    if (fault?.cut === 'before' || fault?.status) {
        throw new Interruption(fault);
    }
    if (fault?.errorcode) {
        throw refusal(fault.errorcode, fault.message ?? `The site refuses this with "${fault.errorcode}".`);
    }

    const result = fault?.empty ? ([] as T) : await work(fault);

    if (fault?.cut) {
        throw new Interruption(fault);
    }

    return result;
}
