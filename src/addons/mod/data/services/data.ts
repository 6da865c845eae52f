/*
 * Calls the site's web services for databases and their entries, and looks after the answers kept
 * on the device. Keys from `getDataKey` mark those answers, and `keepEntry` and the invalidating
 * methods build the same keys to find them again. Entries arrive with a list of contents and are
 * handed out with a map by field id, while the cache keeps the list. The writers only send, so
 * cached answers change through `keepEntry` or are invalidated. Values that the site turns down
 * come back as a `FieldsError`.
 */
import { Injectable } from '@angular/core';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { readId, readReceipt } from '@core/utils/read-id';
import { DATA_COMPONENT } from '../component';
import type {
    DatabaseAccessInfo,
    DatabaseActivity,
    DatabaseEntriesOptions,
    DatabaseEntriesPage,
    DatabaseEntry,
    DatabaseEntryContent,
    DatabaseEntryFieldValue,
    DatabaseEntryResult,
    DatabaseField,
    DatabaseFieldNotification,
    DatabaseSearchOptions,
} from './types';

/**
 * The site sends contents as a list, or not at all. Cached answers have this shape too, so
 * `keepEntry` has to write it back.
 */
type SentEntry = Omit<DatabaseEntry, 'contents'> & { contents?: DatabaseEntryContent[] };

/** What the site says of an entry that it was sent. */
interface Notifications {
    fieldnotifications?: DatabaseFieldNotification[];
    generalnotifications?: string[];
}

/** The site doesn't take an entry, and says which of its values are wrong, or what else. */
export class FieldsError extends CoreWSError {
    override name = 'FieldsError';

    /**
     * Also thrown by the helper's own check before anything is sent, which passes no `others`.
     */
    constructor(
        readonly notifications: DatabaseFieldNotification[],
        readonly others: string[] = [],
    ) {
        // With `Closed` among the others and `Required` for the field `Title`, the message has two
        // lines: `Closed`, then `Title: Required`.
        const texts = notifications.map(({ fieldname, notification }) => `${fieldname}: ${notification}`);

        super({ errorcode: 'fieldnotifications', message: [...others, ...texts].join('\n') });
    }
}

/** Reads databases of entries, and tells the site what people do with them. */
@Injectable({ providedIn: 'root' })
export class AddonModDataProvider extends CoreCourseActivityServiceBase<DatabaseActivity> {
    static readonly COMPONENT = DATA_COMPONENT;
    static readonly PER_PAGE = 25;

    constructor() {
        super({ modName: 'data', component: DATA_COMPONENT, itemName: 'database' });
    }

