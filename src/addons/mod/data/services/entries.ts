import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { inTurn } from '@core/classes/outbox/turns';
import { CoreCourse } from '@core/features/course/services/course';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import type { DatabaseForm } from '../classes/field-form';
import { addStoredFiles, describeEntry, getContents, getFormValues, readValues } from './contents';
import { AddonModData, FieldsError } from './data';
import { AddonModDataOffline } from './data-offline';
import { AddonModDataSync, DATA_ACTIONS } from './data-sync';
import { DATA_ENTRY_TABLE, type DatabaseOfflineActionName, type DatabaseOfflineRow } from './database/data';
import { DATA_ENTRY_CHANGED } from './events';
import { findFieldErrors } from './field-errors';
import type {
    DatabaseActivity,
    DatabaseEntriesOptions,
    DatabaseEntry,
    DatabaseEntryResult,
    DatabaseField,
} from './types';

/** An entry to write or to change. */
export interface EntryToSave {
    database: DatabaseActivity;
    fields: DatabaseField[];

    /** Below 0 for one that the site doesn't have: when it was written, in milliseconds. */
    entryId: number;
    groupId: number;
    form: DatabaseForm;

    /** When the site's entry had been changed last, in seconds, as the form shows it. */
    knownTime?: number;

    /** The same entry in words: see `describeEntry`. */
    knownEntry?: string;

    /** Whether the form has texts in the user's language only. */
    isFiltered?: boolean;
}

/** Entries as their users see them: with all that waits on the device. */
@Injectable({ providedIn: 'root' })
export class AddonModDataHelperProvider {
    /** One page of the site's entries, and before them those that only the device has. */
    async fetchEntries(
        database: DatabaseActivity,
        fields: DatabaseField[],
        options: DatabaseEntriesOptions = {},
    ): Promise<{ entries: DatabaseEntry[]; offlineEntries: DatabaseEntry[]; totalcount: number }> {
        const { groupId = 0, page = 0, siteId } = options;
        const [{ entries, totalcount }, rows] = await Promise.all([
            AddonModData.getEntries(database.id, options),
            ignoreErrors(AddonModDataOffline.getDatabaseEntries(database.id, siteId), []),
        ]);
        const added = page
            ? []
            : rows.filter(({ action, groupid }) => action === 'add' && (!groupId || !groupid || groupid === groupId));

        return {
            entries: await this.applyToEntries(entries, rows, fields, siteId),
            offlineEntries: await Promise.all(
                added.reverse().map(async row => {
                    const entry = await this.createEntry(database, row.entryid, siteId);

                    return this.applyOfflineActions({ ...entry, groupid: row.groupid }, [row], fields, siteId);
                }),
            ),
            totalcount,
        };
    }

    applyToEntries(
        entries: DatabaseEntry[],
        rows: DatabaseOfflineRow[],
        fields: DatabaseField[],
        siteId?: string,
    ): Promise<DatabaseEntry[]> {
        return Promise.all(
            entries.map(async entry => {
                const own = rows.filter(({ entryid }) => entryid === entry.id);

                return own.length ? await this.applyOfflineActions(entry, own, fields, siteId) : entry;
            }),
        );
    }

    /**
     * @param asWritten To change it: in all its languages, where the site can be asked.
     * @param options Also of the list in which the user has seen it: without a connection it has to do.
     */
    async fetchEntry(
        database: DatabaseActivity,
        fields: DatabaseField[],
        entryId: number,
        { asWritten = false, ...options }: DatabaseEntriesOptions & { asWritten?: boolean } = {},
    ): Promise<DatabaseEntryResult> {
        const { id, coursemodule: cmId } = database;
        const rows = await AddonModDataOffline.getDatabaseEntries(id, options.siteId, entryId);
        if (entryId < 0 && !rows.length) {
            // The site has it by now, under another id, or it was deleted.
            throw new CoreError(Translate.instant('addon.mod_data.errorentrygone'));
        }

        const result =
            entryId < 0
                ? { entry: await this.createEntry(database, entryId, options.siteId) }
                : await this.readEntry(id, entryId, { cmId, ...options }, asWritten && CoreNetwork.isOnline());

        return { ...result, entry: await this.applyOfflineActions(result.entry, rows, fields, options.siteId) };
    }

