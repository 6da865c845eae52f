import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { renewPages } from '@core/classes/outbox/renew-pages';
import { findSent, hasSameWords, hasSentFiles, isSameContent, readBackTo } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreRatingOffline } from '@core/features/rating/services/rating-offline';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { DATA_RATINGS, DATA_SUBFIELDS } from '@core/site-protocol/data';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal, isGoneFromSite, isRefusedBySite } from '@core/utils/site-refusals';
import { DATA_COMPONENT } from '../component';
import { addStoredFiles, describeContents, describeEntry, describeVersion, getContents, readValues } from './contents';
import { AddonModData, AddonModDataProvider } from './data';
import { AddonModDataOffline, getFilesFolder } from './data-offline';
import { DATA_ENTRY_TABLE, type DatabaseOfflineRow } from './database/data';
import { DATA_ENTRY_CHANGED } from './events';
import { hasLanguages } from './field-types';
import { keepLanguages } from './languages';
import type { DatabaseEntry, DatabaseEntryFieldValue, DatabaseField } from './types';

const ONLY_NETWORK = { readingStrategy: ReadingStrategy.ONLY_NETWORK };

/** Language keys of the actions that save no values. */
const LABELS: Partial<Record<DatabaseOfflineRow['action'], string>> = {
    approve: 'addon.mod_data.approve',
    delete: 'addon.mod_data.deleteentry',
    disapprove: 'addon.mod_data.disapprove',
};

/** Tells the drafts of different entries apart. */
export const getFormName = (entryId?: number): string => `data_entry_${entryId ?? 'new'}`;

