/*
 * Finds out which filters apply in given contexts of a site, and formats texts. A question goes
 * first to the cache in memory, then joins a reading of the same list that is still under way, and
 * otherwise goes on to the site; the answer is sorted by context, stored in memory and returned.
 * The system is asked about through the site home, and its entries are derived from what comes
 * back. `formatText` stands apart from this path: it passes the filters it was given on to the
 * delegate and does the rest with text helpers.
 */
import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreFilterDelegate } from './filter-delegate';

/** What a text belongs to on the site. */
export interface FilterContextRef {
    /** "system", "user", "coursecat", "course", "module" or "block". */
    contextlevel: string;
    instanceid: number;
}

/** One of the site's filters in one context. States: 1 on, -1 off, 0 as inherited. */
export interface FilterData extends FilterContextRef {
    /**
     * Is -1 in the entries derived for the system, because the answer holds the context id of the
     * site home instead.
     */
    contextid: number;
    filter: string;
    /**
     * Becomes the `localstate` of the system's entry when the filter was read through the site
     * home.
     */
    inheritedstate: number;
    localstate: number;
}

/**
 * With none of these set a text comes back as it is: filtering needs a context level, and the
 * other steps have to be asked for.
 */
export interface CoreFilterFormatTextOptions {
    /** Leaves out the tags. */
    clean?: boolean;

    /** With `clean`: line breaks become spaces. */
    singleLine?: boolean;

    /** Shortens to this many characters. */
    shortenLength?: number;
    highlight?: string;

    /** Whether the filters run; never without a context. */
    filter?: boolean;
    contextLevel?: string;
    courseId?: number;

    /** The site gave the text unfiltered. */
    wsNotFiltered?: boolean;
}

/** Filters by level and instance of the context. */
export type FiltersByContext = Record<string, Record<number, FilterData[]>>;

/** Sites refuse longer lists. */
const MAX_CONTEXTS = 300;

/** Tells which filters a text needs, and turns texts of the site into what the screen shows. */
@Injectable({ providedIn: 'root' })
export class CoreFilterProvider {
    protected readonly ROOT_CACHE_KEY = 'zqFilter:';

    /** By site id, level and instance: looking hundreds of contexts up in the database takes long. */
    protected readonly contextsCache: Record<
        string,
        Record<string, Record<number, { filters: FilterData[]; time: number }>>
    > = {};

    /** Questions without an answer yet: all texts of a list come with the same one at once. */
    private readonly readings = new Map<string, Promise<FiltersByContext>>();

    /**
     * Drops what is remembered of the one site the event names; other sites keep theirs.
     */
    constructor() {
        CoreEvents.onMultiple([CoreEvents.WS_CACHE_INVALIDATED, CoreEvents.SITE_STORAGE_DELETED], ({ siteId }) => {
            delete this.contextsCache[siteId];
        });
    }

    /** Filters, cleans, shortens and highlights, in this order. */
    async formatText(
        text: string | undefined | null,
        options: CoreFilterFormatTextOptions = {},
        filters?: FilterData[],
        siteId?: string,
    ): Promise<string> {
        if (!text || typeof text !== 'string') {
            return '';
        }

        // A missing `filter` counts as true, but without a context level it ends up false, even if
        // the caller set it.
        const usedOptions = {
            ...options,
            clean: options.clean ?? false,
            filter: (options.filter ?? true) && !!options.contextLevel,
        };

        if (usedOptions.filter) {
            text = await CoreFilterDelegate.filterText(text, filters, usedOptions, [], siteId);
        }
        if (usedOptions.clean) {
            text = CoreTextUtils.cleanTags(text, { singleLine: usedOptions.singleLine });
        }
        // Runs after the cleaning, so with `clean` the tags do not count towards the length. Zero
        // or a negative length leaves the text whole.
        if (usedOptions.shortenLength && usedOptions.shortenLength > 0) {
            text = CoreTextUtils.shortenText(text, usedOptions.shortenLength);
        }
        // Comes last, so that what it adds is neither cleaned away nor counted in the length.
        if (usedOptions.highlight) {
            text = CoreTextUtils.highlightText(text, usedOptions.highlight);
        }

        return text;
    }

