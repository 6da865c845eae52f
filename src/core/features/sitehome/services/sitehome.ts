/*
 * Decides whether a site's front page has anything to show, which items it lists, and finds its
 * news forum. Availability is settled in steps, cheapest first: the feature must not be disabled,
 * then one known item in the stored config is enough, and only without items are the sections and
 * blocks of the front page's course looked at. The service keeps no state of its own.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { CoreBlockHelper } from '@core/features/block/services/block-helper';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { FRONT_PAGE_ITEMS } from '@core/site-protocol/front-page';
import { makeSingleton } from '@core/singletons/singletons';
import type { ForumRecord } from '@addons/mod/forum/services/types';
import { ignoreErrors } from '@core/utils/promises';

/**
 * COMBO_LIST belongs to this type as well, but getItemName answers LIST_OF_CATEGORIES for it.
 */
export type FrontPageItemName = keyof typeof FRONT_PAGE_ITEMS;

/** The site's front page: a course of its own, and a row of things that the site puts below it. */
@Injectable({ providedIn: 'root' })
export class CoreSiteHomeProvider {
    /** Whether there is anything to see. */
    async isAvailable(siteId?: string): Promise<boolean> {
        // A site that can't be loaded counts as one without a front page, so callers get false and
        // no error.
        try {
            const site = await CoreSites.getSite(siteId);

            if (this.isDisabledInSite(site)) {
                return false;
            }
            const items = await this.getFrontPageItems(site.getStoredConfig('frontpageloggedin'));

            // Sections are requested only when there are no items. If that request fails, the
            // answer is false.
            return items.length > 0 || (await ignoreErrors(this.hasContent(site), false));
        } catch {
            return false;
        }
    }

    /** @param frontpageItemIds The numbers of the items, separated by commas, as the site stores them. */
    async getFrontPageItems(frontpageItemIds?: string): Promise<FrontPageItemName[]> {
        // For '4, 2,9,x,5' parseInt skips the space and turns x into NaN. Neither NaN nor the
        // unknown 9 has a name, so both are dropped.
        const names = (frontpageItemIds ?? '')
            .split(',')
            .map(id => this.getItemName(parseInt(id, 10)))
            .filter(name => name !== undefined);

        // Different numbers can give the same name, so duplicates are removed by name and not by
        // number. A Set keeps the place of the first: 4 and 2 leave one LIST_OF_CATEGORIES, ahead
        // of what 5 gives.
        return [...new Set(names)];
    }

    /** The forum with the site's announcements. */
    async getNewsForum(siteHomeId?: number): Promise<ForumRecord> {
        // Imported at the call, so that this service doesn't load the forum's code with its own.
        const { AddonModForum } = await import('@addons/mod/forum/services/forum');
        // An id of 0 also falls back to the current site's front page, because of the `||`.
        const forums = await AddonModForum.getCourseForums(siteHomeId || CoreSites.getCurrentSiteHomeId());
        const forum = forums.find(({ type }) => type === 'news');

        if (!forum) {
            throw new CoreError('No news forum found');
        }

        return forum;
    }

    /**
     * Unlike getNewsForum it has no fallback, so the caller must give the id of the front page's
     * course.
     */
    async invalidateNewsForum(siteHomeId: number): Promise<void> {
        const { AddonModForum } = await import('@addons/mod/forum/services/forum');

        await AddonModForum.invalidateForumData(siteHomeId);
    }

    async isDisabled(siteId?: string): Promise<boolean> {
        return this.isDisabledInSite(await CoreSites.getSite(siteId));
    }

    /**
     * Needs no waiting, unlike isDisabled, which loads the site first. Without any site the answer
     * is false, that is, not disabled.
     */
    isDisabledInSite(site: CoreSite | undefined = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled('CoreMainMenuDelegate_CoreSiteHome');
    }

    private async hasContent(site: CoreSite): Promise<boolean> {
        const siteHomeId = site.getSiteHomeId();
        // The app's first page waits for this, so what is on the device does. The site's answer counts from the next time.
        const preSets = { updateInBackground: true, emergencyCache: false };
        const sections = await CoreCourse.getSections(siteHomeId, false, true, preSets, site.getId());

        // Without sections the blocks aren't asked for, and the page counts as empty.
        if (!sections.length) {
            return false;
        }

        // One section with a summary or a module is enough; blocks count only when no section has
        // either.
        return (
            sections.some(section => !!section.summary || !!section.modules?.length) ||
            CoreBlockHelper.hasCourseBlocks(siteHomeId)
        );
    }

    private getItemName(id: number): FrontPageItemName | undefined {
        switch (id) {
            case FRONT_PAGE_ITEMS.NEWS_ITEMS:
                return CoreSites.getCurrentSite()?.getStoredConfig('newsitems') ? 'NEWS_ITEMS' : undefined;
            // Both numbers lead to the same list, which is why getFrontPageItems has to remove
            // duplicates.
            case FRONT_PAGE_ITEMS.COMBO_LIST:
            case FRONT_PAGE_ITEMS.LIST_OF_CATEGORIES:
                return 'LIST_OF_CATEGORIES';
            case FRONT_PAGE_ITEMS.LIST_OF_COURSE:
                return 'LIST_OF_COURSE';
            case FRONT_PAGE_ITEMS.ENROLLED_COURSES:
                return 'ENROLLED_COURSES';
            case FRONT_PAGE_ITEMS.COURSE_SEARCH_BOX:
                return CoreCourses.canSearchCoursesInSite() ? 'COURSE_SEARCH_BOX' : undefined;
            default:
                return undefined;
        }
    }
}

export const CoreSiteHome = makeSingleton(CoreSiteHomeProvider);
