/*
 * Keeps, in the database of each site, which libraries are installed, what they require, which
 * contents there are and which libraries each content uses. A library is written in two steps:
 * saveLibraryData stores the row as incomplete, and saveLibraryDependencies adds the links and
 * then the real patch number. A content is written by saveContentData, and its usage rows follow
 * by saveLibraryUsage, which loadContentDependencies reads back for the page. Links between the
 * tables are row ids, while callers name libraries by machine name, major and minor version.
 */
import { CoreError } from '@core/classes/errors/error';
import type { SqlStatement } from '@core/native/database';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';
import {
    CONTENT_TABLE_NAME,
    CONTENTS_LIBRARIES_TABLE_NAME,
    LIBRARIES_TABLE_NAME,
    LIBRARY_DEPENDENCIES_TABLE_NAME,
} from '../services/database/h5p';
import { libraryToString } from './library-names';
import type {
    H5PDependencyLists,
    H5PDependencyMap,
    H5PDependencyType,
    H5PLibraryReference,
    H5PLoadedLibrary,
    H5PPackageLibrary,
} from './types';

/**
 * A library as the database has it. toLibrary parses the JSON columns and gives the names that the
 * rest of the code uses.
 */
export interface H5PLibraryRow {
    id: number;
    machinename: string;
    title: string;
    majorversion: number;
    minorversion: number;
    patchversion: number;
    fullscreen: number;

    // Lists and records in JSON.
    preloadedjs: string;
    preloadedcss: string;
    droplibrarycss: string;
    semantics: string;
    addto: string | null;
}

/**
 * A content as the database has it. The folder name identifies it across downloads: saving the
 * same folder again replaces the row, and the id may change.
 */
export interface H5PContentRow {
    id: number;

    /** The author's words and choices, in JSON. */
    jsoncontent: string;
    mainlibraryid: number;
    foldername: string;
    fileurl: string;

    /** What the package says of itself, in JSON. */
    metadata: string;
    timecreated: number;
}

/** The patch of a library whose files or rows are not all there: any other is newer. */
export const INCOMPLETE = -1;

/**
 * Links the type stored in a dependency row to the list of a library that holds such dependencies.
 * loadLibrary goes from type to list, saveLibraryDependencies walks all three, and "satisfies"
 * stops the build when a type has no list.
 */
export const DEPENDENCY_LISTS = {
    dynamic: 'dynamicDependencies',
    preloaded: 'preloadedDependencies',
    editor: 'editorDependencies',
} as const satisfies Record<H5PDependencyType, keyof H5PDependencyLists>;

/** The rows that tell which libraries and contents are on the device. */
export class CoreH5PFramework {
    /** Resolves with nothing when that version isn't there. */
    async getLibraryByData(
        { machineName, majorVersion, minorVersion }: H5PLibraryReference,
        siteId: string,
    ): Promise<H5PLibraryRow | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const version = { machinename: machineName, majorversion: majorVersion, minorversion: minorVersion };

