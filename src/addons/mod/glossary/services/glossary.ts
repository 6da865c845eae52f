import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { GLOSSARY_ALL_CATEGORIES } from '@core/site-protocol/glossary';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { readId } from '@core/utils/read-id';
import { isGoneFromSite } from '@core/utils/site-refusals';
import { GLOSSARY_COMPONENT } from '../component';
import { ENTRIES_TABLE_NAME, type GlossaryEntryIndexRow } from './database/glossary';
import { GLOSSARY_ENTRY_DELETED, GLOSSARY_ENTRY_UPDATED } from './events';
import { AddonModGlossaryOffline, type GlossaryEntryOptions, type UnsentGlossaryEntry } from './glossary-offline';
import { AddonModGlossarySync, GLOSSARY_ENTRIES } from './glossary-sync';
import type {
    GlossaryCategory,
    GlossaryEntriesPage,
    GlossaryEntry,
    GlossaryEntryResult,
    GlossaryRecord,
} from './types';

export interface GlossaryEntriesReadOptions extends ActivityWsOptions {
    /** How many entries come before. */
    from?: number;
    limit?: number;
}

/** As many as travel in one request. */
const PAGES_AT_ONCE = 10;

/** Whether the newest come first, or what has changed last. */
export type GlossaryDateOrder = 'CREATION' | 'UPDATE';

