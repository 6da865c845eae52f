import { Injectable } from '@angular/core';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreConstants } from '@core/constants';
import type { FileSystemEntry } from '@core/native/file-system';
import {
    FolderFrames,
    type FramedPage,
    type FrameRecord,
    type OpenFrame,
    type StoredValue,
} from '@core/native/folder-frames';
import { PAGE_VALUES_TABLE_NAME, type PageValueRow } from '@core/services/database/framed-pages';
import { CoreFile } from '@core/services/file';
import { getPackageFolder } from '@core/services/filepool/packages';
import { CoreSites } from '@core/services/sites';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';

/** What answers the calls of a package's pages, such as those of a lesson that tells how far its learner got. */
export interface PageProgram {
    /** Of its file: `NAME.frame.ts`. */
    name: string;

    /** What it knows before the first page. */
    data?: unknown;

    /** The same, where it depends on what was saved before: also by an app that has ended while a package was open. */
    readData?(): Promise<unknown>;

    /** Whether the pages read no files while they stand still. Then nobody has to look for texts in their folder first. */
    isAsynchronous?: boolean;

    /** What its results belong to, such as the attempt. It comes back with each. */
    about?: unknown;
}

/** What a program has saved. */
export interface ProgramResult<Data = unknown, About = unknown> {
    /** The same result can come twice, when the app ended before it could confirm it. */
    id: string;
    siteId: string;
    about: About;
    data: Data;
}

interface Owner {
    siteId: string;
    folder: string;
    program?: string;
    about?: unknown;
}

type Change = Omit<PageValueRow, 'value'> & { value: string | null };

/**
 * Bytes that a package can keep in each of its storages, with the path of its folder for each text. The five million characters that
 * its pages are allowed fit in, whatever their language. Pages can get around the limit of their own scripts, but not around this one.
 */
const QUOTA = 16_000_000;

/** Milliseconds in which changes are gathered: some pages write dozens of texts at once. */
const WRITING_DELAY = 100;

/** Gives the pages of packages what they kept, and keeps what they save: for each account and each package apart. */
@Injectable({ providedIn: 'root' })
export class CoreFramedPagesProvider {
    private readonly keepers = new Map<string, (result: ProgramResult) => Promise<void>>();

    /** What lies in `sessionStorage`, by account and folder. It ends with the app or the session. */
    private readonly sessions = new Map<string, Map<string, Map<string, string>>>();

    /** Changes that are about to be written, by account. */
    private readonly waiting = new Map<string, { changes: Change[]; isWritten: Promise<void> }>();

    /** How often packages were removed from the device. */
    private removals = 0;

    initialize(): void {
        FolderFrames.setKeeper(record => this.keepRecord(record));
        CoreEvents.on(CoreEvents.LOGOUT, ({ siteId }) => this.sessions.delete(siteId ?? ''));
        const forget = (siteId?: string): unknown => {
            this.removals++;

            return siteId && this.forgetRemovedPackages(siteId).catch(() => undefined);
        };
        CoreEvents.on(
            CoreEvents.PACKAGE_STATUS_CHANGED,
            ({ status, siteId }) => status === CoreConstants.NOT_DOWNLOADED && forget(siteId),
        );
        CoreEvents.on(CoreEvents.SITE_STORAGE_DELETED, ({ siteId }) => forget(siteId));
        CoreEvents.on(CoreEvents.SITE_DELETED, ({ siteId }) => {
            if (FolderFrames.lastStorage?.startsWith(`${siteId}/`)) {
                void FolderFrames.emptyStorage().catch(() => undefined);
            }
        });
    }

    /** Names who keeps the results of a program. Frames wait for him, and what he rejects comes again. */
    registerProgram<Data, About>(name: string, keep: (result: ProgramResult<Data, About>) => Promise<void>): void {
        this.keepers.set(name, keep as (result: ProgramResult) => Promise<void>);
    }

    show(
        frame: HTMLIFrameElement,
        page: Omit<FramedPage, 'program' | 'owner' | 'readValues' | 'storage' | 'texts'>,
        program?: PageProgram,
    ): OpenFrame {
        const [, siteId, folder] = /\/sites\/([^/]+)\/(.+)$/.exec(decodeURIComponent(findOwnFolder(page))) ?? [];
        const owner: Owner = { siteId, folder, program: program?.name, about: program?.about };
        const { removals } = this;

        const opened = FolderFrames.show(frame, {
            ...page,
            program,
            texts: {
                offline: Translate.instant('core.networkerroriframemsg'),
                open: Translate.instant('core.viewembeddedcontent'),
                close: Translate.instant('core.close'),
            },
            ...(siteId && {
                owner: JSON.stringify(owner),
                storage: `${siteId}/${folder}`,
                readValues: () => this.readValues(siteId, folder),
            }),
        });

        return {
            loaded: opened.loaded,
            post: message => opened.post(message),
            close: async () => {
                await opened.close();
                if (siteId && removals !== this.removals) {
                    // Pages that were removed while they were open have saved once more.
                    await ignoreErrors(this.forgetRemovedPackages(siteId, folder));
                }
            },
        };
    }

    private async readValues(siteId: string, folder: string): Promise<StoredValue[]> {
        const database = await CoreSites.getSiteDb(siteId);
        const rows = await database.getRecords<PageValueRow>(PAGE_VALUES_TABLE_NAME, { folder });
        const session = this.sessions.get(siteId)?.get(folder) ?? [];

        return [
            ...rows.map(({ area, name, value }): StoredValue => [area, name, value]),
            ...Array.from(session, ([name, value]): StoredValue => ['session', name, value]),
        ];
    }

