/*
 * Reads blog entries from a site, reports views to it and drops stored answers. A filter passes
 * through `toFilters` both on its way to the site and into the cache key, so the two can't
 * disagree about what was asked. Callers that change or refresh a list need to pass the same
 * filter to `invalidateEntries` as to `getEntries`.
 */
import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { BLOG_COMMENTS, BLOG_FILTERS } from '@core/site-protocol/blog';
import { isBlogEnabled } from '../enabled';
import type { BlogEntriesAnswer, BlogEntriesFilter } from './types';

const CACHE_KEY = 'addonBlog:';

/** Reads the blog of a site. */
@Injectable({ providedIn: 'root' })
export class AddonBlogProvider {
    static readonly COMPONENT = BLOG_COMMENTS.component;
    static readonly ENTRIES_PER_PAGE = 10;

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return isBlogEnabled(await CoreSites.getSite(siteId));
    }

    /** @param page Counts from 0, which has the newest entries. */
    async getEntries(filter: BlogEntriesFilter = {}, page = 0, siteId?: string): Promise<BlogEntriesAnswer> {
        const site = await CoreSites.getSite(siteId);

        // The key names the filter but not the page, so that one invalidation covers every page of
        // a list.
        return site.read(
            'core_blog_get_entries',
            { filters: toFilters(filter), page, perpage: AddonBlogProvider.ENTRIES_PER_PAGE },
            { cacheKey: getEntriesCacheKey(filter), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
        );
    }

    /** All pages. */
    async invalidateEntries(filter: BlogEntriesFilter = {}, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(getEntriesCacheKey(filter));
    }

    async logView(filter: BlogEntriesFilter = {}, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('core_blog_view_entries', { filters: toFilters(filter) });
    }
}

export const AddonBlog = makeSingleton(AddonBlogProvider);

/** In a lasting order, so that equal filters have one key. */
function toFilters(filter: BlogEntriesFilter): { name: string; value: number }[] {
    return BLOG_FILTERS.flatMap(name => {
        const value = filter[name];

        // Undefined and 0 both mean that the filter isn't used, so `{ courseid: 0 }` shares its
        // key with an empty filter.
        return value ? [{ name, value }] : [];
    });
}

function getEntriesCacheKey(filter: BlogEntriesFilter): string {
    // For example, `{ courseid: 3 }` gives `addonBlog:courseid=3`, and an empty filter gives the
    // bare prefix.
    return (
        CACHE_KEY +
        toFilters(filter)
            .map(({ name, value }) => `${name}=${value}`)
            .join(':')
    );
}
