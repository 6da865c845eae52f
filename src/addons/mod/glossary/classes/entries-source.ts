import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { CoreNetwork } from '@core/services/network';
import { CoreTextUtils } from '@core/services/utils/text';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { OFFLINE_ENTRY_PREFIX } from '../component';
import type { GlossaryOfflineRow } from '../services/database/glossary';
import type { GlossaryEntryChange } from '../services/events';
import { AddonModGlossary, AddonModGlossaryProvider, type GlossaryEntriesReadOptions } from '../services/glossary';
import { AddonModGlossaryOffline } from '../services/glossary-offline';
import type { GlossaryEntriesPage, GlossaryEntry, GlossaryRecord } from '../services/types';

export type GlossaryListItem = GlossaryEntry | GlossaryOfflineRow;

/** An order in which a glossary can be read. */
export interface GlossaryFetchMode {
    key: string;

    /** The site's name of it, which a teacher can allow. */
    viewMode: string;
    label: string;
    read(glossaryId: number, options: GlossaryEntriesReadOptions): Promise<GlossaryEntriesPage>;

    /** What stands above the entries that belong together. */
    getDivider?(entry: GlossaryEntry): string;

    /** By what they belong together, if not by that text: people can share a name. */
    getGroup?(entry: GlossaryEntry): number;
}

export const GLOSSARY_FETCH_MODES: GlossaryFetchMode[] = [
    {
        key: 'letter_all',
        viewMode: 'letter',
        label: 'addon.mod_glossary.byalphabet',
        read: (id, options) => AddonModGlossary.getEntriesByLetter(id, options),
        getDivider: ({ concept }) => getFirstLetter(concept),
    },
    {
        key: 'cat_all',
        viewMode: 'cat',
        label: 'addon.mod_glossary.bycategory',
        read: (id, options) => AddonModGlossary.getEntriesByCategory(id, options),
        getDivider: ({ categoryname }) => categoryname ?? '',
    },
    {
        key: 'newest_first',
        viewMode: 'date',
        label: 'addon.mod_glossary.bynewestfirst',
        read: (id, options) => AddonModGlossary.getEntriesByDate(id, 'CREATION', options),
    },
    {
        key: 'recently_updated',
        viewMode: 'date',
        label: 'addon.mod_glossary.byrecentlyupdated',
        read: (id, options) => AddonModGlossary.getEntriesByDate(id, 'UPDATE', options),
    },
    {
        key: 'author_all',
        viewMode: 'author',
        label: 'addon.mod_glossary.byauthor',
        read: (id, options) => AddonModGlossary.getEntriesByAuthor(id, options),
        getDivider: ({ userfullname }) => userfullname,
        getGroup: ({ userid }) => userid,
    },
];

/** The entries of a glossary in the order that the user has chosen, or those that were found. The pages of the glossary share it. */
export class AddonModGlossaryEntriesSource extends CoreRoutedItemsManagerSource<GlossaryListItem> {
    glossary?: GlossaryRecord;
    fetchMode = GLOSSARY_FETCH_MODES[0];

    /** What is searched for. Without it the whole glossary is shown. */
    query = '';

    /** @param GLOSSARY_PATH_PREFIX Of the entries' pages, where they are below a page that isn't the glossary's own. */
    constructor(
        readonly COURSE_ID: number,
        readonly CM_ID: number,
        readonly GLOSSARY_PATH_PREFIX = '',
    ) {
        super();
    }

    /** The first of those that the glossary allows comes first. */
    get modes(): GlossaryFetchMode[] {
        const allowed = this.glossary?.browsemodes ?? [];

        return allowed.flatMap(viewMode => GLOSSARY_FETCH_MODES.filter(mode => mode.viewMode === viewMode));
    }

    override getItemPath(item: GlossaryListItem): string {
        const slug = isOfflineEntry(item) ? `${OFFLINE_ENTRY_PREFIX}${item.timecreated}` : String(item.id);

        return `${this.GLOSSARY_PATH_PREFIX.replace(':cmId', String(this.CM_ID))}entry/${slug}`;
    }

