/*
 * Describes the tables that hold what is known of unpacked H5P packages, and cleans stored
 * addresses when the schema is migrated. Contents and libraries have numbers of their own; two
 * further tables link them, one from library to library and one from content to library. The table
 * names are constants, so that the schema and the queries on its tables agree.
 */
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { SiteSchema } from '@core/services/sites/schemas';
import { withoutCredentials } from '@core/services/utils/url/file-scripts';

export const LIBRARIES_TABLE_NAME = 'h5p_libraries';
export const LIBRARY_DEPENDENCIES_TABLE_NAME = 'h5p_library_dependencies';
export const CONTENT_TABLE_NAME = 'h5p_content';
export const CONTENTS_LIBRARIES_TABLE_NAME = 'h5p_contents_libraries';

/**
 * The unique keys carry the rules. A library has one row for its name, major and minor version;
 * the patch is not part of the key, so 1.0.2 and 1.0.10 can't stand side by side. A content has
 * one row for its folder name. In the linking tables the type of the dependency belongs to the
 * key, so the same pair may appear once for each type.
 */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreH5PProvider',
    version: 3,
    migrate: removeCredentials,
    tables: [
        {
            name: LIBRARIES_TABLE_NAME,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                { name: 'machinename', type: 'TEXT', notNull: true },
                { name: 'title', type: 'TEXT', notNull: true },
                { name: 'majorversion', type: 'INTEGER', notNull: true },
                { name: 'minorversion', type: 'INTEGER', notNull: true },
                { name: 'patchversion', type: 'INTEGER', notNull: true },
                { name: 'fullscreen', type: 'INTEGER', notNull: true },
                { name: 'preloadedjs', type: 'TEXT' },
                { name: 'preloadedcss', type: 'TEXT' },
                { name: 'droplibrarycss', type: 'TEXT' },
                { name: 'semantics', type: 'TEXT' },
                { name: 'addto', type: 'TEXT' },
            ],
            uniqueKeys: [['machinename', 'majorversion', 'minorversion']],
        },
        {
            name: LIBRARY_DEPENDENCIES_TABLE_NAME,
            columns: [
                { name: 'libraryid', type: 'INTEGER', notNull: true },
                { name: 'requiredlibraryid', type: 'INTEGER', notNull: true },
                { name: 'dependencytype', type: 'TEXT', notNull: true },
            ],
            primaryKeys: ['libraryid', 'requiredlibraryid', 'dependencytype'],
        },
        {
            name: CONTENT_TABLE_NAME,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                { name: 'jsoncontent', type: 'TEXT', notNull: true },
                { name: 'mainlibraryid', type: 'INTEGER', notNull: true },
                { name: 'foldername', type: 'TEXT', notNull: true },
                { name: 'fileurl', type: 'TEXT', notNull: true },
                { name: 'metadata', type: 'TEXT', notNull: true },
                { name: 'timecreated', type: 'INTEGER', notNull: true },
            ],
            uniqueKeys: [['foldername']],
        },
        {
            name: CONTENTS_LIBRARIES_TABLE_NAME,
            columns: [
                { name: 'h5pid', type: 'INTEGER', notNull: true },
                { name: 'libraryid', type: 'INTEGER', notNull: true },
                { name: 'dependencytype', type: 'TEXT', notNull: true },
                { name: 'dropcss', type: 'INTEGER', notNull: true },
                { name: 'weight', type: 'INTEGER', notNull: true },
            ],
            primaryKeys: ['h5pid', 'libraryid', 'dependencytype'],
        },
    ],
};

/** Addresses held the user's token or access key once. */
async function removeCredentials(database: SQLiteDB): Promise<void> {
    // Reads the whole table, as the new address is worked out here and not in SQL. An empty table
    // gives an empty batch.
    const rows = await database.getAllRecords<{ id: number; fileurl: string }>(CONTENT_TABLE_NAME);

    // Rows are found by their number, which the update leaves alone. The address is bound as a
    // parameter, so quotes in it can't break the statement.
    await database.executeBatch(
        rows.map(({ id, fileurl }) => [
            `UPDATE ${CONTENT_TABLE_NAME} SET fileurl = ? WHERE id = ?`,
            [withoutCredentials(fileurl), id],
        ]),
    );
}