        return (await db.getRecords<H5PLibraryRow>(LIBRARIES_TABLE_NAME, version))[0];
    }

    /**
     * Gives the library with its direct dependencies only. These are bare references, so whoever
     * needs the whole tree has to load each of them in turn. An incomplete library is returned
     * too, with INCOMPLETE as its patch.
     */
    async loadLibrary(reference: H5PLibraryReference, siteId: string): Promise<H5PLoadedLibrary> {
        const row = await this.getLibraryByData(reference, siteId);
        if (!row) {
            throw new CoreError(Translate.instant('core.h5p.missinglibrary', { $a: libraryToString(reference) }));
        }

        const db = await CoreSites.getSiteDb(siteId);
        const library = toLibrary(row);
        // The columns are those of the required library, so id and machinename in these rows are
        // never those of the library being loaded. The order by id keeps the lists the same from
        // one call to the next.
        const dependencies = await db.getRecordsSql<H5PLibraryRow & { dependencytype: H5PDependencyType }>(
            `SELECT required.*, needs.dependencytype FROM ${LIBRARY_DEPENDENCIES_TABLE_NAME} needs
            JOIN ${LIBRARIES_TABLE_NAME} required ON required.id = needs.requiredlibraryid
            WHERE needs.libraryid = ? ORDER BY required.id`,
            [row.id],
        );
        for (const dependency of dependencies) {
            library[DEPENDENCY_LISTS[dependency.dependencytype]].push(toReference(dependency));
        }

        return library;
    }

    /** Libraries that add themselves to texts of others, in their newest version. */
    async loadAddons(siteId: string): Promise<H5PLoadedLibrary[]> {
        const db = await CoreSites.getSiteDb(siteId);
        // Row values compare the major version first, then the minor one, as numbers: (1, 10) is
        // above (1, 9), and (2, 0) above both. The inner query doesn't ask for addto, so an old
        // version that was an addon is left out once a newer one exists that isn't.
        const rows = await db.getRecordsSql<H5PLibraryRow>(
            `SELECT * FROM ${LIBRARIES_TABLE_NAME} addon WHERE addto IS NOT NULL AND NOT EXISTS (
                SELECT 1 FROM ${LIBRARIES_TABLE_NAME} newer WHERE newer.machinename = addon.machinename
                AND (newer.majorversion, newer.minorversion) > (addon.majorversion, addon.minorversion)
            )`,
        );

        // Reads each row once more, because only loadLibrary fills in the dependencies.
        return Promise.all(rows.map(row => this.loadLibrary(toReference(row), siteId)));
    }

    /** Stores a library; one of the same version keeps its id. It is complete once its dependencies are there. */
    async saveLibraryData(library: H5PPackageLibrary, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const stored = await this.getLibraryByData(library, siteId);

        // The old id is passed on since dependency and usage rows point to it. Of scripts and
        // styles only the paths are kept: [{ path: "a.js" }] becomes ["a.js"]. addto stays null
        // for a library that is no addon, which is what loadAddons filters by.
        await db.insertRecord(LIBRARIES_TABLE_NAME, {
            ...(stored && { id: stored.id }),
            machinename: library.machineName,
            title: String(library.title),
            majorversion: library.majorVersion,
            minorversion: library.minorVersion,
            patchversion: INCOMPLETE,
            fullscreen: Number(!!library.fullscreen),
            preloadedjs: JSON.stringify(library.preloadedJs?.map(({ path }) => path) ?? []),
            preloadedcss: JSON.stringify(library.preloadedCss?.map(({ path }) => path) ?? []),
            droplibrarycss: JSON.stringify(library.dropLibraryCss?.map(({ machineName }) => machineName) ?? []),
            semantics: JSON.stringify(library.semantics ?? []),
            addto: library.addTo ? JSON.stringify(library.addTo) : null,
        });
    }

    /**
     * Changes nothing but the patch number. The id and the rows that point to it stay, until
     * saveLibraryDependencies writes a real patch again.
     */
    async markAsIncomplete({ id }: H5PLibraryRow, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.updateRecords(LIBRARIES_TABLE_NAME, { patchversion: INCOMPLETE }, { id });
    }

    /**
     * Call it after saveLibraryData, for this library and for those it requires: both ends of a
     * link are ids, and a required library without a row gets no link.
     */
    async saveLibraryDependencies(library: H5PPackageLibrary, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const { id = 0 } = (await this.getLibraryByData(library, siteId)) ?? {};
        const types = Object.keys(DEPENDENCY_LISTS) as H5PDependencyType[];
        // The ids are looked up beforehand, because the batch below takes finished statements.
        const rows = await Promise.all(
            types.flatMap(type =>
                (library[DEPENDENCY_LISTS[type]] ?? []).map(async dependency => ({
                    type,
                    required: await this.getLibraryByData(dependency, siteId),
                })),
            ),
        );

        // The old links go first, so that a dependency which the new patch has given up doesn't
        // linger. The patch number comes last, since it declares the library complete.
        await db.executeBatch([
            [`DELETE FROM ${LIBRARY_DEPENDENCIES_TABLE_NAME} WHERE libraryid = ?`, [id]],
            ...rows.flatMap(({ type, required }): SqlStatement[] =>
                // What only the editor needs may be missing.
                required
                    ? [
                          [
                              `INSERT OR REPLACE INTO ${LIBRARY_DEPENDENCIES_TABLE_NAME} VALUES (?, ?, ?)`,
                              [id, required.id, type],
                          ],
                      ]
                    : [],
            ),
            [`UPDATE ${LIBRARIES_TABLE_NAME} SET patchversion = ? WHERE id = ?`, [library.patchVersion, id]],
        ]);
    }

    /** Folders of the contents that use a library. */
    async getFoldersWithLibrary({ id }: H5PLibraryRow, siteId: string): Promise<string[]> {
        // Several usage rows can lead to one folder; DISTINCT names it once.
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecordsSql<Pick<H5PContentRow, 'foldername'>>(
            `SELECT DISTINCT foldername FROM ${CONTENT_TABLE_NAME} content
            JOIN ${CONTENTS_LIBRARIES_TABLE_NAME} used ON used.h5pid = content.id WHERE used.libraryid = ?`,
            [id],
        );

        return rows.map(({ foldername }) => foldername);
    }

    /** Stores a content in place of an older one of its folder. Resolves with its id. */
    async saveContentData(content: Omit<H5PContentRow, 'id' | 'timecreated'>, siteId: string): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        // Takes the usage rows of the older content along. The new one has none until
        // saveLibraryUsage is called with the id returned here.
        await this.deleteContentData(content.foldername, siteId);

        return site.getDb().insertRecord(CONTENT_TABLE_NAME, { ...content, timecreated: site.clock.now() });
    }

    async getContentData(id: number, siteId: string): Promise<{ content: H5PContentRow; library: H5PLoadedLibrary }> {
        const db = await CoreSites.getSiteDb(siteId);
        const content = await db.getRecord<H5PContentRow>(CONTENT_TABLE_NAME, { id });
        // The content knows its main library by id, but loadLibrary searches by name and version,
        // so the row is read first to get these.
        const row = await db.getRecord<H5PLibraryRow>(LIBRARIES_TABLE_NAME, { id: content.mainlibraryid });

        return { content, library: await this.loadLibrary(toReference(row), siteId) };
    }

    async deleteContentData(folderName: string, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // Usage rows have to go first: their folder is found through the content's row, and
        // without that the inner query would match nothing and leave them behind.
        await db.executeBatch([
            [
                `DELETE FROM ${CONTENTS_LIBRARIES_TABLE_NAME}
                WHERE h5pid IN (SELECT id FROM ${CONTENT_TABLE_NAME} WHERE foldername = ?)`,
                [folderName],
            ],
            [`DELETE FROM ${CONTENT_TABLE_NAME} WHERE foldername = ?`, [folderName]],
        ]);
    }

    /** Remembers which libraries a content uses. */
    async saveLibraryUsage(contentId: number, dependencies: H5PDependencyMap, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const used = Object.values(dependencies);
        // Names of libraries whose styles another library in use replaces. If one lists
        // "H5P.Example" in dropLibraryCss, the row of H5P.Example gets dropcss 1, and
        // loadContentDependencies then reports hasStyles as false.
        const dropped = new Set(used.flatMap(({ library }) => library.dropLibraryCss));

        // Replaces the whole set, so a library that the content no longer uses doesn't stay on its
        // page.
        await db.executeBatch([
            [`DELETE FROM ${CONTENTS_LIBRARIES_TABLE_NAME} WHERE h5pid = ?`, [contentId]],
            ...used.map(({ library, type, weight }): SqlStatement => [
                `INSERT OR REPLACE INTO ${CONTENTS_LIBRARIES_TABLE_NAME} VALUES (?, ?, ?, ?, ?)`,
                [contentId, library.libraryId, type, Number(dropped.has(library.machineName)), weight],
            ]),
        ]);
    }

    /** The libraries that a content's page loads, in their order. */
    async loadContentDependencies(
        contentId: number,
        siteId: string,
    ): Promise<{ library: H5PLoadedLibrary; hasStyles: boolean }[]> {
        // Lower weights come first. Only preloaded libraries are taken, and their dependency lists
        // stay empty, as the rows go through toLibrary and not through loadLibrary.
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecordsSql<H5PLibraryRow & { dropcss: number }>(
            `SELECT library.*, used.dropcss FROM ${CONTENTS_LIBRARIES_TABLE_NAME} used
            JOIN ${LIBRARIES_TABLE_NAME} library ON library.id = used.libraryid
            WHERE used.h5pid = ? AND used.dependencytype = 'preloaded' ORDER BY used.weight`,
            [contentId],
        );

        return rows.map(row => ({ library: toLibrary(row), hasStyles: !row.dropcss }));
    }
}

const toReference = ({ machinename, majorversion, minorversion }: H5PLibraryRow): H5PLibraryReference => ({
    machineName: machinename,
    majorVersion: majorversion,
    minorVersion: minorversion,
});

/**
 * Leaves the three dependency lists empty, as new arrays for each call, because loadLibrary pushes
 * into them.
 */
function toLibrary(row: H5PLibraryRow): H5PLoadedLibrary {
    // A null column is read as the JSON "null", and the "??" turns that into the fallback: addto
    // null gives undefined, which marks a library that is no addon.
    const parse = <Value>(json: string | null, fallback: Value): Value =>
        CoreTextUtils.parseJSON<Value>(json || 'null', fallback) ?? fallback;

    return {
        ...toReference(row),
        libraryId: row.id,
        title: row.title,
        patchVersion: row.patchversion,
        fullscreen: row.fullscreen,
        preloadedJs: parse(row.preloadedjs, []),
        preloadedCss: parse(row.preloadedcss, []),
        dropLibraryCss: parse(row.droplibrarycss, []),
        semantics: parse(row.semantics, undefined),
        addTo: parse(row.addto, undefined),
        preloadedDependencies: [],
        dynamicDependencies: [],
        editorDependencies: [],
    };
}