    /** Shows what the device will tell the site. */
    async applyOfflineActions(
        entry: DatabaseEntry,
        rows: DatabaseOfflineRow[],
        fields: DatabaseField[],
        siteId?: string,
    ): Promise<DatabaseEntry> {
        const changed = { ...entry, hasOffline: rows.length > 0 };

        for (const row of rows) {
            if (row.action === 'delete') {
                changed.deleted = true;
            } else if (row.action === 'approve' || row.action === 'disapprove') {
                changed.approved = row.action === 'approve';
            } else {
                changed.contents = getContents(fields, readValues(row), changed.contents);
                await addStoredFiles(changed.contents, row, siteId);
            }
        }

        return changed;
    }

    /**
     * Puts an entry on the device, then sends it. Rejects with a `FieldsError` where values are wrong.
     *
     * @returns Whether the site has it.
     */
    async saveEntry(
        { database, entryId, fields, form, groupId, isFiltered, knownEntry, knownTime }: EntryToSave,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<{ entryId: number; isSent: boolean }> {
        const notifications = findFieldErrors(fields, form);
        if (notifications.length) {
            throw new FieldsError(notifications);
        }

        const key = { dataid: database.id, entryid: entryId };
        const row = await inTurn(siteId, DATA_ENTRY_TABLE, async () => {
            const values = await getFormValues(form, fields, fieldId =>
                AddonModDataOffline.storeFiles(key, fieldId, form[fieldId].files, siteId),
            );

            return AddonModDataOffline.saveEntry(
                {
                    ...key,
                    courseid: database.course,
                    fields: values,
                    ...(entryId > 0
                        ? {
                              action: 'edit',
                              knowntime: knownTime,
                              knownentry: knownEntry,
                              isfiltered: Number(isFiltered ?? false),
                          }
                        : { action: 'add', groupid: groupId }),
                },
                siteId,
            );
        });

        return { entryId: row.entryid, isSent: await this.deliver(row, siteId) };
    }

    /**
     * Asks, and deletes the entry here and on the site.
     *
     * @param shown The entry as the user sees it. A deletion that has to wait is held back if the site has another version.
     */
    async deleteEntry(
        { course, id }: Pick<DatabaseActivity, 'course' | 'id'>,
        entryId: number,
        siteId = CoreSites.getCurrentSiteId(),
        shown?: DatabaseEntry,
    ): Promise<void> {
        await CoreDomUtils.showDeleteConfirm('addon.mod_data.confirmdeleterecord');

        await CoreDomUtils.tryWhileLoading(async () => {
            if (entryId < 0) {
                await AddonModDataSync.waitForSync(id, siteId);
                if (!(await AddonModDataOffline.deleteEntry(id, entryId, 'add', siteId))) {
                    throw new CoreError(Translate.instant('addon.mod_data.errorentrygone'));
                }
                await AddonModDataOffline.removeFiles({ dataid: id, entryid: entryId }, siteId);
                this.announce(id, entryId, true, siteId);
            } else {
                await this.store({ course, id }, entryId, 'delete', siteId, shown);
            }
            void CoreDomUtils.showToast('addon.mod_data.recorddeleted', true, ToastDuration.LONG);
        }, 'addon.mod_data.errordeleting');
    }

    /** Takes back a deletion that waits. */
    async undoDelete(dataId: number, entryId: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        if (await AddonModDataOffline.deleteEntry(dataId, entryId, 'delete', siteId)) {
            this.announce(dataId, entryId, false, siteId);
        }
    }

    /** @param shown As for `deleteEntry`. */
    async approveOrDisapproveEntry(
        database: Pick<DatabaseActivity, 'course' | 'id'>,
        entryId: number,
        approve: boolean,
        siteId = CoreSites.getCurrentSiteId(),
        shown?: DatabaseEntry,
    ): Promise<void> {
        await CoreDomUtils.tryWhileLoading(
            async () => {
                const opposite = approve ? 'disapprove' : 'approve';
                const waiting = await AddonModDataOffline.getDatabaseEntries(database.id, siteId, entryId);
                const isRemoved = await AddonModDataOffline.deleteEntry(database.id, entryId, opposite, siteId);

                // The two cancel each other, unless the first one was refused or held back and so had no effect.
                if (isRemoved && waiting.some(({ action }) => action === opposite)) {
                    this.announce(database.id, entryId, false, siteId);
                } else {
                    await this.store(database, entryId, approve ? 'approve' : 'disapprove', siteId, shown);
                }
                void CoreDomUtils.showToast(
                    approve ? 'addon.mod_data.recordapproved' : 'addon.mod_data.recorddisapproved',
                    true,
                    ToastDuration.LONG,
                );
            },
            'addon.mod_data.errorapproving',
            'core.sending',
        );
    }

    /** Links name the database by its own id, or by that of its module. */
    async findActivity(
        { d: dataId, id: cmId }: Partial<Record<string, string>>,
        siteId?: string,
    ): Promise<{ course: number; cmId: number; dataId: number }> {
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const { course, id, instance } = await (dataId
            ? CoreCourse.getModuleBasicInfoByInstance(Number(dataId), 'data', options)
            : CoreCourse.getModuleBasicInfo(Number(cmId), options));

        return { course, cmId: id, dataId: instance };
    }

    /** The list, as far as the user has seen it, has all but the ratings. */
    private async readEntry(
        dataId: number,
        entryId: number,
        options: DatabaseEntriesOptions,
        asWritten: boolean,
    ): Promise<DatabaseEntryResult> {
        try {
            return { ...(await AddonModData.getEntry(dataId, entryId, options, asWritten)), isFiltered: !asWritten };
        } catch (error) {
            const entry = isRefusedBySite(error)
                ? undefined
                : await ignoreErrors(AddonModData.findListed(dataId, entryId, options));
            if (!entry) {
                throw error;
            }

            return { entry, isFiltered: true };
        }
    }

    private async store(
        { course, id }: Pick<DatabaseActivity, 'course' | 'id'>,
        entryId: number,
        action: DatabaseOfflineActionName,
        siteId: string,
        shown?: DatabaseEntry,
    ): Promise<void> {
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const fields = shown && (await ignoreErrors(AddonModData.getFields(id, options)));
        const row = {
            dataid: id,
            entryid: entryId,
            courseid: course,
            action,
            knowntime: shown?.timemodified,
            knownentry: fields && describeEntry(fields, shown.contents),
        };

        await this.deliver(await AddonModDataOffline.saveEntry(row, siteId), siteId);
    }

    private async deliver(row: DatabaseOfflineRow, siteId: string): Promise<boolean> {
        const { action, dataid, entryid } = row;

        try {
            const isSent = await AddonModDataSync.deliver(DATA_ACTIONS, row, siteId);
            if (!isSent) {
                this.announce(dataid, entryid, action === 'delete', siteId);
            }

            return isSent;
        } catch (error) {
            // The site may have a newer version of the entry. Open pages have to show it before the user decides again.
            this.announce(dataid, entryid, false, siteId);

            throw error;
        }
    }

    private announce(dataId: number, entryId: number, deleted: boolean, siteId: string): void {
        CoreEvents.trigger(DATA_ENTRY_CHANGED, { dataId, entryId, deleted }, siteId);
    }

    /** An entry that the site doesn't have. */
    private async createEntry(
        { approval, id, manageapproved }: DatabaseActivity,
        entryId: number,
        siteId?: string,
    ): Promise<DatabaseEntry> {
        const site = await CoreSites.getSite(siteId);
        const time = Math.floor(-entryId / 1000);

        return {
            id: entryId,
            groupid: 0,
            dataid: id,
            timecreated: time,
            timemodified: time,
            contents: {},
            userid: site.getUserId(),
            approved: !approval || !!manageapproved,
            canmanageentry: true,
            fullname: site.getInfo()?.fullname ?? '',
        };
    }
}

export const AddonModDataHelper = makeSingleton(AddonModDataHelperProvider);
