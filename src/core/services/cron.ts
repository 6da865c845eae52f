import { Injectable } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreNetwork } from '@core/services/network';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreLogger } from '@core/singletons/logger';
import { CoreMath } from '@core/singletons/math';
import { makeSingleton } from '@core/singletons/singletons';
import { asyncInstance } from '@core/utils/async-instance';
import { untilCalm } from '@core/utils/calm';
import { allPromises, ignoreErrors, promiseWorks, timeoutPromise } from '@core/utils/promises';
import { APP_SCHEMA, CRON_TABLE_NAME, type CronRow } from './database/cron';
import { openAppTable } from './database/open-app-table';

/** The longest delay of a timer, 24 days: a longer one would end at once. */
const MAX_DELAY = 2 ** 31 - 1;

/** A job that runs again and again. */
export interface CronHandler {
    /** Unique; the time of the last run is kept under it. */
    name: string;

    /** Runs once, for all accounts when there is no site id. The second argument tells whether the run was forced. */
    execute?(siteId?: string, force?: boolean): Promise<void> | void;

    /** Milliseconds between two runs. */
    getInterval?(): number;

    /** Whether it sends the user's work. By default, yes. */
    isSync?(): boolean;

    /** Whether it runs when the user synchronises a site. By default, like every job that sends work. */
    canManualSync?(): boolean;
}

interface Job {
    handler: CronHandler;

    /** Whether the job goes on: it waits for its next run, or runs now. */
    running: boolean;

    timeout?: ReturnType<typeof setTimeout>;

    /** Runs in progress. */
    executions: number;
}

/** Runs the periodic jobs of all features, each at its own interval, while the device is online. */
@Injectable({ providedIn: 'root' })
export class CoreCronDelegateService {
    static readonly DEFAULT_INTERVAL = 3_600_000;
    static readonly MIN_INTERVAL = 300_000;

    /** A run that takes longer counts as finished. */
    static readonly MAX_TIME_PROCESS = 120_000;

    private readonly logger = CoreLogger.getInstance('CoreCronDelegate');
    private readonly jobs = new Map<string, Job>();
    private readonly table = asyncInstance<CoreDatabaseTable<CronRow>>();

    async initializeDatabase(): Promise<void> {
        this.table.setInstance(await openAppTable<CronRow>(APP_SCHEMA, CRON_TABLE_NAME));
    }

    /** Starts the job. Of two with the same name the first stays. */
    register(handler: CronHandler): void {
        if (!handler?.name) {
            return;
        }

        if (this.jobs.has(handler.name)) {
            this.logger.debug(`Job '${handler.name}' is already registered.`);

            return;
        }

        this.logger.debug(`Register job '${handler.name}'.`);
        this.jobs.set(handler.name, { handler, running: false, executions: 0 });
        this.startHandler(handler.name);
    }

    startHandler(name: string): void {
        const job = this.jobs.get(name);

        if (!job || job.running) {
            this.logger.debug(`Cannot start job '${name}': ${job ? 'it is already running' : 'it is invalid'}.`);

            return;
        }

        job.running = true;
        void this.scheduleNextExecution(name);
    }

    stopHandler(name: string): void {
        const job = this.jobs.get(name);

        if (!job?.running) {
            this.logger.debug(`Cannot stop job '${name}': ${job ? 'it is not running' : 'it is invalid'}.`);

            return;
        }

        job.running = false;
        clearTimer(job);
    }

    /** Starts again the jobs that stopped for lack of a connection, or of Wi-Fi. */
    startNetworkHandlers(): void {
        // There is no job that doesn't need the site.
        this.jobs.forEach((_, name) => this.startHandler(name));
    }

    /** Without a delay in milliseconds the job runs one interval after its last run, or now when that time is past. */
    async scheduleNextExecution(name: string, delay?: number): Promise<void> {
        const job = this.jobs.get(name);

        if (!job) {
            return;
        }

        // Jobs are registered during the start. Whatever is due would run before the account is known, and before its first page.
        await ignoreErrors(ApplicationInit.donePromise);
        await untilCalm();
        const nextDelay = delay || (await this.getDelay(name));

        // A run in progress schedules the next one when it ends.
        if (!job.running || job.timeout || job.executions) {
            return;
        }

        this.logger.debug(`Schedule job '${name}' in ${nextDelay} ms.`);

        job.timeout = setTimeout(
            () => {
                clearTimer(job);
                void ignoreErrors(this.checkAndExecuteHandler(name));
            },
            Math.min(nextDelay, MAX_DELAY),
        );
    }