export const DATA_ACTIONS: Outbox<DatabaseOfflineRow> = {
    table: DATA_ENTRY_TABLE,
    order: 'timemodified',
    getItem: row => ({
        syncId: row.dataid,
        blockId: AddonModDataSync.getEntryBlockId(row.dataid, row.entryid),
        instanceId: row.dataid,
        name: async siteId => (await AddonModData.getDatabaseById(row.courseid, row.dataid, { siteId })).name,
        label: LABELS[row.action] && Translate.instant(LABELS[row.action]!),
        text: siteId => (hasValues(row) ? describeValues(row, siteId) : describeKnown(row, siteId)),
        page: hasValues(row) ? `edit/${row.entryid}` : String(row.entryid),
        folder: hasValues(row) ? getFilesFolder(row) : undefined,
        event: { dataId: row.dataid },
        courseId: row.courseid,
    }),

    async send(row, siteId, compare) {
        const { action, dataid, entryid, groupid } = row;
        let newId: number | undefined;

        if (action !== 'delete' && (await AddonModDataOffline.isDeletionWaiting(row, siteId))) {
            // It goes together with the entry, or is sent when the user takes the deletion back.
            throw new CoreCanceledError();
        }

        if (action === 'add') {
            newId = await AddonModData.addEntryOnline(dataid, await uploadFiles(row, siteId), groupid, siteId);
        } else if (action === 'edit') {
            const values = await uploadFiles(row, siteId);
            if (hasNewFiles(row)) {
                await compare();
            }
            const kept = row.isfiltered === 0 ? values : await findLanguages(row, values, siteId);
            // Without a clear place for the user's words, they have agreed to replace the texts in all languages.
            await AddonModData.editEntryOnline(entryid, kept ?? values, siteId);
            await keepChange(row, siteId);
        } else if (action === 'delete') {
            await AddonModData.deleteEntryOnline(entryid, siteId);
            await AddonModData.keepEntry(dataid, entryid, undefined, siteId);
        } else {
            const approved = action === 'approve';
            await AddonModData.approveEntryOnline(entryid, approved, siteId);
            await AddonModData.keepEntry(dataid, entryid, () => ({ approved }), siteId);
        }

        return newId ? { newId } : {};
    },

    async isOnSite(row, siteId, lastId, since, isGone) {
        const { action, dataid } = row;

        if (action === 'add') {
            const fields = await AddonModData.getFields(dataid, { siteId });
            const entries = await readBackTo(
                since,
                async page => (await AddonModData.getEntries(dataid, { ...ONLY_NETWORK, page, siteId })).entries,
                ({ timecreated }) => timecreated,
            );
            const userId = (await CoreSites.getSite(siteId)).getUserId();

            return findSent(
                entries
                    .filter(({ userid }) => userid === userId)
                    .map(({ contents, id, timecreated }) => ({
                        id,
                        html: describeContents(fields, contents),
                        time: timecreated,
                        files: fields.flatMap(({ id: fieldId, type }) =>
                            type === 'textarea' ? [] : (contents[fieldId]?.files ?? []),
                        ),
                    })),
                {
                    html: await describeValues(row, siteId),
                    time: since,
                    files: isGone ? undefined : await readFiles(row, siteId),
                },
                lastId,
            );
        }

        try {
            const entry = await readOnSite(row, siteId);

            // Files can be others in spite of all words. Sending them again does no harm.
            return action === 'edit'
                ? !hasFiles(row) && (await hasWords(row, siteId))
                : action !== 'delete' && entry.approved === (action === 'approve');
        } catch (error) {
            if (action === 'delete' ? isRefusedBySite(error) : !hasValues(row) && isGoneFromSite(error)) {
                // Nobody misses an approval of what a colleague has deleted.
                return true;
            }
            throw error;
        }
    },

    isVersionOf: (row, { dataid, entryid, action }) =>
        row.dataid === dataid && row.entryid === entryid && row.action === action,
    change: async (row, siteId, id) => AddonModData.editEntryOnline(id, await uploadFiles(row, siteId), siteId),
    takeBack: (_row, siteId, id) => AddonModData.deleteEntryOnline(id, siteId),

    versions: {
        column: 'knowntime',
        isReadBack: true,

        async read(row, siteId) {
            const { action, dataid, knownentry, knowntime } = row;
            if (action === 'add') {
                return undefined;
            }

            const entry = await readOnSite(row, siteId);
            const isUnclear =
                action === 'edit' && row.isfiltered !== 0 && !(await findLanguages(row, readValues(row), siteId));
            const isDone = action === (entry.approved ? 'approve' : 'disapprove');
            if (!isUnclear && (isDone || Math.abs(knowntime ?? 0) === entry.timemodified)) {
                return undefined;
            }

            const fields = await AddonModData.getFields(dataid, { siteId });
            // The user, or the form, may have had the texts in one language only.
            const onSite = [entry, await readOnSite(row, siteId, false)];
            const own = hasValues(row) ? getContents(fields, readValues(row), entry.contents) : undefined;
            if (own) {
                await addStoredFiles(own, row, siteId);
            }
            const isOnSite = (text: string): boolean =>
                onSite.some(({ contents }) => isSameContent(text, describeEntry(fields, contents)));
            const hasSame = own && !hasNewFiles(row) && isOnSite(describeEntry(fields, own));

            return {
                id: isUnclear ? -entry.timemodified : entry.timemodified,
                reason: Translate.instant('core.newerversioninfo'),
                isHarmless:
                    !isUnclear &&
                    !hasNewerFiles(entry, Math.abs(knowntime ?? 0)) &&
                    (hasSame || (knownentry !== null && isOnSite(knownentry))),
                isWrittenBy: sent => !isUnclear && onSite.some(({ contents }) => isWrittenBy(sent, fields, contents)),
                // Actions from links, and from earlier versions of the app, know only when they were stored.
                isSeenByOldRow: !isUnclear && entry.timemodified < Math.floor(row.timemodified / 1000),
                async compare() {
                    // The entry's page must not show the cached version any more.
                    await AddonModData.invalidateDatabaseWSData(dataid, siteId);

                    return {
                        onSite: describeVersion(fields, entry.contents),
                        own: own && describeVersion(fields, own),
                    };
                },
            };
        },
    },

    passDraftOn: ({ entryid }, siteId, newId) =>
        CoreEditorOffline.renameForm(getFormName(entryid), getFormName(newId), siteId),

    async whenSent(row, siteId, newId) {
        const { action, dataid, entryid } = row;

        if (action === 'delete') {
            await AddonModDataOffline.forgetChanges(row, siteId);
        }
        await AddonModData.invalidateDatabaseWSData(dataid, siteId);
        // Who looks at the entry goes on with the site's.
        CoreEvents.trigger(
            DATA_ENTRY_CHANGED,
            {
                dataId: dataid,
                entryId: newId ?? entryid,
                ...(newId ? { offlineEntryId: entryid } : {}),
                deleted: action === 'delete',
            },
            siteId,
        );
    },

    /** Where the device has lists only, they hold the entry as well. */
    async renew({ dataid, entryid, groupid }, options) {
        await Promise.allSettled([
            ...[...new Set([0, groupid])].map(groupId =>
                renewPages(async (page, readingStrategy) => {
                    const place = { ...options, readingStrategy, groupId, page };

                    return (
                        (await AddonModData.getEntries(dataid, place)).entries.length >= AddonModDataProvider.PER_PAGE
                    );
                }),
            ),
            AddonModData.getEntry(dataid, entryid, options),
        ]);
    },
};

