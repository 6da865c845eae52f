import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import type { CourseModuleRecord } from '../services/types';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync';

describe('the copy of an activity after the user’s own work reached the site', () => {
    const { notes, server, setModules, enter } = useCourse();
    const sync = new CoreCourseActivitySyncBaseProvider('NotesSync');
    let updates: string[];
    let module: CourseModuleRecord;

    beforeAll(async () => {
        server.functions['core_course_check_updates'] = () => ({
            instances: [{ id: 1, contextlevel: 'module', updates: updates.map(name => ({ name })) }],
            warnings: [],
        });
        await enter();
        [module] = await setModules(1);
    });

    test('One that is not on the device is left there', async () => {
        updates = ['answers'];

        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID)).toBe(false);
        expect(notes.started).toEqual([]);
    });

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

    test('Another account’s activity is not downloaded into this one', async () => {
        updates = ['answers'];
        notes.started.length = 0;

        expect(await sync.prefetchAfterUpdate(notes, module, COURSE_ID, undefined, 'another-site')).toBe(false);
        expect(notes.started).toEqual([]);
    });
});