/** Reads glossaries in their orders, and takes new entries, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossaryProvider extends CoreCourseActivityServiceBase<GlossaryRecord> {
    static readonly COMPONENT = GLOSSARY_COMPONENT;
    static readonly LIMIT_ENTRIES = 25;
    static readonly LIMIT_CATEGORIES = 50;
    static readonly SHOW_ALL_CATEGORIES = GLOSSARY_ALL_CATEGORIES;

    constructor() {
        super({ modName: 'glossary', component: GLOSSARY_COMPONENT, listName: 'glossaries' });
    }

    getGlossary(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<GlossaryRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    // Lists.

    /** All entries by their concepts. The device remembers where each stands, to find it again without a connection. */
    async getEntriesByLetter(
        glossaryId: number,
        options: GlossaryEntriesReadOptions = {},
    ): Promise<GlossaryEntriesPage> {
        const page = await this.readEntries('letter', glossaryId, { letter: 'ALL' }, options);

        if ((options.limit ?? AddonModGlossaryProvider.LIMIT_ENTRIES) === AddonModGlossaryProvider.LIMIT_ENTRIES) {
            void ignoreErrors(this.storeEntries(glossaryId, page.entries, options.from ?? 0, options.siteId));
        }

        return page;
    }

    async getEntriesByCategory(glossaryId: number, options?: GlossaryEntriesReadOptions): Promise<GlossaryEntriesPage> {
        const page = await this.readEntries('category', glossaryId, { categoryid: GLOSSARY_ALL_CATEGORIES }, options);
        const names = await Promise.all(page.entries.map(({ categoryname }) => getPlainName(categoryname)));

        return { ...page, entries: page.entries.map((entry, index) => ({ ...entry, categoryname: names[index] })) };
    }

    getEntriesByDate(
        glossaryId: number,
        order: GlossaryDateOrder,
        options?: GlossaryEntriesReadOptions,
    ): Promise<GlossaryEntriesPage> {
        return this.readEntries('date', glossaryId, { order, sort: 'DESC' }, options, [order]);
    }

    getEntriesByAuthor(glossaryId: number, options?: GlossaryEntriesReadOptions): Promise<GlossaryEntriesPage> {
        return this.readEntries('author', glossaryId, { letter: 'ALL', field: 'LASTNAME', sort: 'ASC' }, options);
    }

    getEntriesBySearch(
        glossaryId: number,
        query: string,
        fullSearch: boolean,
        options?: GlossaryEntriesReadOptions,
    ): Promise<GlossaryEntriesPage> {
        const parameters = { query, fullsearch: fullSearch, order: 'CONCEPT', sort: 'ASC' };

        return this.readEntries('search', glossaryId, parameters, options, [query, String(fullSearch)]);
    }

    /** Searches what is on the device, as the site would: all words of the query, in concepts and definitions. */
    async getStoredEntriesBySearch(
        glossaryId: number,
        query: string,
        { from, ...options }: GlossaryEntriesReadOptions = {},
    ): Promise<GlossaryEntriesPage> {
        const words = fold(query).split(/\s+/).filter(Boolean);
        const all = await this.fetchAllEntries(page => this.getEntriesByLetter(glossaryId, page), {
            ...options,
            readingStrategy: ReadingStrategy.PREFER_CACHE,
        });
        const entries = all.filter(({ concept, definition }) => {
            const text = fold(`${concept} ${definition}`);

            return words.every(word => text.includes(word));
        });

        return { entries: entries.slice(from), count: entries.length };
    }

    /** All pages of a list, in their order. */
    async fetchAllEntries(
        fetchPage: (options: GlossaryEntriesReadOptions) => Promise<GlossaryEntriesPage>,
        options: ActivityWsOptions = {},
    ): Promise<GlossaryEntry[]> {
        const { LIMIT_ENTRIES } = AddonModGlossaryProvider;
        const first = await fetchPage({ ...options, from: 0 });
        const pages = [first];

        for (let from = LIMIT_ENTRIES; from < first.count; from += LIMIT_ENTRIES * PAGES_AT_ONCE) {
            const starts = Array.from({ length: PAGES_AT_ONCE }, (_, index) => from + index * LIMIT_ENTRIES);

            pages.push(
                ...(await Promise.all(
                    starts.filter(start => start < first.count).map(start => fetchPage({ ...options, from: start })),
                )),
            );
        }

        return pages.flatMap(({ entries }) => entries);
    }

    async getAllCategories(glossaryId: number, options: ActivityWsOptions = {}): Promise<GlossaryCategory[]> {
        const limit = AddonModGlossaryProvider.LIMIT_CATEGORIES;
        const categories: GlossaryCategory[] = [];

        for (let from = 0; ; from += limit) {
            const page = await this.read<{ count: number; categories: GlossaryCategory[] }>(
                'mod_glossary_get_categories',
                { id: glossaryId, from, limit },
                {
                    cacheKey: this.getCacheKey('categories', glossaryId),
                    updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                },
                options,
            );
            categories.push(...page.categories);

            if (from + limit >= page.count) {
                return Promise.all(categories.map(async ({ id, name }) => ({ id, name: await getPlainName(name) })));
            }
        }
    }

    // Single entries.

    /** An entry by its id. Where the site doesn't tell, it is looked for in the lists that the device has. */
    async getEntry(entryId: number, options: ActivityWsOptions = {}): Promise<GlossaryEntryResult> {
        try {
            return await this.readEntry(entryId, options);
        } catch (error) {
            const place = await ignoreErrors(this.getStoredDataForEntry(entryId, options.siteId));
            const entry =
                place &&
                ((await ignoreErrors(this.getEntryFromList(place.glossaryId, entryId, place.from, false, options))) ??
                    (await ignoreErrors(this.getEntryFromList(place.glossaryId, entryId, 0, true, options))));

            if (!entry) {
                throw error;
            }

            return entry;
        }
    }

    /** The entry as the site shows it now, never from the device. */
    getEntryOnSite(entryId: number, siteId?: string): Promise<GlossaryEntryResult> {
        return this.readEntry(entryId, { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId });
    }

    /** The entry as it was written, in all its languages, so that it can be changed. */
    getEntryToEdit(entryId: number, siteId?: string): Promise<GlossaryEntryResult> {
        return this.readEntry(entryId, { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId }, true);
    }

    async getStoredDataForEntry(entryId: number, siteId?: string): Promise<{ glossaryId: number; from: number }> {
        const db = await CoreSites.getSiteDb(siteId);
        const row = await db.getRecord<GlossaryEntryIndexRow>(ENTRIES_TABLE_NAME, { entryid: entryId });

        return { glossaryId: row.glossaryid, from: row.pagefrom };
    }

    async getEntryFromList(
        glossaryId: number,
        entryId: number,
        from: number,
        loadNext: boolean,
        { cmId, siteId }: ActivityWsOptions = {},
    ): Promise<GlossaryEntryResult> {
        const readingStrategy = ReadingStrategy.ONLY_CACHE;
        const { count, entries } = await this.getEntriesByLetter(glossaryId, { cmId, siteId, from, readingStrategy });
        const entry = entries.find(({ id }) => id === entryId);

        if (entry) {
            return { entry, from };
        }
        if (loadNext && entries.length && from + entries.length < count) {
            return this.getEntryFromList(glossaryId, entryId, from + entries.length, true, { cmId, siteId });
        }

        throw new CoreError('Entry not found.');
    }

    // Writing.

    /**
     * Takes a new entry.
     *
     * @param timecreated Names it until the site does.
     * @param isStored Whether it takes the place of one that still waits.
     * @returns The id that the site has given it. Nothing when the site gets it later.
     */
    async addEntry(
        entry: UnsentGlossaryEntry,
        { timecreated = CoreTimeUtils.now(), isStored = false } = {},
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<number | undefined> {
        const row = isStored
            ? await AddonModGlossaryOffline.updateOfflineEntry(
                  await AddonModGlossaryOffline.getOfflineEntry(entry.glossaryid, timecreated, siteId),
                  entry,
                  siteId,
              )
            : await AddonModGlossaryOffline.addOfflineEntry(entry, timecreated, siteId);

        return (await AddonModGlossarySync.deliverForAnswer(GLOSSARY_ENTRIES, row, siteId))?.newId;
    }

    /** @param attachId The draft area with the entry's files. */
    async addEntryOnline(
        glossaryId: number,
        concept: string,
        definition: string,
        options: GlossaryEntryOptions = {},
        attachId?: number,
        siteId?: string,
    ): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const { entryid } = await site.write<{ entryid: number }>('mod_glossary_add_entry', {
            glossaryid: glossaryId,
            ...getContent(concept, definition, options, attachId),
        });

        return readId(entryid);
    }

    async updateEntry(
        glossaryId: number,
        entryId: number,
        concept: string,
        definition: string,
        options: GlossaryEntryOptions = {},
        attachId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { result, warnings } = await site.write<{ result: boolean; warnings?: { message: string }[] }>(
            'mod_glossary_update_entry',
            { entryid: entryId, ...getContent(concept, definition, options, attachId) },
        );

        if (!result) {
            throw new CoreError(warnings?.[0]?.message ?? 'Error updating entry');
        }

        const change = (entry: GlossaryEntry): void => {
            if (entry.id === entryId) {
                entry.concept = CoreTextUtils.escapeHTML(concept);
                entry.definition = CoreTextUtils.replacePluginfileUrls(definition, entry.definitioninlinefiles);
            }
        };
        // The connection may end before they are read again.
        await Promise.allSettled([
            site.editWsCacheForKey<GlossaryEntryResult>(this.getEntryCacheKey(entryId), stored => change(stored.entry)),
            site.editWsCacheForKey<GlossaryEntriesPage>(this.getCacheKey('entries', glossaryId, 'letter'), stored =>
                stored.entries.forEach(change),
            ),
        ]);
        await this.forgetEntry(glossaryId, entryId, site.getId());
        CoreEvents.trigger(GLOSSARY_ENTRY_UPDATED, { glossaryId, entryId }, site.getId());
    }

    async deleteEntry(glossaryId: number, entryId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        try {
            const { result, warnings } = await site.write<{ result?: boolean; warnings?: { message: string }[] }>(
                'mod_glossary_delete_entry',
                { entryid: entryId },
            );

            if (result === false) {
                throw new CoreError(warnings?.[0]?.message ?? Translate.instant('core.errorunreadableanswer'));
            }
        } catch (error) {
            if (!isGoneFromSite(error)) {
                throw error;
            }
        }

        await this.forgetEntry(glossaryId, entryId, site.getId());
        CoreEvents.trigger(GLOSSARY_ENTRY_DELETED, { glossaryId, entryId }, site.getId());
    }

    /** Whether an entry that the device knows of has the concept. */
    async isConceptUsed(
        glossaryId: number,
        concept: string,
        { cmId, siteId, timeCreated }: { cmId?: number; siteId?: string; timeCreated?: number } = {},
    ): Promise<boolean> {
        if (await AddonModGlossaryOffline.isConceptUsed(glossaryId, concept, timeCreated, siteId)) {
            return true;
        }

        const entries = await ignoreErrors(
            this.fetchAllEntries(options => this.getEntriesByLetter(glossaryId, options), {
                readingStrategy: ReadingStrategy.PREFER_CACHE,
                cmId,
                siteId,
            }),
            [],
        );

        return entries.some(entry => getConcept(entry) === concept);
    }

    async canDeleteEntries(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).wsAvailable('mod_glossary_delete_entry');
    }

    async canUpdateEntries(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).wsAvailable('mod_glossary_update_entry');
    }

    // What the site is told.

    /** @param mode How the user leafs through it, such as "letter". */
    logModeView(glossaryId: number, mode: string, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_glossary_view_glossary',
            { id: glossaryId, mode },
            GLOSSARY_COMPONENT,
            glossaryId,
            siteId,
        );
    }

    logEntryView(entryId: number, glossaryId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_glossary_view_entry',
            { id: entryId },
            GLOSSARY_COMPONENT,
            glossaryId,
            siteId,
        );
    }

    // Forgetting.

    invalidateCourseGlossaries(courseId: number, siteId?: string): Promise<void> {
        return this.invalidateActivities(courseId, siteId);
    }

    invalidateCategories(glossaryId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('categories', glossaryId), siteId);
    }

    invalidateEntry(entryId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getEntryCacheKey(entryId), siteId);
    }

    getEntryCacheKey(entryId: number): string {
        return this.getCacheKey('entry', entryId);
    }

    /** Of all glossaries: an entry's key doesn't name its own. */
    async invalidateEntries(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getCacheKey('entry', ''));
    }

    /** All lists of a glossary, searches included. */
    async invalidateLists(glossaryId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getCacheKey('entries', glossaryId, ''));
    }

    protected override async invalidateDetails({ id }: GlossaryRecord, siteId: string): Promise<void> {
        await allPromises([
            this.invalidateEntries(siteId),
            this.invalidateLists(id, siteId),
            this.invalidateCategories(id, siteId),
        ]);
    }

    /** Lists show it, too, and may not be open to hear of the change. */
    private async forgetEntry(glossaryId: number, entryId: number, siteId: string): Promise<void> {
        await Promise.allSettled([this.invalidateEntry(entryId, siteId), this.invalidateLists(glossaryId, siteId)]);
    }

    private readEntry(entryId: number, options: ActivityWsOptions, asWritten = false): Promise<GlossaryEntryResult> {
        return this.read(
            'mod_glossary_get_entry_by_id',
            { id: entryId },
            {
                cacheKey: this.getEntryCacheKey(entryId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                // What is shown is another text.
                ...(asWritten ? { filter: false, rewriteurls: false, saveToCache: false } : {}),
            },
            options,
        );
    }

    private readEntries(
        kind: string,
        glossaryId: number,
        parameters: Record<string, unknown>,
        { from = 0, limit = AddonModGlossaryProvider.LIMIT_ENTRIES, ...options }: GlossaryEntriesReadOptions = {},
        details: string[] = [],
    ): Promise<GlossaryEntriesPage> {
        return this.read(
            `mod_glossary_get_entries_by_${kind}`,
            { id: glossaryId, ...parameters, from, limit },
            {
                cacheKey: this.getCacheKey('entries', glossaryId, kind, ...details),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
            options,
        );
    }

    private async storeEntries(
        glossaryid: number,
        entries: GlossaryEntry[],
        pagefrom: number,
        siteId?: string,
    ): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.insertRecords(
            ENTRIES_TABLE_NAME,
            entries.map(({ id }) => ({ entryid: id, glossaryid, pagefrom })),
        );
    }
}

export const AddonModGlossary = makeSingleton(AddonModGlossaryProvider);

/** As it was typed: sites tell it as markup. */
export const getConcept = ({ concept }: Pick<GlossaryEntry, 'concept'>): string =>
    CoreTextUtils.decodeHTMLEntities(concept);

function getContent(concept: string, definition: string, options: GlossaryEntryOptions, attachId?: number): object {
    const all = attachId ? { ...options, attachmentsid: attachId } : options;

    return {
        concept,
        definition,
        definitionformat: 1,
        options: Object.entries(all).map(([name, value]) => ({
            name,
            value: typeof value === 'boolean' ? Number(value) : value,
        })),
    };
}

/** People look for "Über" as "uber", and not for the names of tags. */
const fold = (html: string): string =>
    CoreTextUtils.cleanTags(html).normalize('NFKD').replace(/\p{M}/gu, '').toLocaleLowerCase();
