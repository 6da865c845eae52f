import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { type ActivityInstance, CoreCourseActivityServiceBase } from './activity-service';

interface TableRecord extends ActivityInstance {
    entries: number;
}

/** The site's functions name this type in two ways. */
class Tables extends CoreCourseActivityServiceBase<TableRecord> {
    constructor() {
        super({ modName: 'data', itemName: 'database', component: 'Tables' });
    }

    async countFields(id: number): Promise<number> {
        const { fields } = await this.read<{ fields: unknown[] }>(
            'mod_data_get_fields',
            { databaseid: id },
            { cacheKey: this.getCacheKey('fields', id) },
        );

        return fields.length;
    }

    protected override invalidateDetails({ id }: TableRecord, siteId: string): Promise<unknown> {
        return this.invalidate(this.getCacheKey('fields', id), siteId);
    }
}

describe('the service of a type of activity', () => {
    const { server, enter } = useCourse();
    const tables = new Tables();
    let records: Partial<TableRecord>[];
    let fields: object[];
    let views: object[];

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_data_get_databases_by_courses: () => ({ databases: records, warnings: [] }),
            mod_data_get_fields: () => ({ fields }),
            mod_data_view_database: ({ databaseid }: Record<string, string>) => {
                views.push({ databaseid });

                return { status: true, warnings: [] };
            },
        });
        await enter();
    });

    beforeEach(async () => {
        records = [
            { id: 5, coursemodule: 50, name: 'Birds' },
            { id: 6, coursemodule: 60, name: 'Trees' },
        ];
        fields = [{}, {}];
        views = [];
        await tables.invalidateContent(60, COURSE_ID);
    });

    test('finds an activity of a course', async () => {
        expect(await tables.getActivity(COURSE_ID, 60)).toMatchObject({ name: 'Trees' });
        expect(await tables.getActivityByField(COURSE_ID, 'id', '5')).toMatchObject({ name: 'Birds' });
        await expect(tables.getActivity(COURSE_ID, 6)).rejects.toThrow();
    });

    test('forgets all that is known of an activity', async () => {
        expect([await tables.getActivity(COURSE_ID, 60), await tables.countFields(6)]).toMatchObject([records[1], 2]);

        records = [{ id: 6, coursemodule: 60, name: 'Shrubs' }];
        fields = [{}];
        expect([(await tables.getActivity(COURSE_ID, 60)).name, await tables.countFields(6)]).toEqual(['Trees', 2]);

        await tables.invalidateContent(60, COURSE_ID);
        expect([(await tables.getActivity(COURSE_ID, 60)).name, await tables.countFields(6)]).toEqual(['Shrubs', 1]);
    });

    test('finds an activity that is newer than what is stored', async () => {
        await tables.getActivity(COURSE_ID, 60);
        records.push({ id: 7, coursemodule: 70, name: 'Fungi' });
        expect(await tables.getActivity(COURSE_ID, 70)).toMatchObject({ name: 'Fungi' });
    });

    test('asks again after a site in trouble has answered anything', async () => {
        const answer = server.functions['mod_data_get_databases_by_courses'];
        server.functions['mod_data_get_databases_by_courses'] = () => [];
        await expect(tables.getActivity(COURSE_ID + 1, 60)).rejects.toThrow();

        server.functions['mod_data_get_databases_by_courses'] = answer;
        expect(await tables.getActivity(COURSE_ID + 1, 60)).toMatchObject({ name: 'Trees' });

        const read = vi.spyOn(server.functions, 'mod_data_get_fields').mockReturnValue([]);
        await expect(tables.countFields(8)).rejects.toThrow();
        read.mockRestore();
        expect(await tables.countFields(8)).toBe(2);
    });

    test('tells the site that the activity was seen', async () => {
        await tables.logView(5);
        expect(views).toEqual([{ databaseid: '5' }]);
    });
});