    async loadGlossary(): Promise<GlossaryRecord> {
        return (this.glossary = await AddonModGlossary.getGlossary(this.COURSE_ID, this.CM_ID));
    }

    async invalidateCache(): Promise<void> {
        await allPromises([
            AddonModGlossary.invalidateCourseGlossaries(this.COURSE_ID),
            this.glossary && AddonModGlossary.invalidateLists(this.glossary.id),
            this.glossary && AddonModGlossary.invalidateCategories(this.glossary.id),
        ]);
    }

    protected override async loadPageItems(
        page: number,
        before: GlossaryListItem[],
    ): Promise<LoadedItemsPage<GlossaryListItem>> {
        const { id } = this.glossary ?? (await this.loadGlossary());
        const waiting = page ? [] : ignoreErrors(AddonModGlossaryOffline.getGlossaryOfflineEntries(id), []);
        const known = new Set(before.flatMap(item => (isOfflineEntry(item) ? [] : getPlace(item))));
        // The device has the pages by where they begin.
        let from = page * AddonModGlossaryProvider.LIMIT_ENTRIES;
        let answer: GlossaryEntriesPage;
        let entries: GlossaryEntry[];

        // Words that were added since have moved the others on: some come again, or a whole page of them.
        do {
            const options = { cmId: this.CM_ID, from };
            answer = await (this.query ? this.search(id, options) : this.fetchMode.read(id, options));
            entries = answer.entries.filter(entry => !known.has(getPlace(entry)));
            from += answer.entries.length;
        } while (!entries.length && answer.entries.length && from < answer.count);

        return {
            items: [
                ...(await waiting).sort((first, second) => first.concept.localeCompare(second.concept)),
                ...entries,
            ],
            hasMoreItems: answer.entries.length > 0 && from < answer.count,
        };
    }

    /** Takes an entry off the list that isn't there any more. */
    remove({ entryId, timecreated }: GlossaryEntryChange): void {
        const isGone = (item: GlossaryListItem): boolean =>
            isOfflineEntry(item) ? item.timecreated === timecreated : item.id === entryId;

        this.setItems(
            (this.getItems() ?? []).filter(item => !isGone(item)),
            !this.isCompleted(),
        );
    }

    /** What is on the device has to do where the site can't be reached. */
    private async search(glossaryId: number, options: GlossaryEntriesReadOptions): Promise<GlossaryEntriesPage> {
        const { query } = this;

        try {
            if (CoreNetwork.isOnline()) {
                return await AddonModGlossary.getEntriesBySearch(glossaryId, query, true, options);
            }
        } catch (error) {
            if (!isPassingTrouble(error)) {
                throw error;
            }
        }

        return AddonModGlossary.getStoredEntriesBySearch(glossaryId, query, options);
    }
}

/** The list. On tablets, it opens its first entry; those that wait change their address when they are sent. */
export class AddonModGlossaryEntriesManager extends CoreListItemsManager<
    GlossaryListItem,
    AddonModGlossaryEntriesSource
> {
    protected override getDefaultItem(): GlossaryListItem | null {
        return this.items.find(item => !isOfflineEntry(item)) ?? null;
    }
}

/** Leads from one entry to the next. */
export class AddonModGlossaryEntryEntriesSwipeManager extends CoreSwipeNavigationItemsManager<
    GlossaryListItem,
    AddonModGlossaryEntriesSource
> {}

export const isOfflineEntry = (item: GlossaryListItem): item is GlossaryOfflineRow => !('id' in item);

/** In the list by categories an entry stands in each of its own. */
const getPlace = ({ categoryname = '', id }: GlossaryEntry): string => `${id} ${categoryname}`;

function getFirstLetter(concept: string): string {
    const text = CoreTextUtils.decodeHTMLEntities(concept.replace(/<[^>]*>/g, '')).trim() || concept;

    return [...text][0]?.toLocaleUpperCase() ?? '';
}