    async getAvailableInContexts(contexts: FilterContextRef[], siteId?: string): Promise<FiltersByContext> {
        if (!contexts.length) {
            return {};
        }

        const site = await CoreSites.getSite(siteId);
        // A hit needs every context of the list; a single gap sends the whole list on to the site.
        const cached = this.getFromMemoryCache(contexts, site);
        if (cached) {
            return cached;
        }

        // Built from the list as asked, before the system is replaced. The system alone and the
        // site home alone lead to the same request but to differently sorted results, so they must
        // not share a promise.
        const key = site.getId() + this.getAvailableInContextsCacheKey(contexts);
        // The entry goes away on success and on failure alike, so a failed reading is not handed
        // to later callers and the next call tries again.
        const reading =
            this.readings.get(key) ??
            this.readAvailableInContexts(contexts, site).finally(() => this.readings.delete(key));
        this.readings.set(key, reading);

        return reading;
    }

    async getAvailableInContext(contextLevel: string, instanceId: number, siteId?: string): Promise<FilterData[]> {
        const result = await this.getAvailableInContexts(
            [{ contextlevel: contextLevel, instanceid: instanceId }],
            siteId,
        );

        return result[contextLevel]?.[instanceId] ?? [];
    }

    async invalidateAvailableInContexts(contexts: FilterContextRef[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getAvailableInContextsCacheKey(contexts));
    }