    private async keepRecord({ id, owner, value, data }: FrameRecord): Promise<void> {
        const { siteId, folder, program = '', about } = JSON.parse(owner) as Owner;
        if (!(await CoreSites.getSitesIds()).includes(siteId)) {
            // It went with its account.
            return;
        }
        if (value) {
            return this.keepValue(siteId, folder, value);
        }

        const keep = this.keepers.get(program);
        if (!keep) {
            throw new Error(`Nobody keeps the results of "${program}".`);
        }
        // Frames work outside of Angular's zone. Screens follow what is kept, and would not be drawn again there.
        await NgZone.run(() => keep({ id, siteId, about, data }));
    }

    private async keepValue(siteId: string, folder: string, [area, name, value]: StoredValue): Promise<void> {
        if (area !== 'session') {
            return this.write(siteId, { folder, area, name, value });
        }

        const folders = getOrAdd(this.sessions, siteId, () => new Map<string, Map<string, string>>());
        const values = getOrAdd(folders, folder, () => new Map<string, string>());
        if (value === null) {
            values.delete(name);
        } else if (countCharacters(new Map(values).set(name, value)) <= QUOTA) {
            values.set(name, value);
        }
    }

    private write(siteId: string, change: Change): Promise<void> {
        const { changes, isWritten } = getOrAdd(this.waiting, siteId, () => {
            const changes: Change[] = [];

            return {
                changes,
                isWritten: wait(WRITING_DELAY).then(async () => {
                    this.waiting.delete(siteId);
                    await writeChanges(await CoreSites.getSiteDb(siteId), changes);
                }),
            };
        });
        changes.push(change);

        return isWritten;
    }

    /**
     * What a package has kept goes with its files.
     *
     * @param leftFolder Of pages that have just been left: their last words may still be on their way.
     */
    private async forgetRemovedPackages(siteId: string, leftFolder?: string): Promise<void> {
        const database = await CoreSites.getSiteDb(siteId);
        const rows = await database.getRecordsSql<Pick<PageValueRow, 'folder'>>(
            `SELECT DISTINCT folder FROM ${PAGE_VALUES_TABLE_NAME}`,
        );
        const [lastSiteId, lastFolder] = FolderFrames.lastStorage?.split(/\/(.*)/) ?? [];
        const folders = new Set([
            ...rows.map(({ folder }) => folder),
            ...(this.sessions.get(siteId)?.keys() ?? []),
            ...(lastSiteId === siteId ? [lastFolder] : []),
            ...(leftFolder ? [leftFolder] : []),
        ]);

        for (const folder of folders) {
            const path = `${CoreFile.getSiteFolder(siteId)}/${folder}`;
            const entry = await ignoreErrors<FileSystemEntry>(
                CoreFile.getDir(path).catch(() => CoreFile.getFile(path)),
            );
            if (!entry || !(await hasFiles(entry))) {
                if (folder === leftFolder || FolderFrames.lastStorage === `${siteId}/${folder}`) {
                    await ignoreErrors(FolderFrames.emptyStorage());
                }
                await database.deleteRecords(PAGE_VALUES_TABLE_NAME, { folder });
                this.sessions.get(siteId)?.delete(folder);
            }
        }
    }
}

export const CoreFramedPages = makeSingleton(CoreFramedPagesProvider);

const INSERT_WITHIN_QUOTA = `INSERT OR REPLACE INTO ${PAGE_VALUES_TABLE_NAME} (folder, area, name, value)
    SELECT ?1, ?2, ?3, ?4 WHERE octet_length(?1 || ?3 || ?4) + (
        SELECT IFNULL(SUM(octet_length(folder) + octet_length(name) + octet_length(value)), 0)
        FROM ${PAGE_VALUES_TABLE_NAME} WHERE folder = ?1 AND area = ?2 AND name <> ?3
    ) <= ${QUOTA}`;

function writeChanges(database: SQLiteDB, changes: Change[]): Promise<unknown> {
    return database.executeBatch(
        changes.map(change => {
            const { folder, area, name, value } = change;
            if (value !== null) {
                return [INSERT_WITHIN_QUOTA, [folder, area, name, value]];
            }

            return [
                `DELETE FROM ${PAGE_VALUES_TABLE_NAME} WHERE folder = ? AND area = ? AND name = ?`,
                [folder, area, name],
            ];
        }),
    );
}

function countCharacters(values: Map<string, string>): number {
    return Array.from(values).reduce((sum, [name, value]) => sum + name.length + value.length, 0);
}

function getOrAdd<Value>(map: Map<string, Value>, key: string, make: () => Value): Value {
    const value = map.get(key) ?? make();
    map.set(key, value);

    return value;
}

/** Contents that share libraries lie in one folder, but what each keeps is its own. */
function findOwnFolder({ url, folder }: Pick<FramedPage, 'url' | 'folder'>): string {
    return getPackageFolder(url) ?? (folder ? url.slice(0, url.lastIndexOf('/')) : url);
}

/** Folders may outlive their files. A package can have thousands: its size would take long. */
async function hasFiles(entry: FileSystemEntry): Promise<boolean> {
    if (entry.isFile) {
        return true;
    }

    for (const child of await entry.readEntries()) {
        if (await hasFiles(child)) {
            return true;
        }
    }

    return false;
}
