/*
 * Defines the two tables that hold comments in a site's database until they are sent or deleted
 * there, with the types of their rows. Both tables repeat the columns of a `CommentItem`, so a row
 * alone tells which thing it concerns.
 */
import type { SiteSchema } from '@core/services/sites/schemas';
import type { CommentItem } from '../types';

export const COMMENTS_TABLE = 'core_comments_waiting';

/** Had room for one comment on each thing. */
const OLD_COMMENTS_TABLE = 'core_comments_offline_comments';

/**
 * The comment's own id is the key here, so a comment can wait for its deletion only once.
 */
export const COMMENTS_DELETED_TABLE = 'core_comments_deleted_offline_comments';

/**
 * The names must stay equal to the members of `CommentItem`, because the row types below take them
 * from there.
 */
const ITEM_COLUMNS = [
    { name: 'contextlevel', type: 'TEXT' },
    { name: 'instanceid', type: 'INTEGER' },
    { name: 'component', type: 'TEXT' },
    { name: 'itemid', type: 'INTEGER' },
    { name: 'area', type: 'TEXT' },
] as const;

/** Comments that wait to be sent, and those that wait to be deleted. */
export const COMMENTS_OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'CoreCommentsOfflineProvider',
    version: 2,
    tables: [
        {
            name: COMMENTS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                ...ITEM_COLUMNS,
                { name: 'content', type: 'TEXT' },
                { name: 'lastmodified', type: 'INTEGER' },
            ],
        },
        {
            name: COMMENTS_DELETED_TABLE,
            columns: [
                { name: 'commentid', type: 'INTEGER', primaryKey: true },
                ...ITEM_COLUMNS,
                { name: 'deleted', type: 'INTEGER' },
            ],
        },
    ],
    migrate: db => db.migrateTable(OLD_COMMENTS_TABLE, COMMENTS_TABLE),
};

/**
 * Several rows may concern the same thing, as only `id` is unique.
 */
export type OfflineCommentRow = CommentItem & {
    /**
     * Numbered by the device, unlike the id that the site gives the comment later.
     */
    id: number;

    /** As the user has typed it. */
    content: string;

    /** Seconds. */
    lastmodified: number;
};

export type DeletedOfflineCommentRow = CommentItem & {
    commentid: number;

    /** Seconds. */
    deleted: number;
};
