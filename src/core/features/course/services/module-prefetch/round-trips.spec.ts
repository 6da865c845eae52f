/*
 * Checks that the number of database calls behind a course's status doesn't grow with its modules.
 * Each measurement stores finished downloads, restarts the app and counts the calls of a single
 * `getModulesStatus`; a small and a large course are then compared.
 */
import { CoreConstants } from '@core/constants';
import { SQLiteDBMock } from '@core/features/emulator/classes/sqlitedb';
import { PACKAGES_TABLE_NAME } from '@core/services/database/filepool';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { openDatabases } from '../../../../../testing/unit/databases';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';

describe('the status of a long course', () => {
    const { app, notes, setModules, enter, start } = useCourse();

    /** Counts the calls of the database that a downloaded course's first status takes after the app's start. */
    const countCalls = async (count: number): Promise<number> => {
        await enter();
        const ids = Array.from({ length: count }, (_, index) => index + 1);
        // Ids run from 1 to `count`, the same that `setModules` gets below, so each module finds
        // its row.
        const rows = ids.map(id => ({
            id: CoreFilepool.getPackageId(notes.component, id),
            component: notes.component,
            componentId: id,
            status: CoreConstants.DOWNLOADED,
            downloadTime: 1,
        }));
        await CoreSites.getCurrentSite()?.getDb().insertRecords(PACKAGES_TABLE_NAME, rows);

        await app.restart();
        await openDatabases();
        start();
        await enter();
        const modules = await setModules(...ids);

        // Spied on only now, so that the setup's own calls aren't counted.
        const spies = [vi.spyOn(SQLiteDBMock.prototype, 'execute'), vi.spyOn(SQLiteDBMock.prototype, 'executeBatch')];
        const summary = await CoreCourseModulePrefetchDelegate.getModulesStatus(modules, COURSE_ID);
        const calls = spies.reduce((sum, { mock }) => sum + mock.calls.length, 0);
        // After the sum, and before the next measurement, which would otherwise add to these
        // calls.
        vi.restoreAllMocks();
        expect(summary[CoreConstants.DOWNLOADED]).toHaveLength(count);

        return calls;
    };

    test('500 modules take no more calls of the database than 20', async () => {
        const few = await countCalls(20);
        const many = await countCalls(500);

        // Zero would mean that the spies missed the calls, and the limit below would prove
        // nothing. With one call per module, 20 would allow fewer than 30, and 500 would fail.
        expect(few).toBeGreaterThan(0);
        // Answers of the site that are written meanwhile take some calls too.
        expect(many).toBeLessThan(few + 10);
    });
});