    getDatabase(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<DatabaseActivity> {
        return this.getActivity(courseId, cmId, options);
    }

    getDatabaseById(courseId: number, dataId: number, options?: ActivityWsOptions): Promise<DatabaseActivity> {
        return this.getActivityByField(courseId, 'id', dataId, options);
    }

    /**
     * The group is part of the key, so answers for different groups stay apart. Without `groupId`
     * both the request and the key have 0.
     */
    getDatabaseAccessInformation(
        dataId: number,
        { groupId = 0, ...options }: ActivityWsOptions & { groupId?: number } = {},
    ): Promise<DatabaseAccessInfo> {
        return this.read(
            'mod_data_get_data_access_information',
            { databaseid: dataId, groupid: groupId },
            { cacheKey: this.getDataKey(dataId, 'access', groupId) },
            options,
        );
    }

    /** In the order in which the teacher has made them. */
    async getFields(dataId: number, options?: ActivityWsOptions): Promise<DatabaseField[]> {
        const { fields } = await this.read<{ fields?: DatabaseField[] }>(
            'mod_data_get_fields',
            { databaseid: dataId },
            { cacheKey: this.getDataKey(dataId, 'fields'), updateFrequency: CoreSite.FREQUENCY_RARELY },
            options,
        );
        // An empty list is a valid answer and passes; only a missing one is an error.
        if (!fields) {
            throw new CoreInternalError('No fields were returned.');
        }

        // Compares as numbers: ids 9 and 10 keep that order, which a plain `sort()` would turn
        // around.
        return fields.sort((a, b) => a.id - b.id);
    }

    /**
     * The key has the group but not page, sort or order, so `keepEntry` can name a group's lists
     * without knowing how they were read. Pages count from 0.
     */
    async getEntries(
        dataId: number,
        { groupId = 0, sort = 0, order = 'DESC', page = 0, perPage = 25, ...options }: DatabaseEntriesOptions = {},
    ): Promise<DatabaseEntriesPage> {
        const answer = await this.read<{ entries: SentEntry[]; totalcount: number }>(
            'mod_data_get_entries',
            { databaseid: dataId, returncontents: true, page, perpage: perPage, groupid: groupId, sort, order },
            {
                cacheKey: this.getDataKey(dataId, 'entries', groupId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
            options,
        );

        return { ...answer, entries: answer.entries.map(formatEntryContents) };
    }

    /**
     * Asks for one page after another. The loop's `page` stands after the spread and so replaces
     * one in `options`. If a page fails, the whole call rejects and the entries read so far are
     * dropped.
     */
    async fetchAllEntries(dataId: number, options: DatabaseEntriesOptions = {}): Promise<DatabaseEntry[]> {
        const entries: DatabaseEntry[] = [];

        for (let page = 0; ; page++) {
            const answer = await this.getEntries(dataId, { ...options, page });
            entries.push(...answer.entries);

            if (!answer.entries.length || (page + 1) * AddonModDataProvider.PER_PAGE >= answer.totalcount) {
                return entries;
            }
        }
    }

    /** @param asWritten To change it: in all its languages. */
    async getEntry(
        dataId: number,
        entryId: number,
        options?: ActivityWsOptions,
        asWritten = false,
    ): Promise<DatabaseEntryResult> {
        // With `asWritten` the answer comes unfiltered and isn't saved, because it has the same
        // key as the filtered one that other readers use. `dataId` isn't sent; it only serves the
        // key.
        const answer = await this.read<Omit<DatabaseEntryResult, 'entry'> & { entry: SentEntry }>(
            'mod_data_get_entry',
            { entryid: entryId, returncontents: true },
            {
                cacheKey: this.getEntryCacheKey(dataId, entryId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                ...(asWritten ? { filter: false, saveToCache: false } : {}),
            },
            options,
        );

        return { ...answer, entry: formatEntryContents(answer.entry) };
    }

    /** An entry as the lists on the device have it. */
    async findListed(
        dataId: number,
        entryId: number,
        options: DatabaseEntriesOptions,
    ): Promise<DatabaseEntry | undefined> {
        // Set after `options`, so that a caller's own strategy can't replace it. Group, sort and
        // order have to be those of the list that the user saw.
        const readingStrategy = ReadingStrategy.ONLY_CACHE;

        for (let page = 0; ; page++) {
            const { entries } = await this.getEntries(dataId, { ...options, page, readingStrategy });
            const entry = entries.find(({ id }) => id === entryId);

            // An empty page means that the list has ended without the entry, and the result is
            // `undefined`.
            if (entry || !entries.length) {
                return entry;
            }
        }
    }

    /**
     * No cache key is given, so `keepEntry` doesn't address these answers. The network is
     * preferred unless `options` name another strategy. An empty `search` or `advSearch` is left
     * out of the request.
     */
    async searchEntries(dataId: number, searchOptions: DatabaseSearchOptions = {}): Promise<DatabaseEntriesPage> {
        const { groupId = 0, sort = 0, order = 'DESC', page = 0, perPage = 25, ...rest } = searchOptions;
        const { search, advSearch, ...options } = rest;
        const answer = await this.read<{ entries: SentEntry[]; totalcount: number }>(
            'mod_data_search_entries',
            {
                databaseid: dataId,
                groupid: groupId,
                returncontents: true,
                page,
                perpage: perPage,
                sort,
                order,
                ...(search ? { search } : {}),
                ...(advSearch?.length ? { advsearch: advSearch } : {}),
            },
            {},
            { readingStrategy: ReadingStrategy.PREFER_NETWORK, ...options },
        );

        return { ...answer, entries: answer.entries.map(formatEntryContents) };
    }

    // What the site is told.

    async addEntryOnline(
        dataId: number,
        data: DatabaseEntryFieldValue[],
        groupId = 0,
        siteId?: string,
    ): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<Notifications & { newentryid: number }>('mod_data_add_entry', {
            databaseid: dataId,
            groupid: groupId,
            data,
        });
        const { fieldnotifications = [], generalnotifications = [], newentryid } = answer;

        // Notifications count as a refusal only when there is no new id: with id 42 and a
        // notification, the entry exists and the result is 42.
        if (!newentryid && (fieldnotifications.length || generalnotifications.length)) {
            throw new FieldsError(fieldnotifications, generalnotifications);
        }

        return readId(newentryid);
    }

    async editEntryOnline(entryId: number, data: DatabaseEntryFieldValue[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<Notifications & { updated: boolean }>('mod_data_update_entry', {
            entryid: entryId,
            data,
        });

        // `updated` decides, not the notifications: a refusal without any still throws, with two
        // empty lists.
        if (!readReceipt(answer, 'updated').updated) {
            throw new FieldsError(answer.fieldnotifications ?? [], answer.generalnotifications);
        }
    }

    async deleteEntryOnline(entryId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write('mod_data_delete_entry', { entryid: entryId });
    }

    async approveEntryOnline(entryId: number, approve: boolean, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write('mod_data_approve_entry', { entryid: entryId, approve });
    }

    /**
     * Notes what the site has just taken: when the connection ends now, people go on with that.
     *
     * @param change Nothing for an entry that was deleted.
     */
    async keepEntry(
        dataId: number,
        entryId: number,
        change: ((entry: DatabaseEntry) => Partial<DatabaseEntry>) | undefined,
        siteId: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Unpacks the entry, since `change` expects contents by field id, lays the partial result
        // over it and packs it again for the cache. Other entries go back as they came.
        const apply = (sent: SentEntry): SentEntry => {
            const entry = formatEntryContents(sent);

            return change && sent.id === entryId ? parseEntryContents({ ...entry, ...change(entry) }) : sent;
        };
        // 0 is in the key of lists read without a group. The entry's own group is learnt from its
        // cached record, so that step has to come before the loop. A set keeps group 0 from being
        // edited twice.
        const groups = new Set([0]);

        await site.editWsCacheForKey<{ entry: SentEntry }>(this.getEntryCacheKey(dataId, entryId), answer => {
            groups.add(answer.entry.groupid);
            answer.entry = apply(answer.entry);
        });
        for (const groupId of groups) {
            await site.editWsCacheForKey<{ entries: SentEntry[] }>(
                this.getDataKey(dataId, 'entries', groupId),
                answer => {
                    // Without `change` the entry is dropped: of ids 5, 6 and 7, the deletion of 6
                    // leaves 5 and 7. With it the filter keeps them all.
                    answer.entries = answer.entries.filter(({ id }) => change || id !== entryId).map(apply);
                },
            );
        }
    }

    // Forgetting.

    /** All that is known of a database but its own record. */
    async invalidateDatabaseWSData(dataId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getDataKey(dataId, ''));
    }

    /** Of all groups. */
    async invalidateDatabaseAccessInformationData(dataId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getDataKey(dataId, 'access'));
    }

    getEntryCacheKey(dataId: number, entryId: number): string {
        return this.getDataKey(dataId, 'entry', entryId);
    }

    /**
     * The keys are built from the record's own `id`, not from that of the course module.
     */
    protected override invalidateDetails({ id }: DatabaseActivity, siteId: string): Promise<unknown> {
        return this.invalidateDatabaseWSData(id, siteId);
    }

    /**
     * The kind stands before the ids, so that a key without ids can serve as the beginning of
     * those that have them. The invalidating methods rely on this order.
     */
    private getDataKey(dataId: number, kind: string, ...ids: number[]): string {
        return this.getCacheKey('data', dataId, kind, ...ids);
    }
}

export const AddonModData = makeSingleton(AddonModDataProvider);

/**
 * Undoes `formatEntryContents`, so that the next reading from the cache can format the entry
 * again.
 */
const parseEntryContents = (entry: DatabaseEntry): SentEntry => ({
    ...entry,
    contents: Object.values(entry.contents),
});

/**
 * Contents of fields 4 and 7 get the keys 4 and 7. Absent contents become an empty map, and if a
 * field came twice, the later content would win.
 */
function formatEntryContents({ contents = [], ...entry }: SentEntry): DatabaseEntry {
    return { ...entry, contents: Object.fromEntries(contents.map(content => [content.fieldid, content])) };
}
