import { buildCreateTableSql, type TableSchema } from '@core/classes/database/table-schema';
import type { SiteSchema } from '@core/services/sites/schemas';
import type { AssignOfflineGradeRow, AssignOfflineSubmissionRow } from '../types';

export const SUBMISSIONS_TABLE = 'addon_mod_assign_submissions';
export const SUBMISSIONS_GRADES_TABLE = 'addon_mod_assign_submissions_grading';

/** One for each attempt. Once names are revealed, the id that has hidden a student may be that of somebody else. */
const GRADES: TableSchema = {
    name: SUBMISSIONS_GRADES_TABLE,
    columns: [
        { name: 'assignid', type: 'INTEGER' },
        { name: 'userid', type: 'INTEGER' },
        { name: 'courseid', type: 'INTEGER' },
        { name: 'grade', type: 'REAL' },
        { name: 'attemptnumber', type: 'INTEGER' },
        { name: 'addattempt', type: 'INTEGER' },
        { name: 'workflowstate', type: 'TEXT' },
        { name: 'applytoall', type: 'INTEGER' },
        { name: 'outcomes', type: 'TEXT' },
        { name: 'plugindata', type: 'TEXT' },
        { name: 'onlinegradeddate', type: 'INTEGER' },
        { name: 'onlinesubmissiondate', type: 'INTEGER' },
        { name: 'isblind', type: 'INTEGER' },
        { name: 'seen', type: 'TEXT' },
        { name: 'began', type: 'TEXT' },
        { name: 'timemodified', type: 'INTEGER' },
    ],
    primaryKeys: ['assignid', 'userid', 'isblind', 'attemptnumber'],
};

/** Submissions and grades that wait to be sent: of each, one for each assignment and user. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModAssignOfflineProvider',
    version: 6,
    tables: [
        {
            name: SUBMISSIONS_TABLE,
            columns: [
                { name: 'assignid', type: 'INTEGER' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'plugindata', type: 'TEXT' },
                { name: 'onlinetimemodified', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'submitted', type: 'INTEGER' },
                { name: 'submissionstatement', type: 'INTEGER' },
            ],
            primaryKeys: ['assignid', 'userid'],
        },
        GRADES,
    ],
    /** Gives the grades their new key. */
    async migrate(database) {
        const name = `${GRADES.name}_new`;
        const columns = GRADES.columns.map(column => column.name).join();

        await database.addColumn(GRADES.name, 'isblind', 'INTEGER');
        await database.executeBatch([
            buildCreateTableSql({ ...GRADES, name }),
            `INSERT INTO ${name} (${columns}) SELECT ${columns} FROM ${GRADES.name}`,
            `DROP TABLE ${GRADES.name}`,
            `ALTER TABLE ${name} RENAME TO ${GRADES.name}`,
        ]);
    },
};

/** With the data of the plug-ins in JSON. */
export type StoredSubmission = Omit<AssignOfflineSubmissionRow, 'plugindata'> & { plugindata: string };

/** With the outcomes, the data of the plug-ins and what the form began with in JSON. */
export type StoredGrade = Omit<AssignOfflineGradeRow, 'began' | 'outcomes' | 'plugindata'> & {
    outcomes: string;
    plugindata: string;
    began?: string | null;

    /** The newer work on the site that the teacher was asked about, if they decided to send the grade in spite of it. */
    seen?: string | null;
};
