/*
 * Runs the sync provider against a simulated site, to check when sent work leads to a new download
 * of the activity and how its completion is renewed. The simulated update check reads `updates`
 * and `changedAt` at the moment it is asked, so a test sets these first and then calls
 * `prefetchAfterUpdate`. Downloads that were begun show in `notes.started`, a list the tests share
 * and empty themselves. Their order counts: the first test needs a module that has not been
 * downloaded yet.
 */
import { CoreFilepool } from '@core/services/filepool';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { CoreSites } from '@core/services/sites';
import { CoreCourse } from '../services/course';
import type { CourseModuleRecord } from '../services/types';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync';

describe('the copy of an activity after the user’s own work reached the site', () => {
    const { notes, server, setModules, setSections, enter } = useCourse();
    const sync = new CoreCourseActivitySyncBaseProvider('NotesSync');
    let updates: string[];
    /** When the site has noted them, in seconds. */
    let changedAt = Infinity;
    let module: CourseModuleRecord;
    let siteId: string;

    beforeAll(async () => {
        server.functions['core_course_check_updates'] = parameters => {
            // Strictly later: with `changedAt` 100, a question since 100 gets nothing and one
            // since 99 gets the names. Infinity is later than any time asked about, so `updates`
            // is then reported in full.
            const names = changedAt > Number(parameters['tocheck[0][since]']) ? updates : [];

            return {
                instances: [{ id: 1, contextlevel: 'module', updates: names.map(name => ({ name })) }],
                warnings: [],
            };
        };
        siteId = await enter();
        [module] = await setModules(1);
    });

    test('One that is not on the device is left there', async () => {
        updates = ['answers'];

        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID)).toBe(false);
        expect(notes.started).toEqual([]);
    });

    // One kind that is left to the user is enough to stop the download: "introfiles" ends in
    // "files", and "timersuser" matches the third row's own pattern. Its g flag changes nothing,
    // as `search` starts from the beginning for each name.
    test.each([
        { changed: ['answers'], pattern: undefined, isDownloaded: true },
        { changed: ['answers', 'introfiles'], pattern: undefined, isDownloaded: false },
        { changed: ['answers', 'timersuser'], pattern: /files$|^timers/g, isDownloaded: false },
        { changed: [], pattern: undefined, isDownloaded: false },
    ])('With changes of $changed it is downloaded again: $isDownloaded', async ({ changed, pattern, isDownloaded }) => {
        await notes.prefetch(module, COURSE_ID);
        notes.started.length = 0;
        updates = changed;

        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID, pattern)).toBe(isDownloaded);
        expect(notes.started).toEqual(isDownloaded ? [1] : []);
    });

    // A change noted at or just before the download time is found by the second question, which
    // goes back by `SITE_TIME_TOLERANCE`. There one name that isn't left to the user is enough for
    // a download, so "answers" with "introfiles" gives true here and false in the table above. At
    // -2 the change is within the tolerance, at -60 outside.
    test.each([
        { changed: ['answers'], delay: 0, isDownloaded: true },
        { changed: ['answers', 'introfiles'], delay: 0, isDownloaded: true },
        // The app took the site's time for a later one.
        { changed: ['answers'], delay: -2, isDownloaded: true },
        { changed: ['introfiles'], delay: 0, isDownloaded: false },
        { changed: ['answers'], delay: -60, isDownloaded: false },
    ])('Changes of $changed that the site notes $delay s after a download: $isDownloaded', async change => {
        await notes.prefetch(module, COURSE_ID);
        notes.started.length = 0;
        const { downloadTime } = await CoreFilepool.getPackageData(siteId, notes.component, 1);
        [updates, changedAt] = [change.changed, downloadTime! + change.delay];

        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID)).toBe(change.isDownloaded);
        changedAt = Infinity;
    });

    test('Work that comes while a download is reading the activity is fetched after it', async () => {
        let finish = (): void => undefined;
        notes.started.length = 0;
        notes.run = () => new Promise<void>(resolve => (finish = resolve));
        const download = notes.prefetch(module, COURSE_ID);
        await vi.waitFor(() => expect(notes.started).toEqual([1]));
        updates = ['answers'];

        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID)).toBe(false);
        expect(notes.started).toEqual([1]);

        // Set back before the first download ends, or the retry would wait for a promise that
        // nobody resolves.
        notes.run = async () => undefined;
        finish();
        await download;
        // The retry hangs on the end of the ongoing download and no caller awaits it, so it is
        // polled for.
        await vi.waitFor(() => expect(notes.started).toEqual([1, 1]));
    });

    test('An activity that the work has completed is complete everywhere, without a connection too', async () => {
        class Sync extends CoreCourseActivitySyncBaseProvider {
            readonly finish = () =>
                this.afterSync({ syncId: 1, instanceId: 1, courseId: COURSE_ID }, CoreSites.getCurrentSiteId());
        }
        const setState = (state: number) =>
            setSections({
                ...{ id: 1, name: 'Week 1', summary: '', summaryformat: 1 },
                modules: [{ ...module, completiondata: { state } } as CourseModuleRecord],
            });
        const getStates = async () => [
            (await CoreCourse.getModule(1, COURSE_ID, undefined, true)).completiondata?.state,
            CoreCourse.getSectionsModules(
                await CoreCourse.getSections(COURSE_ID, false, true, { omitExpires: true }),
            )[0].completiondata?.state,
        ];
        server.functions['core_course_get_course_module_by_instance'] = () => ({ cm: { id: 1, course: COURSE_ID } });
        await setState(0);
        await CoreCourse.invalidateModule(1);
        await CoreCourse.getModule(1, COURSE_ID);
        expect(await getStates()).toEqual([0, 0]);

        vi.spyOn(server.functions, 'core_course_get_contents').mockReturnValue([
            { id: 1, modules: [{ ...module, completiondata: { state: 1 } }] },
        ]);
        await new Sync('NotesSync').finish();
        // `afterSync` doesn't wait for the renewed completion, so both states are polled until
        // they have gone from 0 to 1.
        await expect.poll(getStates).toEqual([1, 1]);
    });

    test('Another account’s activity is not downloaded into this one', async () => {
        updates = ['answers'];
        notes.started.length = 0;

        // The explicit undefined keeps the default pattern. The site is compared first, before any
        // question about updates.
        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID, undefined, 'another-site')).toBe(false);
        expect(notes.started).toEqual([]);
    });
});
