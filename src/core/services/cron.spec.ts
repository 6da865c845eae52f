/*
 * Runs jobs through the cron service on a fake clock and compares the minutes at which they ran.
 * Each test gets a new service but the databases are opened only once, so a job needs a new name
 * to count as never run. Time moves through `pass`, and the connection changes through the fields
 * of `network`. Most expected minutes are the last run plus the interval, which is 10 minutes
 * unless a job asks for another.
 */
import { ApplicationInitStatus } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useApp } from '../../testing/unit/app';
import { finishDueWork, openDatabases } from '../../testing/unit/databases';
import { CoreConfig } from './config';
import { CoreCronDelegateService, type CronHandler } from './cron';
import { CoreNetworkService } from './network';

const MINUTE = 60_000;
const { DEFAULT_INTERVAL, MAX_TIME_PROCESS, MIN_INTERVAL } = CoreCronDelegateService;

describe('periodic jobs', () => {
    const network = {
        online: true,
        limited: false,
        // Reads the field at each call, so a test can cut the connection during a run.
        isOnline: () => network.online,
        isNetworkAccessLimited: () => network.limited,
    };
    useApp([
        { provide: CoreNetworkService, useValue: network },
        { provide: ApplicationInitStatus, useExisting: CoreApplicationInitStatus },
    ]);

    const pass = async (time: number): Promise<void> => {
        // Scheduling awaits promises and a database read before it sets a timer. Without this the
        // clock would move while there is no timer yet.
        await finishDueWork();
        await vi.advanceTimersByTimeAsync(time);
        // Lets the runs that have just begun store their time and set their next timer.
        await finishDueWork();
    };

    let cron: CoreCronDelegateService;
    let count = 0;

    const start = async (): Promise<CoreCronDelegateService> => {
        // Made by hand, so that a second call gives a service without jobs that reads the same
        // stored times, as after a restart.
        const service = new CoreCronDelegateService();
        await service.initializeDatabase();

        return service;
    };

    /** A job that notes the minutes at which it runs. */
    const makeJob = (options: Partial<CronHandler> = {}): CronHandler & { minutes: number[] } => {
        const startTime = Date.now();
        const minutes: number[] = [];

        return {
            name: `job${++count}`,
            getInterval: () => 10 * MINUTE,
            ...options,
            minutes,
            // Stands after the spread, so it wraps an `execute` from the options. The minute is
            // noted first, so runs that fail or never end count too.
            execute: (siteId, force) => {
                minutes.push((Date.now() - startTime) / MINUTE);

                return options.execute?.(siteId, force);
            },
        };
    };

    beforeAll(openDatabases);

    beforeEach(async () => {
        cron = await start();
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
        network.online = true;
    });

    afterEach(() => {
        vi.useRealTimers();
    });

    it('run at once when they never ran, then at their interval', async () => {
        const job = makeJob();
        const impostor = makeJob({ name: job.name });
        cron.register(job);
        cron.register(impostor);
        // The job has been running since `register`, so this must not add a second chain of runs.
        cron.startHandler(job.name);

        await pass(9 * MINUTE);
        expect(job.minutes).toEqual([0]);

        await pass(MINUTE);
        await pass(10 * MINUTE);
        expect(job.minutes).toEqual([0, 10, 20]);
        expect(impostor.minutes).toEqual([]);
    });

    it('wait until the app has started', async () => {
        const { instance } = ApplicationInit;
        const { donePromise } = instance;
        const start = new CorePromisedValue<void>();
        // Scheduling awaits this promise. The original is put back at the end, because the other
        // tests depend on it.
        Object.assign(instance, { donePromise: start });
        const job = makeJob();
        cron.register(job);

        await pass(MINUTE);
        expect(job.minutes).toEqual([]);
        start.resolve();
        await pass(0);
        expect(job.minutes).toEqual([1]);
        Object.assign(instance, { donePromise });
    });

    it('keep their rhythm when the app starts again', async () => {
        const [recent, overdue, future] = [makeJob(), makeJob(), makeJob()];
        await cron.setHandlerLastExecutionTime(recent.name, Date.now());
        await cron.setHandlerLastExecutionTime(overdue.name, Date.now() - 10 * MINUTE - 1);
        await cron.setHandlerLastExecutionTime(future.name, Date.now() + 1000 * MINUTE);

        const restarted = await start();
        [recent, overdue, future].forEach(job => restarted.register(job));
        await pass(0);
        // Recent is due in 10 minutes. Overdue was due 1 ms ago, which is clamped to 0. Future
        // would be due in 1010 minutes, as if the clock had been set back, and is clamped to 10.
        expect([recent.minutes, overdue.minutes, future.minutes]).toEqual([[], [0], []]);

        await pass(10 * MINUTE);
        expect([recent.minutes, overdue.minutes, future.minutes]).toEqual([[10], [0, 10], [10]]);
    });

    // 0 counts as no interval, 1000 ms is raised to the minimum of 300,000, and two hours stay as
    // they are.
    it.each([
        [undefined, DEFAULT_INTERVAL],
        [0, DEFAULT_INTERVAL],
        [1000, MIN_INTERVAL],
        [2 * DEFAULT_INTERVAL, 2 * DEFAULT_INTERVAL],
    ])('that ask for an interval of %s get %s', (wanted, interval) => {
        const job = makeJob({ getInterval: wanted === undefined ? undefined : () => wanted });
        cron.register(job);

        expect(cron.getHandlerInterval(job.name)).toBe(interval);
    });

    it('have done their work also when the disk is too full to note it', async () => {
        const job = makeJob();
        vi.spyOn(cron, 'setHandlerLastExecutionTime').mockRejectedValue(new Error('Full'));
        cron.register(job);
        await pass(0);

        await expect(cron.forceCronHandlerExecution(job.name)).resolves.toBeUndefined();
        // With no time stored, the job would be due again at once. The service uses the whole
        // interval as the delay instead, so the forced run at 0 is followed by one at 10.
        await pass(10 * MINUTE);
        expect(job.minutes).toEqual([0, 0, 10]);
    });

    it('can have an interval of months', async () => {
        // 60 days are 5,184,000,000 ms, more than the 2,147,483,647 that a timer can hold. Without
        // the cap it would end at once, and the job would run again within the minute.
        const job = makeJob({ getInterval: () => 60 * 24 * 60 * MINUTE });
        cron.register(job);
        await pass(MINUTE);

        expect(job.minutes).toEqual([0]);
    });

    it('that fail are tried again after a pause', async () => {
        const job = makeJob({
            execute: async () => {
                throw new Error('The site refuses');
            },
        });
        cron.register(job);

        await pass(MIN_INTERVAL - 1);
        expect(job.minutes).toEqual([0]);

        await pass(1);
        expect(job.minutes).toEqual([0, MIN_INTERVAL / MINUTE]);
        // A failed run stores no time, so only the pause of 5 minutes keeps the job from starting
        // again at once.
        await expect(cron.getHandlerLastExecutionTime(job.name)).resolves.toBe(0);
    });

    it('that never end count as done after a while', async () => {
        const job = makeJob({ execute: () => new Promise(() => undefined) });
        cron.register(job);

        await pass(MAX_TIME_PROCESS);
        await expect(cron.getHandlerLastExecutionTime(job.name)).resolves.toBeGreaterThan(0);

        // The first run was given up after 2 minutes and that moment was stored, so the second is
        // due at minute 12.
        await pass(10 * MINUTE);
        expect(job.minutes).toHaveLength(2);
    });

    it('wait for a connection', async () => {
        const job = makeJob();
        network.online = false;
        cron.register(job);
        // The first timer finds no connection and stops the job, so no timer is left.
        await pass(100 * MINUTE);
        expect(job.minutes).toEqual([]);

        network.online = true;
        cron.startNetworkHandlers();
        await pass(5 * MINUTE);
        // The job is already running, so its next run stays at 100 + 10 = 110.
        cron.startNetworkHandlers();
        await pass(5 * MINUTE);
        expect(job.minutes).toEqual([100, 110]);
    });

    it('wait for Wi-Fi if they send work and the user has chosen so', async () => {
        // A job without `isSync` counts as sending work, so only the first has to wait.
        const [sync, other] = [makeJob(), makeJob({ isSync: () => false })];
        vi.spyOn(CoreConfig.instance, 'get').mockImplementation(async name =>
            name === CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI ? 1 : 0,
        );
        network.limited = true;
        [sync, other].forEach(job => cron.register(job));
        await pass(5 * MINUTE);
        expect([sync.minutes, other.minutes]).toEqual([[], [0]]);

        network.limited = false;
        cron.startNetworkHandlers();
        await pass(0);
        expect(sync.minutes).toEqual([5]);
        vi.mocked(CoreConfig.instance.get).mockRestore();
    });

    it('run again with the next connection when theirs broke off', async () => {
        const job = makeJob({
            execute: async () => {
                if (job.minutes.length === 1) {
                    network.online = false;
                    throw new Error('No answer');
                }
            },
        });
        cron.register(job);
        await pass(MINUTE);

        network.online = true;
        cron.startNetworkHandlers();
        await pass(0);
        // The lost connection stopped the job in place of the 5-minute pause, so it runs at minute
        // 1 and not at 5.
        expect(job.minutes).toEqual([0, 1]);
    });

    it('can be forced, in place of their next run', async () => {
        const execute = vi.fn();
        const job = makeJob({ execute });
        cron.register(job);
        await pass(5 * MINUTE);

        cron.stopHandler(job.name);
        await pass(10 * MINUTE);
        // Sets the stopped job running again. The run at 15 is stored, so the next is due at 25.
        await cron.forceCronHandlerExecution(job.name, 'site');
        await pass(9 * MINUTE);
        expect(job.minutes).toEqual([0, 15]);
        expect(execute.mock.calls).toEqual([
            [undefined, false],
            ['site', true],
        ]);

        await pass(MINUTE);
        expect(job.minutes).toEqual([0, 15, 25]);

        await expect(cron.forceCronHandlerExecution('unknown')).rejects.toThrow();
        network.online = false;
        await expect(cron.forceCronHandlerExecution(job.name)).rejects.toMatchObject({ name: 'CoreNetworkError' });
    });

    it('run together when the user synchronises a site', async () => {
        expect(cron.hasManualSyncHandlers()).toBe(false);

        const fails = async (): Promise<never> => {
            throw new Error('first failure');
        };
        // `canManualSync` decides where it is given, otherwise `isSync`, which is true by default.
        // That leaves badge, failing and notes.
        const jobs = {
            refresh: makeJob({ isSync: () => false }),
            badge: makeJob({ isSync: () => false, canManualSync: () => true }),
            failing: makeJob({ execute: fails }),
            notes: makeJob({ isSync: () => true }),
            hidden: makeJob({ canManualSync: () => false }),
        };
        Object.values(jobs).forEach(job => {
            cron.register(job);
            // Stopped before a timer is set, so the minutes found below come from the forced runs.
            cron.stopHandler(job.name);
        });
        expect(cron.hasManualSyncHandlers()).toBe(true);

        await expect(cron.forceSyncExecution('site')).rejects.toThrow('first failure');
        expect(Object.entries(jobs).flatMap(([name, { minutes }]) => (minutes.length ? name : []))).toEqual([
            'badge',
            'failing',
            'notes',
        ]);
    });
});
