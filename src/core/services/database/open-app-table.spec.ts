/*
 * Takes one table through three openings in a row: missing, then at version 1, then already at
 * version 2. Each step builds on the rows and the version that the step before has left.
 */
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { useApp } from '../../../testing/unit/app';
import { openAppTable } from './open-app-table';

useApp();

it('gives the records of the newest version of a table, whether it was missing, old or up to date', async () => {
    await CoreConfig.initialize();
    await CoreApp.initializeDatabase();

    const tables = [{ name: 'birds', columns: [{ name: 'id', primaryKey: true }, { name: 'song' }] }];
    const first = await openAppTable<{ id: number; song: string }>({ name: 'Birds', version: 1, tables }, 'birds');
    expect(await first.getMany()).toEqual([]);
    await first.insert({ id: 1, song: 'old' });

    const newer = {
        name: 'Birds',
        version: 2,
        tables,
        migrate: async () => void (await CoreApp.getDB().updateRecords('birds', { song: 'new' })),
    };
    // Only the migration turns 'old' into 'new', so records read before it would fail here.
    expect(await (await openAppTable(newer, 'birds')).getMany()).toEqual([{ id: 1, song: 'new' }]);
    expect(await (await openAppTable(newer, 'birds')).getMany()).toEqual([{ id: 1, song: 'new' }]);
});