/** Sends what people have done with entries, and their ratings. */
@Injectable({ providedIn: 'root' })
export class AddonModDataSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_data_autom_synced';

    override readonly syncedEvent = AddonModDataSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'data';
    protected override readonly blockedComponent = DATA_COMPONENT;
    protected override readonly outboxes = [DATA_ACTIONS];

    constructor() {
        super('AddonModDataSyncProvider');
    }

    /** Screens block this id under `DATA_COMPONENT` while they change an entry: what waits of others is sent meanwhile. */
    getEntryBlockId(dataId: number, entryId: number): string {
        return `entry#${dataId}#${entryId}`;
    }

    hasRatings(cmId: number, siteId?: string): Promise<boolean> {
        const { AREA, COMPONENT } = DATA_RATINGS;

        return CoreRatingOffline.hasRatings(COMPONENT, AREA, 'module', cmId, undefined, siteId);
    }

    /** Sends all that waits of a database: entries and ratings. */
    async syncDatabase(dataId: number, cmId: number, siteId = CoreSites.getCurrentSiteId()): Promise<SyncResult> {
        const { AREA, COMPONENT } = DATA_RATINGS;
        let result: SyncResult = { updated: false, warnings: [] };

        await allPromises([
            this.syncItem(dataId, siteId).then(entries => (result = entries)),
            CoreRatingSync.syncRatings(COMPONENT, AREA, 'module', cmId, undefined, true, siteId),
        ]);

        return result;
    }
}

export const AddonModDataSync = makeSingleton(AddonModDataSyncProvider);

const hasValues = ({ action }: DatabaseOfflineRow): boolean => action === 'add' || action === 'edit';

const hasFiles = (row: DatabaseOfflineRow): boolean => readFileValues(row).length > 0;

/** Whether files of the device have to be uploaded. */
const hasNewFiles = (row: DatabaseOfflineRow): boolean => readFileValues(row).some(({ offline }) => offline > 0);

/** What a row has of fields with files. */
const readFileValues = (row: DatabaseOfflineRow): (OfflineFilesSummary & { fieldid: number })[] =>
    readValues(row)
        .filter(({ subfield }) => subfield === DATA_SUBFIELDS.FILE)
        .map(({ fieldid, value }) => ({ fieldid, ...CoreTextUtils.parseJSON<OfflineFilesSummary>(value) }));

/** Whether files have come since a time: the description of an entry has only their names. Of a new entry the time isn't known. */
const hasNewerFiles = ({ contents }: DatabaseEntry, time: number): boolean =>
    time > 0 &&
    Object.values(contents).some(({ files }) =>
        (files as RemoteFileInfo[]).some(({ timemodified = 0 }) => timemodified > time),
    );

async function readOnSite(
    { dataid, entryid }: Pick<DatabaseOfflineRow, 'dataid' | 'entryid'>,
    siteId: string,
    asWritten = true,
): Promise<DatabaseEntry> {
    return (await AddonModData.getEntry(dataid, entryid, { ...ONLY_NETWORK, siteId }, asWritten)).entry;
}

/** Adds the languages that the site has of an entry's texts. Resolves with nothing when it isn't clear how. */
async function findLanguages(
    row: Pick<DatabaseOfflineRow, 'dataid' | 'entryid'>,
    values: DatabaseEntryFieldValue[],
    siteId: string,
): Promise<DatabaseEntryFieldValue[] | undefined> {
    const [fields, shown, written] = await Promise.all([
        AddonModData.getFields(row.dataid, { siteId }),
        readOnSite(row, siteId, false),
        readOnSite(row, siteId),
    ]);

    return keepLanguages(values, fields, shown, written);
}

