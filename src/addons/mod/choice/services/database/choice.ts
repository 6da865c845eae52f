/*
 * Defines the device's table for unsent answers and the shape of its rows. The key of choice and
 * user leaves room for one row per pair, so a newer answer has to replace the older one.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

export const RESPONSES_TABLE_NAME = 'addon_mod_choice_responses';

/** Answers that wait to be sent: the newest one of each choice and user. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModChoiceOfflineProvider',
    version: 1,
    tables: [
        {
            name: RESPONSES_TABLE_NAME,
            columns: [
                { name: 'choiceid', type: 'INTEGER' },
                { name: 'name', type: 'TEXT' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'userid', type: 'INTEGER' },
                { name: 'responses', type: 'TEXT' },
                { name: 'deleting', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
            ],
            primaryKeys: ['choiceid', 'userid'],
        },
    ],
};

export type ChoiceResponseRow = {
    choiceid: number;
    name: string;
    courseid: number;
    userid: number;

    /** A list in JSON. */
    responses: string;
    /**
     * 1 when `responses` names what to take away, 0 when it is the new answer.
     */
    deleting: number;
    timecreated: number;
};
