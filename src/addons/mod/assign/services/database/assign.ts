import type { SiteSchema } from '@core/services/sites/schemas';
import type { AssignOfflineGradeRow, AssignOfflineSubmissionRow } from '../types';

export const SUBMISSIONS_TABLE = 'addon_mod_assign_submissions';
export const SUBMISSIONS_GRADES_TABLE = 'addon_mod_assign_submissions_grading';

/** Submissions and grades that wait to be sent: of each, one for each assignment and user. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModAssignOfflineProvider',
    version: 2,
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
        {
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
                { name: 'isblind', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
            ],
            primaryKeys: ['assignid', 'userid'],
        },
    ],
};

/** With the data of the plug-ins in JSON. */
export type StoredSubmission = Omit<AssignOfflineSubmissionRow, 'plugindata'> & { plugindata: string };

/** With the outcomes and the data of the plug-ins in JSON. */
export type StoredGrade = Omit<AssignOfflineGradeRow, 'outcomes' | 'plugindata'> & {
    outcomes: string;
    plugindata: string;
};
