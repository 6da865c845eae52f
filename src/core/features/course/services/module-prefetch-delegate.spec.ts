import { CoreConstants } from '@core/constants';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents } from '@core/singletons/events';
import { CoreCourse } from './course';
import { CoreCourseModulePrefetchDelegate, type PrefetchProgress } from './module-prefetch-delegate';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import type { CourseModuleRecord } from './types';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADABLE, NOT_DOWNLOADED, OUTDATED } = CoreConstants;

describe('downloads of modules', () => {
    const { notes, server, network, setModules, enter } = useCourse();
    let siteId: string;

    const store = async (status: string, ...ids: number[]): Promise<void> => {
        for (const id of ids) {
            await CoreFilepool.storePackageStatus(siteId, status, notes.component, id);
        }
    };
    const getStatus = async (id: number): Promise<string> => CoreFilepool.getPackageStatus(siteId, notes.component, id);
    const goOffline = () => vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
    const getSentChecks = () =>
        network.requests.filter(({ body }) => body['wsfunction'] === 'core_course_check_updates');

    /** Has the site tell what changed, by course module id. */
    const setUpdates = (updates: Record<number, string[]>, warnings: object[] = []): void => {
        server.functions['core_course_check_updates'] = parameters => ({
            instances: Object.entries(parameters)
                .filter(([name]) => /^tocheck\[\d+\]\[id\]$/.test(name))
                .map(([, id]) => ({
                    id: Number(id),
                    contextlevel: 'module',
                    updates: (updates[Number(id)] ?? []).map(name => ({ name })),
                })),
            warnings,
        });
    };

    beforeAll(async () => {
        siteId = await enter();
    });

    beforeEach(async () => {
        vi.restoreAllMocks();
        CoreCourseModulePrefetchDelegate.clearStatusCache();
        await CoreFilepool.clearAllPackagesStatus(siteId);
        await CoreSites.getCurrentSite()?.invalidateWsCache();
        network.requests = [];
        notes.started.length = 0;
        notes.run = async () => undefined;
        setUpdates({});
    });

    describe('status', () => {
        test.each([
            { statuses: [], expected: NOT_DOWNLOADABLE, total: 0 },
            { statuses: [DOWNLOADED, OUTDATED, NOT_DOWNLOADED], expected: NOT_DOWNLOADED, total: 3 },
            { statuses: [DOWNLOADED, OUTDATED], expected: OUTDATED, total: 2 },
            { statuses: [DOWNLOADED, DOWNLOADED], expected: DOWNLOADED, total: 2 },
        ])('A list with $statuses is $expected', async ({ statuses, expected, total }) => {
            const modules = await setModules(...statuses.map((_, index) => index + 1));
            for (const [index, status] of statuses.entries()) {
                await store(status, index + 1);
            }
            const unknown = { id: 99, name: '', modname: 'unknown' } as CourseModuleRecord;

            const summary = await CoreCourseModulePrefetchDelegate.getModulesStatus([...modules, unknown], COURSE_ID);

            expect(summary).toMatchObject({ status: expected, total });
        });

        test('A new file on the site makes a module outdated, also without a connection; a new setting does not', async () => {
            const modules = await setModules(1, 2, 3);
            await store(DOWNLOADED, 1, 2, 3);
            CoreCourseModulePrefetchDelegate.clearStatusCache();
            setUpdates({ 1: ['configuration', 'contentfiles'], 2: ['configuration'], 3: ['introfiles'] }, [
                { warningcode: 'missingcallback', itemid: 3 },
            ]);

            const summary = await CoreCourseModulePrefetchDelegate.getModulesStatus(modules, COURSE_ID);

            expect(summary[OUTDATED].map(({ id }) => id)).toEqual([1]);
            expect(summary[DOWNLOADED].map(({ id }) => id)).toEqual([2, 3]);
            expect(await getStatus(1)).toBe(OUTDATED);
        });

        test('A module that the site’s check can’t judge is outdated until it is downloaded again', async () => {
            const modules = await setModules(1, 3);
            await store(DOWNLOADED, 1, 3);
            CoreCourseModulePrefetchDelegate.clearStatusCache();
            setUpdates({});
            vi.spyOn(CoreCourseModulePrefetchDelegate.instance, 'canModuleUseCheckUpdates').mockImplementation(
                async ({ id }) => id !== 3,
            );
            const getOutdated = async (): Promise<number[]> => {
                const summary = await CoreCourseModulePrefetchDelegate.getModulesStatus(modules, COURSE_ID);

                return summary[OUTDATED].map(({ id }) => id);
            };

            expect(await getOutdated()).toEqual([3]);
            expect(await getStatus(3)).toBe(DOWNLOADED);
            await notes.prefetch(modules[1], COURSE_ID);
            expect(await getOutdated()).toEqual([]);
        });

        test('A download that the end of the app cut short goes on by itself, once', async () => {
            const [module] = await setModules(4);
            await store(DOWNLOADING, 4);
            CoreCourseModulePrefetchDelegate.clearStatusCache();
            let finish = (): void => undefined;
            notes.run = () => new Promise<void>(resolve => (finish = resolve));

            const ask = () => CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID);
            expect([await ask(), await ask()]).toEqual([DOWNLOADING, DOWNLOADING]);
            await vi.waitFor(() => expect(notes.started).toEqual([4]));
            expect(await ask()).toBe(DOWNLOADING);
            finish();

            await vi.waitFor(async () => expect(await ask()).toBe(DOWNLOADED));
            expect(notes.started).toEqual([4]);
        });

        test('So do those of the modules that nobody looks at', async () => {
            const modules = await setModules(7, 8, 9);
            await store(DOWNLOADING, 8);
            await store(OUTDATED, 9);

            await CoreCourseModulePrefetchDelegate.resumeDownloads(modules);

            await vi.waitFor(async () => expect(await getStatus(8)).toBe(DOWNLOADED));
            expect(notes.started).toEqual([8]);
        });

        test('Sections hear of a new status once, and only of the account in use', async () => {
            const [module] = await setModules(5);
            const heard: unknown[] = [];
            const listener = CoreEvents.on(CoreEvents.SECTION_STATUS_CHANGED, data => heard.push(data));
            await CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID, false, false, 1);

            const data = { component: notes.component, componentId: 5, status: DOWNLOADED };
            CoreEvents.trigger(CoreEvents.PACKAGE_STATUS_CHANGED, { ...data }, 'another-site');
            expect(await CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID)).toBe(NOT_DOWNLOADED);

            await store(DOWNLOADED, 5);
            CoreEvents.trigger(CoreEvents.PACKAGE_STATUS_CHANGED, { ...data }, siteId);
            listener.off();

            expect(await CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID)).toBe(DOWNLOADED);
            expect(heard).toEqual([{ courseId: COURSE_ID, sectionId: 1, siteId }]);
        });

        test('A site that switches a type off has no downloads of it', async () => {
            const [module] = await setModules(6);
            const site = CoreSites.getCurrentSite()!;
            vi.spyOn(site, 'isFeatureDisabled').mockImplementation(name => name === 'CoreCourseModuleDelegate_Notes');
            await CoreCourseModulePrefetchDelegate.updateHandlers();

            expect(await CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID)).toBe(NOT_DOWNLOADABLE);

            vi.restoreAllMocks();
            await CoreCourseModulePrefetchDelegate.updateHandlers();
        });
    });

    describe('changes on the site', () => {
        test('The site is asked about ten modules at a time, in the order of their ids', async () => {
            const ids = Array.from({ length: 23 }, (_, index) => 100 - index);
            const modules = await setModules(...ids);
            await store(DOWNLOADED, ...ids);

            const [updates, same] = await Promise.all([
                CoreCourseModulePrefetchDelegate.getCourseUpdates(modules, COURSE_ID),
                CoreCourseModulePrefetchDelegate.getCourseUpdates(modules, COURSE_ID),
            ]);

            const asked = getSentChecks().map(({ body }) =>
                Object.entries(body).flatMap(([name, id]) => (name.endsWith('[id]') ? [Number(id)] : [])),
            );
            expect(asked.map(({ length }) => length).sort()).toEqual([10, 10, 3]);
            expect(asked.flat().sort((a, b) => a - b)).toEqual([...ids].reverse());
            expect(Object.keys(updates)).toHaveLength(23);
            expect(same).toBe(updates);
        });

        test('Without a connection the last answer holds, but not for what was downloaded after it', async () => {
            const modules = await setModules(1, 2);
            await store(DOWNLOADED, 1, 2);
            setUpdates({ 1: ['contentfiles'], 2: ['contentfiles'] });
            goOffline();
            expect(await CoreCourseModulePrefetchDelegate.getCourseUpdates(modules, 8)).toEqual({});

            vi.restoreAllMocks();
            await CoreCourseModulePrefetchDelegate.getCourseUpdates(modules, COURSE_ID);
            await store(DOWNLOADING, 2);
            await store(DOWNLOADED, 2);
            // The whole course was read before the check.
            const readTime = CoreTimeUtils.timestamp() - 5;
            await CoreFilepool.updatePackageDownloadTime(siteId, notes.component, 2, readTime);
            goOffline();

            const updates = await CoreCourseModulePrefetchDelegate.getCourseUpdates(modules, COURSE_ID);
            expect(Object.keys(updates)).toEqual(['1']);
        });
    });

    test('What the site tells of an older copy doesn’t count for the one that came meanwhile', async () => {
        const [module] = await setModules(1);
        const clock = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now');
        clock.mockReturnValue(1_000_000_000);
        await notes.prefetch(module, COURSE_ID);
        setUpdates({ 1: ['contentfiles'] });
        const updates = await CoreCourseModulePrefetchDelegate.getCourseUpdates([module], COURSE_ID);

        clock.mockReturnValue(1_000_005_000);
        await notes.prefetch(module, COURSE_ID);

        const ask = () => CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID, updates, true);
        expect([await ask(), await getStatus(1)]).toEqual([DOWNLOADED, DOWNLOADED]);
    });

    describe('many at once', () => {
        test('All are downloaded but the one that fails, and whoever joins hears how far it is', async () => {
            const modules = await setModules(1, 2, 3, 4, 5);
            const progress: PrefetchProgress[] = [];
            const late: PrefetchProgress[] = [];
            notes.run = async ({ id }) => {
                if (id === 2) {
                    throw new Error('No space left');
                }
            };

            const first = CoreCourseModulePrefetchDelegate.prefetchModules('week', modules, COURSE_ID, state =>
                progress.push(state),
            );
            const second = CoreCourseModulePrefetchDelegate.prefetchModules('week', [], COURSE_ID, state =>
                late.push(state),
            );
            expect(CoreCourseModulePrefetchDelegate.isBeingDownloaded('week')).toBe(true);

            await expect(first).rejects.toThrow('No space left');
            await expect(second).rejects.toThrow('No space left');
            expect(CoreCourseModulePrefetchDelegate.isBeingDownloaded('week')).toBe(false);
            expect(progress.map(({ count }) => count)).toEqual([0, 1, 2, 3, 4]);
            expect(late).toEqual(progress);
            expect(await Promise.all([1, 2, 3, 4, 5].map(getStatus))).toEqual([
                DOWNLOADED,
                NOT_DOWNLOADED,
                DOWNLOADED,
                DOWNLOADED,
                DOWNLOADED,
            ]);
        });
    });

    test('Removing the files of a module that is hidden now leaves no trace of a download', async () => {
        const [module] = await setModules(1);
        await store(DOWNLOADED, 1);

        await CoreCourseModulePrefetchDelegate.removeModuleFiles({ ...module, uservisible: false }, COURSE_ID);

        expect(await getStatus(1)).toBe(NOT_DOWNLOADED);
        expect(await CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID)).toBe(NOT_DOWNLOADED);
    });

    test('A download for another account stores the filters of that account', async () => {
        const [module] = await setModules(1);
        const otherId = await enter('bo');
        const read = vi.spyOn(CoreFilterHelper.instance, 'getFilters');

        await notes.prefetchPackage(module, COURSE_ID, async () => undefined, siteId);

        expect(read.mock.calls.map(([, , , site]) => site)).toEqual([siteId]);
        expect(await getStatus(1)).toBe(DOWNLOADED);
        expect(await CoreFilepool.getPackageStatus(otherId, notes.component, 1)).toBe(NOT_DOWNLOADED);
        await enter();
    });

    test('Without a connection, links find a download by its own id too', async () => {
        server.functions['core_course_get_course_module_by_instance'] = () => ({ cm: { id: 1, course: COURSE_ID } });
        const [module] = await setModules(1);
        await notes.prefetch({ ...module, instance: 31 }, COURSE_ID);
        goOffline();

        const place = await CoreCourse.getModuleBasicInfoByInstance(31, 'notes');
        expect(place).toMatchObject({ id: 1, course: COURSE_ID });
    });

    test('A refreshed download that fails leaves the older copy in force', async () => {
        const [module] = await setModules(1);
        await notes.prefetch(module, COURSE_ID);
        notes.run = () => Promise.reject(new Error('Cut off'));

        await expect(notes.prefetch(module, COURSE_ID)).rejects.toThrow('Cut off');

        expect(await getStatus(1)).toBe(DOWNLOADED);
    });
});
