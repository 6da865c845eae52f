/*
 * Describes two tables that share the columns `component` and `attemptid`: one holds a state for a
 * question, the other the single values of its answer. Both keys begin with `component`, so equal
 * attempt ids of two components don't collide. `componentid` is in neither key and may be null.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

/**
 * Keyed down to the slot, so a question of an attempt has one state at most.
 */
export const QUESTION_TABLE_NAME = 'offline_question_state';
/**
 * The key ends with `name` and not with `questionslot`, so two questions of one attempt can't both
 * hold a row under the same name.
 */
export const QUESTION_ANSWERS_TABLE_NAME = 'offline_question_answer';

/** Answers that wait to be sent, and what the questions have come to with them. */
export const QUESTION_SITE_SCHEMA: SiteSchema = {
    name: 'CoreQuestionProvider',
    version: 1,
    tables: [
        {
            name: QUESTION_TABLE_NAME,
            columns: [
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'componentid', type: 'INTEGER' },
                { name: 'attemptid', type: 'INTEGER', notNull: true },
                { name: 'slot', type: 'INTEGER', notNull: true },
                { name: 'state', type: 'TEXT' },
            ],
            primaryKeys: ['component', 'attemptid', 'slot'],
        },
        {
            name: QUESTION_ANSWERS_TABLE_NAME,
            columns: [
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'componentid', type: 'INTEGER' },
                { name: 'attemptid', type: 'INTEGER', notNull: true },
                { name: 'userid', type: 'INTEGER' },
                { name: 'questionslot', type: 'INTEGER' },
                { name: 'name', type: 'TEXT', notNull: true },
                { name: 'value', type: 'TEXT' },
                { name: 'timemodified', type: 'INTEGER' },
            ],
            primaryKeys: ['component', 'attemptid', 'name'],
        },
    ],
};