    /** Runs the job if it may run now, and goes on with its chain of runs. */
    async checkAndExecuteHandler(name: string, force = false, siteId?: string): Promise<void> {
        const job = this.getJob(name);

        if (!job.running) {
            return;
        }

        if (!CoreNetwork.isOnline()) {
            this.stopHandler(name);

            throw new CoreNetworkError();
        }
        if (!force && this.isSync(job.handler) && (await this.isWaitingForWifi())) {
            this.stopHandler(name);

            return;
        }

        let nextDelay: number | undefined;
        job.executions++;

        try {
            await this.executeHandler(name, force, siteId);

            if (!(await promiseWorks(this.setHandlerLastExecutionTime(name, Date.now())))) {
                // The disk is full. The job has done its work all the same, and isn't due again at once.
                nextDelay = this.getHandlerInterval(name);
            }
        } catch (error) {
            // No time was stored, so the job would be due again at once.
            nextDelay = CoreCronDelegateService.MIN_INTERVAL;

            throw error;
        } finally {
            job.executions--;

            if (nextDelay && !CoreNetwork.isOnline()) {
                // The connection broke off: the job goes on as soon as there is one again, not after the pause.
                this.stopHandler(name);
            } else {
                void this.scheduleNextExecution(name, nextDelay);
            }
        }
    }

    async executeHandler(name: string, force?: boolean, siteId?: string): Promise<void> {
        const { handler } = this.getJob(name);
        this.logger.debug(`Executing handler: ${name}`);

        const run = async () => handler.execute?.(siteId, force);

        try {
            await timeoutPromise(run(), CoreCronDelegateService.MAX_TIME_PROCESS);
        } catch (error) {
            if (!(error as { timeout?: boolean } | undefined)?.timeout) {
                throw error;
            }

            this.logger.debug(`Job '${name}' took too long and counts as finished.`);
        }
    }

    /** Runs the job now, in place of its next timed run. */
    async forceCronHandlerExecution(name: string, siteId?: string): Promise<void> {
        const job = this.getJob(name);

        job.running = true;
        clearTimer(job);

        await this.checkAndExecuteHandler(name, true, siteId);
    }

    /** Sends all the user's work. Rejects with the first failure once every job has ended. */
    forceSyncExecution(siteId?: string): Promise<void> {
        const names = [...this.jobs.keys()].filter(name => this.isHandlerManualSync(name));

        return allPromises(names.map(name => this.forceCronHandlerExecution(name, siteId)));
    }

    /** Whether the user has chosen to synchronise only on Wi-Fi, and the device isn't on one. */
    async isWaitingForWifi(): Promise<boolean> {
        return (
            CoreNetwork.isNetworkAccessLimited() &&
            !!(await CoreConfig.get(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0))
        );
    }

    hasManualSyncHandlers(): boolean {
        return [...this.jobs.keys()].some(name => this.isHandlerManualSync(name));
    }

    isHandlerManualSync(name: string): boolean {
        const handler = this.jobs.get(name)?.handler;

        return !!handler && (handler.canManualSync?.() ?? this.isSync(handler));
    }

    getHandlerInterval(name: string): number {
        const interval = this.jobs.get(name)?.handler.getInterval?.();

        return interval
            ? Math.max(CoreCronDelegateService.MIN_INTERVAL, interval)
            : CoreCronDelegateService.DEFAULT_INTERVAL;
    }

    getHandlerLastExecutionId(name: string): string {
        return `last_execution_${name}`;
    }

    /** Resolves with 0 when the job never ran. */
    async getHandlerLastExecutionTime(name: string): Promise<number> {
        try {
            const { value } = await this.table.getOneByPrimaryKey({ id: this.getHandlerLastExecutionId(name) });

            return Number(value) || 0;
        } catch {
            return 0;
        }
    }

    async setHandlerLastExecutionTime(name: string, time: number): Promise<void> {
        await this.table.insert({ id: this.getHandlerLastExecutionId(name), value: time });
    }

    private isSync(handler: CronHandler): boolean {
        return handler.isSync?.() ?? true;
    }

    private getJob(name: string): Job {
        const job = this.jobs.get(name);

        if (!job) {
            throw new CoreError(`There is no job '${name}'.`);
        }

        return job;
    }

    private async getDelay(name: string): Promise<number> {
        const interval = this.getHandlerInterval(name);
        const nextTime = (await this.getHandlerLastExecutionTime(name)) + interval;

        // A clock that was set back doesn't stop the job for longer than its interval.
        return CoreMath.clamp(nextTime - Date.now(), 0, interval);
    }
}

export const CoreCronDelegate = makeSingleton(CoreCronDelegateService);

function clearTimer(job: Job): void {
    clearTimeout(job.timeout);
    job.timeout = undefined;
}
