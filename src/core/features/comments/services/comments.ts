import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { renewPages } from '@core/classes/outbox/renew-pages';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { COMMENTS_FEATURE } from '@core/site-protocol/comments';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { readId } from '@core/utils/read-id';
import { CoreCommentsOffline } from './comments-offline';
import { CoreCommentsSync, DELETED_COMMENTS, NEW_COMMENTS } from './comments-sync';
import type { CommentEntry, CommentItem, CommentsListAnswer } from './types';

const CACHE_KEY = 'mmComments:';

/** Reads and writes comments on whatever can be commented, also without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreCommentsProvider {
    /** The user has written or deleted a comment. */
    static readonly COMMENTS_COUNT_CHANGED_EVENT = 'core_comments_count_changed';

    /** Screens raise it to have the comments that they hold read anew. */
    static readonly REFRESH_COMMENTS_EVENT = 'core_comments_refresh_comments';

    /** Older sites don't tell how many comments there are on a page: it is the longest that was seen, by site. */
    private readonly pageSizes = new Map<string, { size: number; isSure: boolean }>();

    /** @param page Counts from 0, which has the newest comments. */
    async getComments(
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        page = 0,
        siteId?: string,
    ): Promise<CommentsListAnswer> {
        return this.read(toItem(contextLevel, instanceId, component, itemId, area), page, {}, siteId);
    }

    /** Brings up to date what the device has of them. */
    renew(item: CommentItem, siteId: string): Promise<void> {
        return renewPages(async (page, readingStrategy) => {
            await this.read(item, page, CoreSites.getReadingStrategyPreSets(readingStrategy), siteId);

            // Only the oldest would move to a page that the device lacks.
            return false;
        });
    }

    /** A page of comments as the site has them now, the newest first. */
    async getPageOnSite(item: CommentItem, page: number, siteId: string): Promise<CommentEntry[]> {
        const preSets = { getFromCache: false, saveToCache: false, emergencyCache: false };

        return (await this.read(item, page, preSets, siteId)).comments;
    }

    /** The number to show, such as "14+" on sites that don't tell it. "-1" when it isn't known. */
    async getCommentsCount(
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<string> {
        const countPage = async (page: number): Promise<{ count: number; isExact: boolean }> => {
            try {
                const answer = await this.getComments(contextLevel, instanceId, component, itemId, area, page, siteId);

                return { count: answer.count ?? answer.comments.length, isExact: answer.count !== undefined };
            } catch {
                return { count: -1, isExact: false };
            }
        };
        const { count, isExact } = await countPage(0);
        const pageSize = this.getPageSizeOfSite(siteId);

        if (isExact || count < pageSize.size) {
            return String(count);
        }
        if (!pageSize.isSure) {
            if ((await countPage(1)).count <= 0) {
                return String(count);
            }
            pageSize.isSure = true;
        }

        return `${pageSize.size - 1}+`;
    }

    /** How many comments a full page has on sites that don't tell their number. */
    getPageSize(siteId = CoreSites.getCurrentSiteId()): number {
        return this.getPageSizeOfSite(siteId).size;
    }

    /**
     * @param content As the user has typed it.
     * @returns The site's record, or false if the site gets the comment later. Rejects when the site has refused it.
     */
    async addComment(
        content: string,
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        siteId?: string,
    ): Promise<Partial<CommentEntry> | false> {
        const item = toItem(contextLevel, instanceId, component, itemId, area);
        const row = await CoreCommentsOffline.saveComment(content, item, siteId);

        const answer = await CoreCommentsSync.deliverForAnswer(NEW_COMMENTS, row, siteId);

        return !!answer && (answer.comment ?? { id: answer.newId });
    }

    async addCommentOnline(content: string, item: CommentItem, siteId?: string): Promise<CommentEntry> {
        const site = await CoreSites.getSite(siteId);
        const html = CoreTextUtils.replaceNewLines(CoreTextUtils.escapeHTML(content), '<br>');

        const [comment] = await site.write<CommentEntry[]>('core_comment_add_comments', {
            comments: [{ ...getItemOf(item), content: html }],
        });
        const id = readId(comment?.id);
        // The connection may end before the comments are read again.
        await ignoreErrors(
            site.editWsCacheForKey<CommentsListAnswer>(getCacheKey(item), stored => {
                // Older sites don't tell the number: there the length of a page counts.
                if (stored.count !== undefined && !stored.comments.some(known => known.id === id)) {
                    stored.comments.unshift(comment);
                    stored.count++;
                }
            }),
        );
        await ignoreErrors(this.invalidateItem(item, site.getId()));

        return { ...comment, id };
    }

    /** Returns like `addComment`. */
    async deleteComment(comment: CommentItem & { id: number }, siteId?: string): Promise<boolean> {
        const row = await CoreCommentsOffline.deleteComment(comment.id, getItemOf(comment), siteId);

        return CoreCommentsSync.deliver(DELETED_COMMENTS, row, siteId);
    }

    async deleteCommentsOnline(commentIds: number[], item: CommentItem, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('core_comment_delete_comments', { comments: commentIds }, { responseExpected: false });
        await ignoreErrors(this.invalidateItem(item, site.getId()));
    }

    /** Whether the site lets the app write and delete comments. */
    async isAddCommentsAvailable(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        return !this.areCommentsDisabledInSite(site) && site.wsAvailable('core_comment_add_comments');
    }

    areCommentsDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled(COMMENTS_FEATURE);
    }

    invalidateCommentsData(
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        siteId?: string,
    ): Promise<void> {
        return this.invalidateItem(toItem(contextLevel, instanceId, component, itemId, area), siteId);
    }

    async invalidateItem(item: CommentItem, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(getCacheKey(item));
    }

    /** For the comments on all things of an activity, or of another place. */
    async invalidateCommentsByInstance(contextLevel: string, instanceId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKeyStartingWith(getPrefixCacheKey(contextLevel, instanceId));
    }

    private async read(
        item: CommentItem,
        page: number,
        preSets: WSPreSets,
        siteId?: string,
    ): Promise<CommentsListAnswer> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.read<CommentsListAnswer>(
            'core_comment_get_comments',
            { ...getItemOf(item), page },
            { cacheKey: getCacheKey(item), updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...preSets },
        );

        if (!answer.comments) {
            throw new CoreError('No comments returned');
        }
        if (answer.count === undefined) {
            const pageSize = this.getPageSizeOfSite(site.getId());
            pageSize.size = Math.max(pageSize.size, answer.comments.length);
        }

        return answer;
    }

    private getPageSizeOfSite(siteId: string): { size: number; isSure: boolean } {
        const pageSize = this.pageSizes.get(siteId) ?? { size: 1, isSure: false };
        this.pageSizes.set(siteId, pageSize);

        return pageSize;
    }
}

export const CoreComments = makeSingleton(CoreCommentsProvider);

function toItem(
    contextlevel: string,
    instanceid: number,
    component: string,
    itemid: number,
    area: string,
): CommentItem {
    return { contextlevel, instanceid, component, itemid, area };
}

/** Rows have more members, which a site would refuse. */
function getItemOf({ contextlevel, instanceid, component, itemid, area }: CommentItem): CommentItem {
    return { contextlevel, instanceid, component, itemid, area };
}

function getPrefixCacheKey(contextLevel: string, instanceId: number): string {
    return `${CACHE_KEY}comments:${contextLevel}:${instanceId}:`;
}

function getCacheKey({ contextlevel, instanceid, component, itemid, area }: CommentItem): string {
    return `${getPrefixCacheKey(contextlevel, instanceid)}${component}:${itemid}:${area}`;
}
