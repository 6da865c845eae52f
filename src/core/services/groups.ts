/*
 * Asks a site how an activity uses groups and which groups a user is in, and keeps the answers in
 * the site's cache. Each read has a cache key made of the ids involved, and the invalidating
 * methods build the same key to drop that answer, so both sides have to agree on the fallback to
 * the signed-in user. For a group selector, the mode is read first, and the allowed groups follow
 * only when it is separate or visible.
 */
import { Injectable } from '@angular/core';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreSite } from '@core/classes/site/site';
import type { WSWarning } from '@core/services/ws/types';
import { GROUP_MODES } from '@core/site-protocol/groups';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSites } from './sites';
import { getPlainName } from './utils/text/plain-name';

export interface CoreGroup {
    id: number;
    name: string;
    description?: string;
    descriptionformat?: number;
    idnumber?: string;
    courseid?: number;
}

/** The groups that a user may work with in an activity. */
export interface ActivityAllowedGroups {
    groups: CoreGroup[];
    canaccessallgroups?: boolean;
    warnings?: WSWarning[];
}

/** What a group selector needs to know. */
export interface ActivityGroupInfo {
    /** The groups to offer. The one with the id 0 stands for all participants. */
    groups: CoreGroup[];
    /** The one to select first. */
    defaultGroupId: number;
    /**
     * The site's flag as it came. For visible groups it can be false while all participants are
     * still offered.
     */
    canAccessAllGroups: boolean;
    /** Each group sees only itself. */
    separateGroups: boolean;
    /** Each group works on its own, and sees the others. */
    visibleGroups: boolean;
}

/** Knows which groups people are in, and how activities use groups. Without a site id, the current site is meant. */
@Injectable({ providedIn: 'root' })
export class CoreGroupsProvider {
    static readonly SEPARATEGROUPS = GROUP_MODES.SEPARATE;
    static readonly VISIBLEGROUPS = GROUP_MODES.VISIBLE;

    // Groups of an activity. `ignoreCache` wants the site's answer, or its failure.

    async getActivityGroupMode(cmId: number, siteId?: string, ignoreCache?: boolean): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const answer = await read<{ groupmode?: number }>(
            site,
            'core_group_get_activity_groupmode',
            { cmid: cmId },
            getGroupModeKey(cmId),
            ignoreCache,
        );

