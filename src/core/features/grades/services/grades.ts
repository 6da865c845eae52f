/*
 * Reads grade items, grade tables, course totals and permissions from the site's web services, and
 * tells the site which grades were viewed. Reads are stored under keys built at the end of the
 * class, and the invalidate methods build keys with the same helpers to have answers fetched anew.
 * Items and tables share a prefix for each course, so both can be dropped at once. Permissions and
 * the logging of views concern the current site, while the other methods accept a site id.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { GRADE_TYPES, GRADES_OVERVIEW_PATH } from '@core/site-protocol/grades';
import { isFalseOrZero } from '@core/utils/values';
import type { CourseGradeSummary, SiteGradeItem, SiteGradesTable } from './types';

const CACHE_KEY = 'CoreGrades:';

/** Never answers with what is stored. */
const FROM_SITE = { getFromCache: false, emergencyCache: false };

/** Reads the site's gradebook. Without a user, it is about the one who is signed in. */
@Injectable({ providedIn: 'root' })
export class CoreGradesProvider {
    /** Nothing is graded. */
    static readonly TYPE_NONE = GRADE_TYPES.NONE;

    private readonly logger = CoreLogger.getInstance('CoreGradesProvider');

    /** What is graded in a course, with the user's grades. */
    async getGradeItems(
        courseId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<SiteGradeItem[]> {
        // An undefined groupId becomes 0 through the default of the method called.
        return this.getCourseGradesItems(courseId, userId, groupId, siteId, ignoreCache);
    }

    async getCourseGradesItems(
        courseId: number,
        userId?: number,
        groupId = 0,
        siteId?: string,
        ignoreCache = false,
    ): Promise<SiteGradeItem[]> {
        const site = await CoreSites.getSite(siteId);
        // Settled before the cache key is built, so that asking without an id and asking with
        // one's own share a stored answer. Only null and undefined are replaced; an id of 0 is
        // sent as it is.
        const usedUserId = userId ?? site.getUserId();
        this.logger.debug(`Get grade items of course ${courseId} for user ${usedUserId}`);

        // With ignoreCache the settings of FROM_SITE are spread into the options; spreading false
        // adds nothing.
        const { usergrades } = await site.read<{ usergrades: { gradeitems: SiteGradeItem[] }[] }>(
            'gradereport_user_get_grade_items',
            { courseid: courseId, userid: usedUserId, groupid: groupId },
            {
                cacheKey: this.getCourseGradesItemsCacheKey(courseId, usedUserId, groupId),
                isSecondary: true,
                ...(ignoreCache && FROM_SITE),
            },
        );

        // The list has an entry for each user, and only one user was asked about, so the first is
        // enough. A missing or empty list is an error, but an entry with no grade items is not.
        if (!usergrades?.[0]) {
            throw new CoreError("Couldn't get course grades items");
        }

        return usergrades[0].gradeitems;
    }

    /** The user's report of a course, as the site lays it out. */
    async getCourseGradesTable(
        courseId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<SiteGradesTable> {
        const site = await CoreSites.getSite(siteId);
        const usedUserId = userId ?? site.getUserId();
        this.logger.debug(`Get grades table of course ${courseId} for user ${usedUserId}`);

        const { tables } = await site.read<{ tables: SiteGradesTable[] }>(
            'gradereport_user_get_grades_table',
            { courseid: courseId, userid: usedUserId },
            { cacheKey: this.getCourseGradesCacheKey(courseId, usedUserId), ...(ignoreCache && FROM_SITE) },
        );

        // One user's report is a single table; without it there is nothing to return, so callers
        // get a rejection rather than undefined.
        if (!tables?.[0]) {
            throw new CoreError("Couldn't get course grades table");
        }

        return tables[0];
    }

    /** The user's totals in all courses. */
    async getCoursesGrades(siteId?: string): Promise<CourseGradeSummary[]> {
        const site = await CoreSites.getSite(siteId);
        this.logger.debug('Get course grades');

        const { grades } = await site.read<{ grades?: CourseGradeSummary[] }>(
            'gradereport_overview_get_course_grades',
            {},
            { cacheKey: this.getCoursesGradesCacheKey(), isSecondary: true },
        );

        // An empty list passes, as a user may have no totals; only an answer without the list is
        // an error.
        if (!grades) {
            throw new CoreInternalError("Couldn't get course grades");
        }

        return grades;
    }

    /** Whether the current user may see everybody's grades in a course. */
    async canViewAllGrades(courseId: number): Promise<boolean> {
        const site = CoreSites.getRequiredCurrentSite();

        // A site that lacks the function counts as a no, without a request. A read that fails is
        // not caught here, so callers have to handle the rejection, as goToGrades does by way of
        // openCourseTab.
        if (!site.wsAvailable('gradereport_user_get_access_information')) {
            return false;
        }

        const { canviewallgrades } = await site.read<{ canviewallgrades: boolean }>(
            'gradereport_user_get_access_information',
            { courseid: courseId },
            { cacheKey: this.getCourseGradesPermissionsCacheKey(courseId), isSecondary: true, typeExpected: 'record' },
        );

        return canviewallgrades;
    }

    /** Whether the site shows people all their courses' grades on one page. */
    async isCourseGradesEnabled(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        // A setting that is missing becomes an empty string, which gives false instead of an
        // error.
        return String(site.getStoredConfig('mygradesurl') ?? '').includes(GRADES_OVERVIEW_PATH);
    }

    /** Rejects when the user is not in the course. */
    async isPluginEnabledForCourse(courseId?: number, siteId?: string): Promise<boolean> {
        // Both undefined and 0 end here, before any course is read.
        if (!courseId) {
            return false;
        }

        const { showgrades } = await CoreCourses.getUserCourse(courseId, true, siteId);

        // A course that says nothing about showgrades counts as showing them: {} gives true, {
        // showgrades: 0 } gives false.
        return showgrades === undefined || !isFalseOrZero(showgrades);
    }

    /** Tells the site that somebody's grades in a course were seen. */
    async logCourseGradesView(courseId: number, userId = CoreSites.getCurrentSiteUserId()): Promise<void> {
        // Without a current site nothing is sent, and the promise still resolves.
        await CoreSites.getCurrentSite()?.write(
            'gradereport_user_view_grade_report',
            { courseid: courseId, userid: userId },
            { isSecondary: true },
        );
    }

    /** Tells the site that the user has seen the totals of all courses. */
    async logCoursesGradesView(courseId?: number): Promise<void> {
        // An id of 0 is replaced by the home course too, not just a missing one.
        await CoreSites.getCurrentSite()?.write('gradereport_overview_view_grade_report', {
            courseid: courseId || CoreSites.getCurrentSiteHomeId(),
        });
    }

    // Having stored answers read anew.

    async invalidateCourseGradesData(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The user is filled in the same way as in getCourseGradesTable, so that the key is the
        // one the table was stored under.
        await site.invalidateWsCacheForKey(this.getCourseGradesCacheKey(courseId, userId ?? site.getUserId()));
    }

    /**
     * Drops the items of one user in one group. Those of other groups have keys of their own and
     * stay.
     */
    async invalidateCourseGradesItemsData(
        courseId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getCourseGradesItemsCacheKey(courseId, userId, groupId));
    }

    async invalidateCoursesGradesData(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getCoursesGradesCacheKey());
    }

