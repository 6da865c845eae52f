/*
 * Reads the blocks of a page from the site and divides them into a main and a side list. The
 * observable that asks the site is the base of the other reads: one adds the split, and the
 * promise versions take the first value of either. Reading and invalidating build the cache key
 * with the same method, so they meet only when page and user are the same. Whether the site is at
 * least 4.0 decides if pages can be named and if forced overviews are dropped.
 */
import { Injectable } from '@angular/core';
import { defer, firstValueFrom, map, type Observable, switchMap } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy } from '@core/classes/site/types';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

export interface DashboardBlocksOptions {
    /** A page of blocks, the dashboard unless given. */
    myPage?: string;
    /**
     * Left out or 0 for the site's own user; the request then carries no user id.
     */
    userId?: number;
    siteId?: string;
    readingStrategy?: ReadingStrategy;
}

/**
 * Each block of an answer is in exactly one of the lists, in the order the site gave.
 */
export interface DashboardBlockLists {
    mainBlocks: CourseBlock[];
    sideBlocks: CourseBlock[];
}

/** Reads which blocks the site has put on the user's dashboard and on the page of their courses. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesDashboardProvider {
    /**
     * These values are sent to the site as they are and are part of the cache key.
     */
    static readonly MY_PAGE_DEFAULT = '__default';
    static readonly MY_PAGE_COURSES = '__courses';

    protected readonly ROOT_CACHE_KEY = 'CoreCoursesDashboard:';

    /** Can give stored blocks first and the site's after them. */
    getDashboardBlocksFromWSObservable(options: DashboardBlocksOptions = {}): Observable<CourseBlock[]> {
        const { myPage = CoreCoursesDashboardProvider.MY_PAGE_DEFAULT, userId } = options;

        // Looks the site up anew for each subscription. An error thrown in here reaches the
        // subscriber as an error of the observable, and callers of the promise versions as a
        // rejection.
        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site => {
                const hasPages = site.isVersionGreaterEqualThan('4.0');
                // An older site has a single page and doesn't take the parameter. Without this
                // stop, a request for the courses page would be answered with the blocks of the
                // dashboard.
                if (!hasPages && myPage !== CoreCoursesDashboardProvider.MY_PAGE_DEFAULT) {
                    throw new CoreError('mypage param is no accessible on core_block_get_dashboard_blocks');
                }

                return site
                    .readObservable<{ blocks?: CourseBlock[] }>(
                        'core_block_get_dashboard_blocks',
                        {
                            returncontents: true,
                            ...(hasPages ? { mypage: myPage } : undefined),
                            ...(userId ? { userid: userId } : undefined),
                        },
                        {
                            cacheKey: this.getDashboardBlocksCacheKey(myPage, userId),
                            updateFrequency: CoreSite.FREQUENCY_RARELY,
                            typeExpected: 'record',
                            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                        },
                    )
                    .pipe(
                        map(({ blocks = [] }) =>
                            hasPages ? blocks.filter(block => !isForcedOverview(block)) : blocks,
                        ),
                    );
            }),
        );
    }

    /**
     * Takes the first value and unsubscribes. No reading strategy can be passed this way. The page
     * comes first here, but last in the method that returns the split lists.
     */
    getDashboardBlocksFromWS(myPage?: string, userId?: number, siteId?: string): Promise<CourseBlock[]> {
        return firstValueFrom(this.getDashboardBlocksFromWSObservable({ myPage, userId, siteId }));
    }

    getDashboardBlocksObservable(options: DashboardBlocksOptions = {}): Observable<DashboardBlockLists> {
        return this.getDashboardBlocksFromWSObservable(options).pipe(map(splitBlocks));
    }

    getDashboardBlocks(userId?: number, siteId?: string, myPage?: string): Promise<DashboardBlockLists> {
        return firstValueFrom(this.getDashboardBlocksObservable({ myPage, userId, siteId }));
    }

    /**
     * Page and user must be those of the read: invalidating the default page leaves the stored
     * blocks of the courses page as they are.
     */
    async invalidateDashboardBlocks(myPage?: string, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getDashboardBlocksCacheKey(myPage, userId));
    }

    /** Whether the site can tell its blocks. */
    async isAvailable(siteId?: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).wsAvailable('core_block_get_dashboard_blocks');
    }

    async isDisabled(siteId?: string): Promise<boolean> {
        return this.isDisabledInSite(await CoreSites.getSite(siteId));
    }

    /**
     * Uses the current site if none is given, and answers false when there is no current site
     * either.
     */
    isDisabledInSite(site: CoreSite | undefined = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled('CoreMainMenuDelegate_CoreCoursesDashboard');
    }

    /** @param userId 0 for the site's own user. */
    getDashboardBlocksCacheKey(myPage: string = CoreCoursesDashboardProvider.MY_PAGE_DEFAULT, userId = 0): string {
        // Without arguments the key ends in blocks:__default:0. An omitted user and user 0 share
        // an entry, which fits the request, where both leave the user id out.
        return `${this.ROOT_CACHE_KEY}blocks:${myPage}:${userId}`;
    }
}

export const CoreCoursesDashboard = makeSingleton(CoreCoursesDashboardProvider);

/** Sites force this block onto pages of the browser that the app has no use for. */
function isForcedOverview({ instanceid, name, region }: CourseBlock): boolean {
    // The three conditions have to hold together: an overview with a real instance id, such as 5,
    // is kept even in the forced region.
    return instanceid === 0 && name === 'myoverview' && region === 'forced';
}

/**
 * One block in a known main region decides how the others are read. With content, forced and main,
 * the forced block goes to the side. With forced and my-side-left there is no known main region,
 * so only names that contain "side" go to the side and forced becomes main. The second way keeps
 * the main list from being empty just because a theme uses other names. No blocks give two empty
 * lists.
 */
function splitBlocks(blocks: CourseBlock[]): DashboardBlockLists {
    const isMain = ({ region }: CourseBlock): boolean => region === 'content' || region === 'main';
    const isSide = ({ region }: CourseBlock): boolean => region.includes('side');

    // Themes name their regions as they like.
    return blocks.some(isMain)
        ? { mainBlocks: blocks.filter(isMain), sideBlocks: blocks.filter(block => !isMain(block)) }
        : { mainBlocks: blocks.filter(block => !isSide(block)), sideBlocks: blocks.filter(isSide) };
}