        // 0 is a valid mode and passes; just null and undefined count as absent.
        return existing(answer?.groupmode, 'Activity group mode not found.');
    }

    /** False when the site doesn't tell, too. */
    async activityHasGroups(cmId: number, siteId?: string, ignoreCache?: boolean): Promise<boolean> {
        // A failed read leaves no mode, which matches neither constant below.
        const groupMode = await ignoreErrors(this.getActivityGroupMode(cmId, siteId, ignoreCache));

        return groupMode === CoreGroupsProvider.SEPARATEGROUPS || groupMode === CoreGroupsProvider.VISIBLEGROUPS;
    }

    /** The groups that a user may work with: the signed-in one unless given. */
    async getActivityAllowedGroups(
        cmId: number,
        userId?: number,
        siteId?: string,
        ignoreCache?: boolean,
    ): Promise<ActivityAllowedGroups> {
        const site = await CoreSites.getSite(siteId);
        // A user id of 0 also means the signed-in user, which `??` would not give.
        const userid = userId || site.getUserId();
        const answer = await read<ActivityAllowedGroups>(
            site,
            'core_group_get_activity_allowed_groups',
            { cmid: cmId, userid },
            getAllowedGroupsKey(cmId, userid),
            ignoreCache,
        );
        const groups = existing(answer?.groups, 'Activity allowed groups not found.');

        return { ...answer, groups };
    }

    /** No groups for an activity that doesn't use them. */
    async getActivityAllowedGroupsIfEnabled(
        cmId: number,
        userId?: number,
        siteId?: string,
        ignoreCache?: boolean,
    ): Promise<ActivityAllowedGroups> {
        // A failure to read the mode ends in an empty list, but a failure to read the groups still
        // rejects.
        return (await this.activityHasGroups(cmId, siteId, ignoreCache))
            ? this.getActivityAllowedGroups(cmId, userId, siteId, ignoreCache)
            : { groups: [] };
    }

    /**
     * The groups to choose from, with names for people to read.
     *
     * @param _addAllParticipants Has no effect: the site's answer decides.
     */
    async getActivityGroupInfo(
        cmId: number,
        _addAllParticipants?: boolean,
        userId?: number,
        siteId?: string,
        ignoreCache?: boolean,
    ): Promise<ActivityGroupInfo> {
        // Unlike activityHasGroups(), this lets a failure through, as an empty result would look
        // like an activity that uses no groups.
        const groupMode = await this.getActivityGroupMode(cmId, siteId, ignoreCache);
        const separateGroups = groupMode === CoreGroupsProvider.SEPARATEGROUPS;
        const visibleGroups = groupMode === CoreGroupsProvider.VISIBLEGROUPS;
        const { groups, canaccessallgroups = false }: ActivityAllowedGroups =
            separateGroups || visibleGroups
                ? await this.getActivityAllowedGroups(cmId, userId, siteId, ignoreCache)
                : { groups: [] };
        // Promise.all keeps the order, so names[index] below belongs to groups[index].
        const names = await Promise.all(groups.map(({ name }) => getPlainName(name)));
        const offered = groups.map((group, index) => ({ ...group, name: names[index] }));
        // All participants are never the sole entry: without groups the list stays empty. Separate
        // groups 7 and 8 give the default 7; with `canaccessallgroups` the entry 0 goes in front
        // of them and becomes the default.
        const seesAll = groups.length > 0 && (canaccessallgroups || visibleGroups);

        return {
            groups: seesAll ? [{ id: 0, name: Translate.instant('core.allparticipants') }, ...offered] : offered,
            defaultGroupId: seesAll ? 0 : (groups[0]?.id ?? 0),
            canAccessAllGroups: canaccessallgroups,
            separateGroups,
            visibleGroups,
        };
    }

    /** The group itself when it is offered, else the default one. */
    validateGroupId(groupId = 0, groupInfo: ActivityGroupInfo): number {
        // Ids may be strings at run time, so '8' has to match 8. An id of 0 or below gives the
        // default, even when 0 is in the list.
        const isOffered = groupId > 0 && groupInfo.groups.some(({ id }) => Number(id) === Number(groupId));

        return isOffered ? groupId : groupInfo.defaultGroupId;
    }

    // Groups of a user.

    /** @param courseId 0 for all courses of the user. */
    async getUserGroupsInCourse(courseId: number, siteId?: string, userId?: number): Promise<CoreGroup[]> {
        const site = await CoreSites.getSite(siteId);
        const userid = userId || site.getUserId();
        const answer = await read<{ groups?: CoreGroup[] }>(
            site,
            'core_group_get_course_user_groups',
            { userid, courseid: courseId },
            getUserGroupsKey(courseId, userid),
        );

        return existing(answer?.groups, 'User groups in course not found.');
    }

    /** @param courses Records or ids. */
    async getUserGroups(courses: CourseOrId[], siteId?: string, userId?: number): Promise<CoreGroup[]> {
        // One read per course, all started together. The result follows the order of the courses,
        // not of the answers, and one failure rejects the whole.
        const groups = await Promise.all(
            courses.map(course => this.getUserGroupsInCourse(toId(course), siteId, userId)),
        );

        return groups.flat();
    }

    async getAllUserGroups(siteId?: string): Promise<CoreGroup[]> {
        const site = await CoreSites.getSite(siteId);

        if (knowsAllCourses(site)) {
            // Hands on the id of the site found above, so a change of the current site in the
            // meantime can't mix two sites.
            return this.getUserGroupsInCourse(0, site.getId());
        }

        // Loaded on demand, as only this path for older sites needs the courses.
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        const courses: CourseOrId[] = await CoreCourses.getUserCourses(false, site.getId());

        // The site home is added by its id, so its groups are asked for along with those of the
        // courses.
        return this.getUserGroups([...courses, site.getSiteHomeId()], site.getId());
    }

    // After changes on the site.

    async invalidateActivityGroupMode(cmId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(getGroupModeKey(cmId));
    }

    async invalidateActivityAllowedGroups(cmId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The same fallback as in getActivityAllowedGroups(), or the key would miss the cached
        // answer.
        await site.invalidateWsCacheForKey(getAllowedGroupsKey(cmId, userId || site.getUserId()));
    }

    async invalidateActivityGroupInfo(cmId: number, userId?: number, siteId?: string): Promise<void> {
        // getActivityGroupInfo() builds on both answers, so one left in the cache would keep it
        // partly old.
        await Promise.all([
            this.invalidateActivityGroupMode(cmId, siteId),
            this.invalidateActivityAllowedGroups(cmId, userId, siteId),
        ]);
    }

    async invalidateUserGroupsInCourse(courseId: number, siteId?: string, userId?: number): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(getUserGroupsKey(courseId, userId || site.getUserId()));
    }

    async invalidateUserGroups(courses: CourseOrId[], siteId?: string, userId?: number): Promise<void> {
        await Promise.all(courses.map(course => this.invalidateUserGroupsInCourse(toId(course), siteId, userId)));
    }

    async invalidateAllUserGroups(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Where one answer covers all courses, it is cached under course 0, and only that entry is
        // dropped; those of single courses stay. Otherwise the prefix catches the entries of every
        // course and every user.
        if (knowsAllCourses(site)) {
            await this.invalidateUserGroupsInCourse(0, site.getId());
        } else {
            await site.invalidateWsCacheForKeyStartingWith(USER_GROUPS_PREFIX);
        }
    }
}

