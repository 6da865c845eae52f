import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import type { Outbox } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import type { CoreSite } from '@core/classes/site/site';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { PRIVATE_FILES_PAGE_NAME } from '../constants';
import { UPLOADS_TABLE, type UploadRow } from './database/uploads';
import { AddonPrivateFiles, type AddonPrivateFilesEntry } from './privatefiles';

/** One after the other: together they would all be slow. */
const QUEUE = 'my';

const UPLOADS: Outbox<UploadRow> = {
    table: UPLOADS_TABLE,
    where: 'problem IS NULL',
    isOrdered: true,
    getItem: row => ({
        syncId: QUEUE,
        userId: row.userid,
        name: CoreTextUtils.escapeHTML(row.name),
        page: `${PRIVATE_FILES_PAGE_NAME}/root`,
        folder: getFolderName(row),
    }),
    send: (row, siteId) => AddonPrivateFilesUploads.send(row, siteId),

    /** Who has left the list of files meanwhile finds it there later, and the space that it uses. */
    async whenSent(_, siteId) {
        await AddonPrivateFiles.invalidatePrivateFilesInfo(siteId);
        await Promise.all([readOwnFiles(siteId), AddonPrivateFiles.getPrivateFilesInfo(undefined, siteId)]);
    },

    async isOnSite(row, siteId) {
        const file = await getFile(row, siteId);
        if (!file) {
            // It went as soon as the site had it.
            return true;
        }

        const { size } = await CoreFile.getMetadata(file);
        const files = await readOwnFiles(siteId);

        // One that takes another's place can be as large as that. Sending it again changes nothing.
        return !row.replaces && files.some(entry => entry.filename === file.name && entry.filesize === size);
    },
};

/** Brings files to the user's own on the site. Until they are there, they stay on the device. */
@Injectable({ providedIn: 'root' })
export class AddonPrivateFilesUploadsProvider extends CoreOutboxSyncProvider {
    protected override readonly componentTranslatableString = 'addon.privatefiles.files';
    protected override readonly outboxes = [UPLOADS];

    /** Tells that `getAll` has another answer. */
    readonly changes = new Subject<void>();

    /** Tells that the site has more files. */
    readonly arrivals = new Subject<void>();

    /** Whether it was looked for lost files since the app was started, by account. */
    private readonly searches = new Map<string, Promise<void>>();

    /** The one that is being sent. */
    private current?: { id: number; part: number; cancel: AbortController };

    constructor() {
        super('AddonPrivateFilesUploads');
    }

    /** The files that wait, oldest first. */
    async getAll(siteId?: string): Promise<UploadRow[]> {
        const site = await CoreSites.getSite(siteId);
        const search = this.searches.get(site.getId()) ?? ignoreErrors(findLost(site));
        this.searches.set(site.getId(), search);
        await search;
        const conditions = { userid: site.getUserId() };
        const rows = await site.getDb().getRecords<UploadRow>(UPLOADS_TABLE, conditions, 'timecreated');

        return Promise.all(
            rows.map(async row => {
                const reason = await CoreRefusedWork.getReason(UPLOADS_TABLE, row, site.getId());

                return reason === undefined
                    ? row
                    : { ...row, problem: reason || Translate.instant('core.fileuploader.errorwhileuploading') };
            }),
        );
    }

    /** How much of a file the site has got, from 0 to 1. Nothing for those that wait. */
    getProgress({ timecreated }: UploadRow): number | undefined {
        return this.current?.id === timecreated ? this.current.part : undefined;
    }

    /**
     * Takes a file over, and begins to send it.
     *
     * @param problem Why it has to wait for the user.
     */
    async add(file: FileEntry, name: string, replaces: boolean, problem?: string): Promise<void> {
        const site = CoreSites.getRequiredCurrentSite();
        const row: UploadRow = {
            timecreated: Date.now(),
            userid: site.getUserId(),
            name,
            replaces: Number(replaces),
            problem: problem ?? null,
        };

        await CoreFile.moveFile(file.toURL(), `${getFolder(row, site.getId())}/${name}`);
        await site.getDb().insertRecord(UPLOADS_TABLE, row);
        this.changes.next();

        if (!problem) {
            this.start(row);
        }
    }

    /** Sends a file that has had a problem. */
    async retry(row: UploadRow): Promise<void> {
        const { timecreated } = row;
        const db = await CoreSites.getSiteDb();

        // Until its last try is over, the refusal would be taken for that of the new one.
        await waitBriefly(this.waitForSync(QUEUE));
        await db.updateRecords(UPLOADS_TABLE, { problem: null }, { timecreated });
        this.changes.next();
        this.start({ ...row, problem: null });
    }