    /**
     * Reaches the stored answers for whatever lists were asked, since their keys all begin with
     * this prefix.
     */
    async invalidateAllAvailableInContext(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getAvailableInContextsPrefixCacheKey());
    }

    async checkFiltersDisabled(siteId?: string): Promise<boolean> {
        return this.checkFiltersDisabledInSite(await CoreSites.getSite(siteId));
    }

    /** Sites can spare themselves the question which filters are on: then all that the app knows count as on. */
    checkFiltersDisabledInSite(site?: CoreSite): boolean {
        // Without a given or current site the answer is false.
        return !!(site ?? CoreSites.getCurrentSite())?.isFeatureDisabled('CoreFilterDelegate');
    }

    /** The site is never asked for the system's filters; the site home inherits their states. */
    protected replaceSystemContext(
        contexts: FilterContextRef[],
        site: CoreSite,
    ): { hadSystemContext: boolean; hadSiteHomeContext: boolean } {
        const position = contexts.findIndex(({ contextlevel }) => contextlevel === 'system');
        if (position < 0) {
            return { hadSystemContext: false, hadSiteHomeContext: false };
        }

        const siteHome = { contextlevel: 'course', instanceid: site.getSiteHomeId() };
        const hadSiteHomeContext = contexts.some(context => isSameContext(context, siteHome));
        // Changes the array in place, which is why the caller passes a copy. If the site home is
        // course 1, system and course 5 become course 1 and course 5, while system and course 1
        // become course 1 alone, so that it is not sent twice.
        contexts.splice(position, 1, ...(hadSiteHomeContext ? [] : [siteHome]));

        return { hadSystemContext: true, hadSiteHomeContext };
    }

    protected classifyFilters(
        contexts: FilterContextRef[],
        filters: FilterData[],
        hadSystemContext: boolean,
        hadSiteHomeContext: boolean,
        site: CoreSite,
    ): FiltersByContext {
        const result: FiltersByContext = {};
        // Contexts without filters get an empty list too. It is stored like the others; if it were
        // missing, the cache in memory would count the context as unknown and the site would be
        // asked again.
        for (const { contextlevel, instanceid } of contexts) {
            (result[contextlevel] ??= {})[instanceid] = [];
        }

        // The whole answer belongs to the one context asked for, so there is nothing to sort. The
        // system is left out here because its entries still have to be derived.
        if (contexts.length === 1 && !hadSystemContext) {
            const [{ contextlevel, instanceid }] = contexts;
            result[contextlevel][instanceid] = filters;

            return result;
        }

        const siteHome = { contextlevel: 'course', instanceid: site.getSiteHomeId() };
        const add = (filter: FilterData): void => {
            ((result[filter.contextlevel] ??= {})[filter.instanceid] ??= []).push(filter);
        };

        for (const filter of filters) {
            if (!hadSystemContext || !isSameContext(filter, siteHome)) {
                add(filter);
                continue;
            }

            // The site home's own entry is kept if it was asked for; otherwise it served just to
            // learn about the system.
            if (hadSiteHomeContext) {
                add(filter);
            }
            // What the site home inherits is the system's state. With `inheritedstate` 1 and
            // `localstate` -1 the filter is off on the site home, yet the system's entry gets
            // `localstate` 1. The copy leaves the original entry as it was. Entries are filed
            // under instance 0, so the system has to be asked for with that id.
            add({
                ...filter,
                contextlevel: 'system',
                instanceid: 0,
                contextid: -1,
                localstate: filter.inheritedstate,
            });
        }

        return result;
    }

    protected getFromMemoryCache(contexts: FilterContextRef[], site: CoreSite): FiltersByContext | undefined {
        const siteCache = this.contextsCache[site.getId()];
        if (!siteCache) {
            return undefined;
        }

        const isOnline = CoreNetwork.isOnline();
        const oldest = Date.now() - site.getExpirationDelay(CoreSite.FREQUENCY_RARELY);
        const result: FiltersByContext = {};

        for (const { contextlevel, instanceid } of contexts) {
            const entry = siteCache[contextlevel]?.[instanceid];
            // Age counts only while online; offline an old entry is better than a request that
            // cannot be made.
            if (!entry || (isOnline && entry.time < oldest)) {
                return undefined;
            }

            // This is the cached array itself, not a copy: changing it would change later answers.
            (result[contextlevel] ??= {})[instanceid] = entry.filters;
        }

        return result;
    }

    protected storeInMemoryCache(filters: FiltersByContext, siteId: string): void {
        const siteCache = (this.contextsCache[siteId] ??= {});
        const time = Date.now();

        for (const [level, instances] of Object.entries(filters)) {
            for (const [instanceId, instanceFilters] of Object.entries(instances)) {
                (siteCache[level] ??= {})[Number(instanceId)] = { filters: instanceFilters, time };
            }
        }
    }

    /**
     * The order of the contexts is part of the key, so the same contexts in another order are a
     * different question.
     */
    protected getAvailableInContextsCacheKey(contexts: FilterContextRef[]): string {
        return this.getAvailableInContextsPrefixCacheKey() + JSON.stringify(contexts);
    }

    protected getAvailableInContextsPrefixCacheKey(): string {
        return `${this.ROOT_CACHE_KEY}availableInContexts:`;
    }

    private async readAvailableInContexts(contexts: FilterContextRef[], site: CoreSite): Promise<FiltersByContext> {
        // The original list must stay untouched, because the sorting below still needs to see the
        // system in it.
        const contextsToSend = [...contexts];
        const { hadSystemContext, hadSiteHomeContext } = this.replaceSystemContext(contextsToSend, site);

        const { filters } = await site.read<{ filters: FilterData[] }>(
            'core_filters_get_available_in_context',
            { contexts: contextsToSend },
            {
                cacheKey: this.getAvailableInContextsCacheKey(contextsToSend),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                splitRequest: { param: 'contexts', maxLength: MAX_CONTEXTS },
                ...CoreSites.getReadingStrategyPreSets(ReadingStrategy.STALE_WHILE_REVALIDATE),
            },
        );

        const result = this.classifyFilters(contexts, filters, hadSystemContext, hadSiteHomeContext, site);
        // Reached only after a successful reading, so a failure leaves the cache in memory as it
        // was.
        this.storeInMemoryCache(result, site.getId());

        return result;
    }
}

export const CoreFilter = makeSingleton(CoreFilterProvider);

/**
 * Compares just level and instance, so whole filters can be passed as well as plain contexts.
 */
function isSameContext(a: FilterContextRef, b: FilterContextRef): boolean {
    return a.contextlevel === b.contextlevel && a.instanceid === b.instanceid;
}