export const CoreGroups = makeSingleton(CoreGroupsProvider);

type CourseOrId = number | { id: number };

/**
 * Has to stay the start of the keys for user groups, as invalidateAllUserGroups() finds them by
 * it.
 */
const USER_GROUPS_PREFIX = 'CoreGroups:UserGroups:';

/**
 * Course 2 and user 3 give CoreGroups:UserGroups:2:3.
 */
function getUserGroupsKey(courseId: number, userId?: number): string {
    return `${USER_GROUPS_PREFIX}${courseId}:${userId}`;
}

function getGroupModeKey(cmId: number): string {
    return `CoreGroups:GroupMode:${cmId}`;
}

function getAllowedGroupsKey(cmId: number, userId?: number): string {
    return `CoreGroups:AllowedGroups:${cmId}:${userId}`;
}

function read<Answer>(
    site: CoreSite,
    method: string,
    parameters: object,
    cacheKey: string,
    ignoreCache?: boolean,
): Promise<Answer | null> {
    // Without `ignoreCache` the last spread adds nothing and the cache works as usual. With it,
    // neither a cached answer nor an old one after a failure is accepted.
    return site.read(method, parameters, {
        cacheKey,
        isSecondary: true,
        updateFrequency: CoreSite.FREQUENCY_RARELY,
        ...(ignoreCache && { getFromCache: false, emergencyCache: false }),
    });
}

/**
 * Turns a gap in the site's answer into an error and narrows the type. Other falsy values, such as
 * 0, are let through.
 */
function existing<Value>(value: Value | undefined, message: string): Value {
    if (value === undefined || value === null) {
        throw new CoreInternalError(message);
    }

    return value;
}

function toId(course: CourseOrId): number {
    return typeof course === 'object' ? course.id : course;
}

/** Older sites answer for one course at a time. */
function knowsAllCourses(site: CoreSite): boolean {
    return site.isVersionGreaterEqualThan('3.6');
}