/** When the connection ends now, people go on with what the site has just taken. */
async function keepChange(row: DatabaseOfflineRow, siteId: string): Promise<void> {
    const values = readValues(row);
    const files = readFileValues(row);
    if (hasNewFiles(row) || (row.isfiltered === 0 && hasLanguages(row.fields))) {
        // Until the device has it as the site shows it, the row stays: the next one would begin with something else.
        await ignoreRefusal(readOnSite(row, siteId, false));

        return;
    }

    const fields = await AddonModData.getFields(row.dataid, { siteId });
    const change = (entry: DatabaseEntry): Pick<DatabaseEntry, 'contents'> => {
        const contents = getContents(fields, values, entry.contents);
        for (const { fieldid, online } of files) {
            const known = contents[fieldid]?.files ?? [];
            contents[fieldid] = {
                ...contents[fieldid],
                files: online.map(file => known.find(other => CoreFile.getFileName(other) === file.filename) ?? file),
            };
        }

        return { contents };
    };
    await AddonModData.keepEntry(row.dataid, row.entryid, change, siteId);
}

/** Whether the site's entry has the words of a change: in all languages, or in the one that the form had. */
async function hasWords(row: DatabaseOfflineRow, siteId: string): Promise<boolean> {
    const fields = await AddonModData.getFields(row.dataid, { siteId });
    const entries = await Promise.all([true, false].map(asWritten => readOnSite(row, siteId, asWritten)));

    return entries.some(({ contents }) => isSentWording(row, fields, contents));
}

const isSentWording = (row: DatabaseOfflineRow, fields: DatabaseField[], onSite: DatabaseEntry['contents']): boolean =>
    hasSameWords(describeContents(fields, getContents(fields, readValues(row))), describeContents(fields, onSite));

/** Whether a change that was sent from this device has made the site's version of an entry. */
function isWrittenBy(sent: DatabaseOfflineRow, fields: DatabaseField[], onSite: DatabaseEntry['contents']): boolean {
    return (
        sent.action === 'edit' &&
        isSentWording(sent, fields, onSite) &&
        readFileValues(sent).every(({ fieldid, ...files }) =>
            hasSentFiles((onSite[fieldid]?.files ?? []) as RemoteFileInfo[], files, Math.abs(sent.knowntime ?? 0)),
        )
    );
}

async function describeValues(row: DatabaseOfflineRow, siteId: string): Promise<string> {
    const fields = await AddonModData.getFields(row.dataid, { siteId });

    return describeContents(fields, getContents(fields, readValues(row)));
}

/** What the user has approved or deleted: the site may not have it any more. */
async function describeKnown({ dataid, entryid, knownentry }: DatabaseOfflineRow, siteId: string): Promise<string> {
    if (knownentry) {
        return knownentry;
    }

    const options = { readingStrategy: ReadingStrategy.ONLY_CACHE, siteId };
    const [fields, read] = await Promise.all([
        AddonModData.getFields(dataid, { siteId }),
        ignoreErrors(AddonModData.getEntry(dataid, entryid, options)),
    ]);
    const entry = read?.entry ?? (await AddonModData.findListed(dataid, entryid, options));

    return describeContents(fields, entry?.contents ?? {});
}

async function readFiles(row: DatabaseOfflineRow, siteId: string): Promise<FileItem[]> {
    const files = await Promise.all(
        readValues(row)
            .filter(({ subfield }) => subfield === DATA_SUBFIELDS.FILE)
            .map(({ fieldid, value }) => AddonModDataOffline.getStoredFiles(row, fieldid, value, siteId)),
    );

    return files.flat();
}

/** Puts the files of fields into draft areas. The values name these, then. */
function uploadFiles(row: DatabaseOfflineRow, siteId: string): Promise<DatabaseEntryFieldValue[]> {
    return Promise.all(
        readValues(row).map(async item => {
            if (item.subfield !== DATA_SUBFIELDS.FILE) {
                return item;
            }

            const summary = CoreTextUtils.parseJSON<OfflineFilesSummary>(item.value);
            const folder = `${getFilesFolder(row)}/${item.fieldid}`;
            const draftId =
                summary.online.length || summary.offline
                    ? await CoreFileUploader.uploadStoredFiles(summary, folder, DATA_COMPONENT, row.dataid, siteId)
                    : 0;

            return { ...item, value: String(draftId) };
        }),
    );
}
