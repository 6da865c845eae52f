import { isDevMode } from '@angular/core';

/** Writes a class's messages for developers to the console, with the name of the class. */
export class CoreLogger {
    private constructor(private readonly name: string) {}

    static getInstance(name: string): CoreLogger {
        return new CoreLogger(name);
    }

    /** The steps of a flow. Not written in production. */
    debug(...values: unknown[]): void {
        this.write('debug', values);
    }

    /** Notable facts. Not written in production. */
    log(...values: unknown[]): void {
        this.write('log', values);
    }

    /** Failures that the app recovers from. */
    warn(...values: unknown[]): void {
        this.write('warn', values);
    }

    /** Failures of an operation. */
    error(...values: unknown[]): void {
        this.write('error', values);
    }

    private write(level: 'debug' | 'log' | 'warn' | 'error', values: unknown[]): void {
        if (!isDevMode() && (level === 'debug' || level === 'log')) {
            return;
        }

        // eslint-disable-next-line no-console
        console[level](`[${this.name}]`, ...values);
    }
}
