/*
 * Describes the tables in which a site's database keeps xAPI results and states that wait to be
 * sent, and the ids of what was already taken. `CoreXAPIOfflineProvider` writes a row and its id
 * in one batch, and skips the row when the id is known. Times are in milliseconds.
 */
import type { SiteSchema } from '@core/services/sites/schemas';
import { XAPI_STATEMENTS, XAPI_STATES } from '../../waiting-rows';

/** What was kept already: pages in frames can hand over the same thing twice. */
export const KNOWN_TABLE_NAME = 'core_xapi_known';

/**
 * Results get a new `id` each, so several can wait for one activity. States are keyed by
 * component, item and state, which lets `INSERT OR REPLACE` put a newer state in place of the
 * older one. Ids are inserted into the last table by position, so its columns must stay two, in
 * this order.
 */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreXAPIOfflineProvider',
    version: 1,
    tables: [
        {
            name: XAPI_STATEMENTS.table,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                { name: 'contextid', type: 'INTEGER', notNull: true },
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'statements', type: 'TEXT', notNull: true },
                { name: 'timecreated', type: 'INTEGER', notNull: true },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'instanceid', type: 'INTEGER' },
                { name: 'extra', type: 'TEXT' },
            ],
        },
        {
            name: XAPI_STATES.table,
            columns: [
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'itemid', type: 'INTEGER', notNull: true },
                { name: 'stateid', type: 'TEXT', notNull: true },
                { name: 'statedata', type: 'TEXT', notNull: true },
                { name: 'timemodified', type: 'INTEGER', notNull: true },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'instanceid', type: 'INTEGER' },
                { name: 'extra', type: 'TEXT' },
            ],
            primaryKeys: ['component', 'itemid', 'stateid'],
        },
        {
            name: KNOWN_TABLE_NAME,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'timecreated', type: 'INTEGER', notNull: true },
            ],
        },
    ],
};