    /** Takes the file back, also while it is being sent, and deletes it. */
    async cancel(row: UploadRow): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        const { timecreated } = row;
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(UPLOADS_TABLE, { timecreated });
        if (this.current?.id === timecreated) {
            this.current.cancel.abort();
        }
        this.changes.next();
        // The site may have refused it.
        CoreEvents.trigger('refused_work_changed', {}, siteId);
        await ignoreErrors(CoreFile.removeDir(getFolder(row, siteId)));
    }

    async send(row: UploadRow, siteId: string): Promise<void> {
        const current = { id: row.timecreated, part: 0, cancel: new AbortController() };
        const { signal } = current.cancel;
        this.current = current;
        this.changes.next();

        try {
            const file = await findFreeName(await getFile(row, siteId), row, siteId);
            const draftId = await CoreFileUploader.uploadOrReuploadFiles([file], undefined, undefined, siteId, {
                onProgress: part => (current.part = part),
                signal,
            });

            if (!signal.aborted) {
                await AddonPrivateFiles.moveFromDraftToPrivate(draftId, siteId);
                // Left without its row, it would be taken for one that the site doesn't have.
                await ignoreErrors(CoreFile.removeFile(file.toURL()));
            }
        } catch (error) {
            if (!signal.aborted) {
                throw error;
            }
        } finally {
            this.current = undefined;
            this.changes.next();
        }
    }

    protected override async afterSync(): Promise<void> {
        this.changes.next();
        this.arrivals.next();
    }

    /** Nobody waits for it: the screen shows how far it is. Whoever has left that hears of a refusal, too. */
    private start(row: UploadRow): void {
        this.deliver(UPLOADS, row).catch(
            error => void CoreDomUtils.showErrorModalDefault(error, 'core.fileuploader.errorwhileuploading', true),
        );
    }
}

export const AddonPrivateFilesUploads = makeSingleton(AddonPrivateFilesUploadsProvider);

/** The app may have ended when a file was in its folder, and before its row was stored. Then the user is asked. */
async function findLost(site: CoreSite): Promise<void> {
    const siteId = site.getId();
    const db = site.getDb();
    const folders = await CoreFile.getDirectoryContents(`${CoreFile.getUnsentFolder(siteId)}/${ROOT}`);
    const rows = await db.getAllRecords<UploadRow>(UPLOADS_TABLE);
    const lost = folders
        .map(({ name }) => Number(name))
        .filter(time => !rows.some(({ timecreated }) => timecreated === time));

    for (const timecreated of lost) {
        const [file] = await CoreFileUploader.getStoredFiles(getFolder({ timecreated }, siteId));

        if (file) {
            await db.insertRecord(UPLOADS_TABLE, {
                timecreated,
                userid: site.getUserId(),
                name: file.name,
                replaces: 0,
                problem: Translate.instant('addon.privatefiles.heldback'),
            } satisfies UploadRow);
        }
    }
}

const ROOT = 'private-files';

const getFolderName = ({ timecreated }: Pick<UploadRow, 'timecreated'>): string => `${ROOT}/${timecreated}`;

function getFolder(row: Pick<UploadRow, 'timecreated'>, siteId: string): string {
    return `${CoreFile.getUnsentFolder(siteId)}/${getFolderName(row)}`;
}

async function getFile(row: UploadRow, siteId: string): Promise<FileEntry> {
    const [file] = await CoreFileUploader.getStoredFiles(getFolder(row, siteId));

    return file;
}

/** Another device may have added a file of that name meanwhile. */
async function findFreeName(file: FileEntry, row: UploadRow, siteId: string): Promise<FileEntry> {
    if (row.replaces) {
        return file;
    }

    const names = getNames(await readOwnFiles(siteId));
    const name = CoreFile.calculateUniqueName(names, file.name);

    return name === file.name
        ? file
        : ((await CoreFile.moveFile(file.toURL(), `${getFolder(row, siteId)}/${name}`)) as FileEntry);
}

/** The names in a folder, as `calculateUniqueName` wants them. */
export function getNames(files: readonly Pick<AddonPrivateFilesEntry, 'filename'>[]): Record<string, true> {
    return Object.fromEntries(files.map(({ filename = '' }) => [filename.toLowerCase(), true]));
}

async function readOwnFiles(siteId: string): Promise<AddonPrivateFilesEntry[]> {
    const site = await CoreSites.getSite(siteId);
    const root = { ...AddonPrivateFiles.getPrivateFilesRootParams(), instanceid: site.getUserId() };

    await AddonPrivateFiles.invalidateDirectory('my', root, siteId);

    return AddonPrivateFiles.getFiles(root, siteId);
}