    async invalidateCourseGradesPermissionsData(courseId: number): Promise<void> {
        // The current site, as in canViewAllGrades, which stores the answer there.
        const site = CoreSites.getRequiredCurrentSite();

        await site.invalidateWsCacheForKey(this.getCourseGradesPermissionsCacheKey(courseId));
    }

    /** The tables and items of everybody in the course. */
    async invalidateAllCourseGradesData(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Permissions and the totals of all courses have other prefixes and stay stored.
        await site.invalidateWsCacheForKeyStartingWith(this.getCourseGradesPrefixCacheKey(courseId));
    }

    /**
     * The colon at the end keeps courses apart: "CoreGrades:items:4:" does not match the keys of
     * course 44.
     */
    protected getCourseGradesPrefixCacheKey(courseId: number): string {
        return `${CACHE_KEY}items:${courseId}:`;
    }

    /**
     * The word "table" stands where item keys have the user, so the two can't collide: course 3
     * and user 9 give "CoreGrades:items:3:table:9".
     */
    protected getCourseGradesCacheKey(courseId: number, userId?: number): string {
        return `${this.getCourseGradesPrefixCacheKey(courseId)}table:${userId}`;
    }

    /**
     * Course 4, user 9 and group 4 give "CoreGrades:items:4:9:4". The default group has to stay
     * the same as in getCourseGradesItems, or entries stored without a group would not be found.
     */
    protected getCourseGradesItemsCacheKey(courseId: number, userId?: number, groupId = 0): string {
        return `${this.getCourseGradesPrefixCacheKey(courseId)}${userId}:${groupId}`;
    }

    /**
     * No user is part of it, as the request for the totals names none.
     */
    protected getCoursesGradesCacheKey(): string {
        return `${CACHE_KEY}coursesgrades`;
    }

    /**
     * Kept outside the prefix of items and tables, so it takes
     * invalidateCourseGradesPermissionsData to drop it.
     */
    protected getCourseGradesPermissionsCacheKey(courseId: number): string {
        return `${CACHE_KEY}permissions:${courseId}`;
    }
}

export const CoreGrades = makeSingleton(CoreGradesProvider);
