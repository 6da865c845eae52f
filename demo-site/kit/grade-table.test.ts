/*
 * Checks on two sites that each row with cells fills the full width of a student's grades table,
 * counting the leader cells that reach down from earlier rows.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { COURSES } from '../content/courses';
import { SITES } from '../server';
import { useSite } from '../testing';

type Row = Record<string, { colspan?: number; rowspan?: number }>;

for (const [key, courseid] of [
    ['college', COURSES.wetlands],
    ['school', COURSES.piano],
] as const) {
    const { call } = await useSite('student', SITES[key]);

    test(`the grades of the ${key} make a table without holes`, async () => {
        const { tables } = (await call('gradereport_user_get_grades_table', { courseid })) as unknown as {
            tables: { maxdepth: number; tabledata: Row[] }[];
        };
        const [{ maxdepth, tabledata }] = tables;
        /** How many rows each leader still reaches down. */
        let leaders: number[] = [];

        assert.ok(maxdepth > 2);

        for (const { leader, ...cells } of tabledata) {
            // A leader with rowspan 3 is entered as 3 in its own row, stands at 2 and 1 in the
            // next two, and is then dropped.
            leaders = leaders.map(rows => rows - 1).filter(rows => rows > 0);
            const width = Object.values(cells).reduce((sum, { colspan = 1 }) => sum + colspan, 0);

            if (leader) {
                leaders.push(leader.rowspan!);
            }
            // A row that holds nothing but a leader has no width of its own to check.
            if (width) {
                // Beside the names there are seven columns.
                assert.equal(leaders.length + width, maxdepth + 7, JSON.stringify(cells));
            }
        }

        // In the last row the longest leader must have exactly this row left; more would stick out
        // below the table.
        assert.equal(Math.max(...leaders), 1);
    });
}
