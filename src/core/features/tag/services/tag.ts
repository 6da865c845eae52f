/*
 * Fetches tag clouds, tag collections and tagged things from a site, and marks stored answers as
 * outdated. A read resolves the site first, then sends the request together with a cache key made
 * from its arguments. The invalidate methods build their keys through the same helpers, so a
 * caller has to pass the values that were used for reading, or another entry is hit. The limit of
 * a cloud and the page of an index stay out of the keys. Failures reach the caller as errors,
 * except when asking whether a site has tags.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { NO_TAGS_FOUND } from '@core/site-protocol/tag';
import { ignoreErrors } from '@core/utils/promises';
import { areTagsEnabled } from '../enabled';
import type { TagCloud, TagCollection, TagIndexArea } from './types';

/** Reads the tags of a site, and what has them. */
@Injectable({ providedIn: 'root' })
export class CoreTagProvider {
    /**
     * Serves as the default and also takes the place of a limit of 0.
     */
    static readonly SEARCH_LIMIT = 150;

    /**
     * Comes first in each key built here, which keeps them apart from the keys of other features.
     */
    protected static readonly ROOT_CACHE_KEY = 'CoreTag:';

    /** Whether a site has tags; without one, the current site. */
    areTagsAvailableInSite(site: CoreSite | undefined = CoreSites.getCurrentSite()): boolean {
        return areTagsEnabled(site);
    }

    /** Like `areTagsAvailableInSite`; a site that can't be loaded has none. */
    async areTagsAvailable(siteId?: string): Promise<boolean> {
        // A failed load ends up as a missing site here, so the method answers false instead of
        // rejecting.
        const site = await ignoreErrors(CoreSites.getSite(siteId));

        // The check for a site has to come first: handing on `undefined` would set off the default
        // parameter, and the answer would be about the current site.
        return !!site && this.areTagsAvailableInSite(site);
    }

    /** The tags that are used most, or those whose names contain a text. */
    async getTagCloud(
        collectionId = 0,
        isStandard = false,
        sort = 'name',
        search = '',
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        limit = CoreTagProvider.SEARCH_LIMIT,
        siteId?: string,
    ): Promise<TagCloud> {
        const site = await CoreSites.getSite(siteId);

        // Default parameters replace only `undefined`, so the `||` is what turns a limit of 0 into
        // 150. The limit isn't handed to the key, so calls that differ only in it share one.
        return site.read(
            'core_tag_get_tag_cloud',
            {
                tagcollid: collectionId,
                isstandard: isStandard,
                limit: limit || CoreTagProvider.SEARCH_LIMIT,
                sort,
                search,
                fromctx: fromContextId,
                ctx: contextId,
                rec: recursive,
            },
            {
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                cacheKey: this.getTagCloudKey(
                    collectionId,
                    isStandard,
                    sort,
                    search,
                    fromContextId,
                    contextId,
                    recursive,
                ),
                getFromCache: search !== '',
            },
        );
    }

    /**
     * The answer may be null or lack its list, and both cases throw. An empty list is a valid
     * answer and is returned.
     */
    async getTagCollections(siteId?: string): Promise<TagCollection[]> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.read<{ collections?: TagCollection[] } | null>(
            'core_tag_get_tag_collections',
            {},
            { updateFrequency: CoreSite.FREQUENCY_RARELY, cacheKey: this.getTagCollectionsKey() },
        );

        if (!answer?.collections) {
            throw new CoreError('Cannot fetch tag collections');
        }

        return answer.collections;
    }

    /** What has a tag, kind by kind. An id of 0 looks for the name. */
    async getTagIndexPerArea(
        id: number,
        name = '',
        collectionId = 0,
        areaId = 0,
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        page = 0,
        siteId?: string,
    ): Promise<TagIndexArea[]> {
        const site = await CoreSites.getSite(siteId);
        // The page goes into the request but not into the cache key below, which is why one
        // invalidation is enough for all pages of a tag.
        const tagindex = {
            id,
            tag: name,
            tc: collectionId,
            ta: areaId,
            excl: true,
            from: fromContextId,
            ctx: contextId,
            rec: recursive,
            page,
        };
        let areas: TagIndexArea[] | null;

        try {
            areas = await site.read(
                'core_tag_get_tagindex_per_area',
                { tagindex },
                {
                    updateFrequency: CoreSite.FREQUENCY_OFTEN,
                    cacheKey: this.getTagIndexPerAreaKey(
                        id,
                        name,
                        collectionId,
                        areaId,
                        fromContextId,
                        contextId,
                        recursive,
                    ),
                },
            );
        } catch (error) {
            // Only the message changes, and the same error object is thrown on, so callers can
            // still tell the case by its `errorcode`. The text names the tag, or the id where
            // there is no name: id 7 without a name shows 7. Other errors pass untouched.
            if (error instanceof CoreWSError && error.errorcode === NO_TAGS_FOUND) {
                error.message = Translate.instant('core.tag.notagsfound', { $a: name || id || '' });
            }

            throw error;
        }

        // Stands for a missing answer only; an empty list of areas is returned as it is.
        if (!areas) {
            throw new CoreError('Cannot fetch tag index per area');
        }

        return areas;
    }

    // Having stored answers read anew.

    async invalidateTagCloud(
        collectionId = 0,
        isStandard = false,
        sort = 'name',
        search = '',
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The order of the values must be the one that `getTagCloud` uses, since the key holds
        // them by position.
        await site.invalidateWsCacheForKey(
            this.getTagCloudKey(collectionId, isStandard, sort, search, fromContextId, contextId, recursive),
        );
    }

    async invalidateTagCollections(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getTagCollectionsKey());
    }

    /** All pages. */
    async invalidateTagIndexPerArea(
        id: number,
        name = '',
        collectionId = 0,
        areaId = 0,
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(
            this.getTagIndexPerAreaKey(id, name, collectionId, areaId, fromContextId, contextId, recursive),
        );
    }

    protected getTagCloudKey(...values: (string | number | boolean)[]): string {
        return this.getKey('cloud', ...values);
    }

    protected getTagCollectionsKey(): string {
        return this.getKey('collections');
    }

    protected getTagIndexPerAreaKey(...values: (string | number | boolean)[]): string {
        return this.getKey('index', ...values);
    }

    /**
     * Joins the parts with colons behind the common prefix. A cloud of collection 2, not standard,
     * sorted by name, searching "math" in contexts 0 and 0, recursive, gets
     * `CoreTag:cloud:2:0:name:math:0:0:1`. Changing the order or the form of a part changes the
     * keys of reads and invalidations alike, so answers stored before are no longer found.
     */
    private getKey(...parts: (string | number | boolean)[]): string {
        // Booleans become 1 or 0; numbers and texts stay as they are.
        const texts = parts.map(part => (typeof part === 'boolean' ? Number(part) : part));

        return CoreTagProvider.ROOT_CACHE_KEY + texts.join(':');
    }
}

export const CoreTag = makeSingleton(CoreTagProvider);
