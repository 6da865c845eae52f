/*
 * Reads people, participants and preferences from a site and keeps them for times without a
 * connection. Profiles and lists feed the table of people in the background, and profiles fall
 * back to it when the site can't answer. A chosen preference is first stored offline and then
 * delivered by the sync provider, which calls back into this class to send and compare values. The
 * two modules import each other, so they use one another only inside functions. Reading and
 * invalidating must build their cache keys with the same methods.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreSite } from '@core/classes/site/site';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { CHANGE_PICTURE_FEATURE, SERVER_TIMEZONE } from '@core/site-protocol/user';
import { ignoreErrors } from '@core/utils/promises';
import { isAllowedBySite } from '@core/utils/site-refusals';
import { waitBriefly } from '@core/utils/wait-briefly';
import { type StoredUserSummary, USERS_TABLE_NAME } from './database/user';
import type { ParticipantsResult, UserProfileRecord, UserSummary } from './types';
import { CoreUserOffline } from './user-offline';
import { CoreUserSync, PREFERENCES } from './user-sync';
import * as participants from './user/participants';
import * as preferences from './user/preferences';
import { prefetchProfiles, prefetchUserAvatars } from './user/prefetch';

/**
 * Begins the keys of the site's cache, which tell apart `data:`, `list:` and `preference:` after
 * it.
 */
const CACHE_KEY = 'mmUser:';

/** By this a site hides the participants of courses. */
export const PARTICIPANTS_FEATURE = 'CoreCourseOptionsDelegate_CoreUserParticipants';

/** Knows the people of a site: who they are, who is in a course, and what the user prefers. */
@Injectable({ providedIn: 'root' })
export class CoreUserProvider {
    static readonly PARTICIPANTS_LIST_LIMIT = 50;

    /** Somebody's profile was read again because the user asked for it. */
    static readonly USER_PROFILE_REFRESHED = 'user_profile_refreshed';
    /**
     * `changeProfilePicture` doesn't trigger it. Until somebody does, cached lists of participants
     * keep the old address.
     */
    static readonly USER_PROFILE_PICTURE_UPDATED = 'user_profile_picture_updated';
    static readonly USER_PROFILE_SERVER_TIMEZONE = SERVER_TIMEZONE;

    /** Sender of notifications that nobody has sent. */
    static readonly USER_NOREPLY_USER = -10;

    private readonly logger = CoreLogger.getInstance('CoreUserProvider');

    /**
     * The site reports lost people through refused calls, so this listens for them and forgets the
     * person in the account that made the call.
     */
    constructor() {
        CoreEvents.onMultiple(
            [CoreEvents.USER_DELETED, CoreEvents.USER_SUSPENDED, CoreEvents.USER_NO_LOGIN],
            ({ params, siteId }: { params?: Record<string, unknown>; siteId?: string }) => {
                const userId = getUserIdOfCall(params ?? {});
                // 0 means that the call named nobody, and negative ids are no real people.
                if (userId > 0) {
                    void ignoreErrors(this.deleteStoredUser(userId, siteId));
                }
            },
        );
        // The lists that were read before have the old picture.
        CoreEvents.on(CoreUserProvider.USER_PROFILE_PICTURE_UPDATED, ({ siteId }: { siteId?: string }) => {
            // A picture can stand in the list of any course, so all lists are dropped.
            void ignoreErrors(this.invalidateAllParticipantsLists(siteId));
        });
    }

    // Profiles.

    /**
     * Gives at least a name and a picture, also without a connection when the user has met the person before.
     *
     * @param courseId Adds what the person is in that course.
     * @param forceLocal Asks the site only about unknown people.
     */
    async getProfile(userId: number, courseId?: number, forceLocal = false, siteId?: string): Promise<UserSummary> {
        // Fixed before the first wait, so that the fallback looks in the same account even if the
        // user switches meanwhile.
        const usedSiteId = siteId ?? CoreSites.getCurrentSiteId();
        const getStored = () => this.getUserFromLocalDb(userId, usedSiteId);

        if (forceLocal) {
            // The person may never have been met, so a missing row leads to the site instead of an
            // error.
            return getStored().catch(() => this.getUserFromWS(userId, courseId, usedSiteId));
        }

        try {
            // The `await` is needed: without it a rejection would leave the method before `catch`
            // could see it.
            return await this.getUserFromWS(userId, courseId, usedSiteId);
        } catch (error) {
            // When the table doesn't have the person either, callers get the site's error, which
            // says more than a missing row.
            return getStored().catch(() => {
                throw error;
            });
        }
    }

    /**
     * Passes on `isSecondary` for readings that nobody is waiting for directly. Unlike
     * `getProfile` it has no fallback to the table and rejects when the site fails.
     */
    async getUserFromWS(
        userId: number,
        courseId?: number,
        siteId?: string,
        isSecondary = false,
    ): Promise<UserProfileRecord> {
        const site = await CoreSites.getSite(siteId);
        const preSets = {
            cacheKey: this.getUserCacheKey(userId),
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            isSecondary,
        };

        // The site's home is a course by its id only. There, as without a course, the general
        // profile is read, which has no roles. Both functions answer with a list, of which one
        // entry is expected.
        const [user] =
            courseId && courseId !== site.getSiteHomeId()
                ? await site.read<UserProfileRecord[]>(
                      'core_user_get_course_user_profiles',
                      { userlist: [{ userid: userId, courseid: courseId }] },
                      preSets,
                  )
                : await site.read<UserProfileRecord[]>(
                      'core_user_get_users_by_field',
                      { field: 'id', values: [String(userId)] },
                      preSets,
                  );

        // An empty list is how the site says that it has no such person to show, so it must become
        // an error for the fallback to start.
        if (!user) {
            throw new CoreInternalError('Cannot retrieve user info.');
        }
        // Replaces the code by its name, 'FR' by 'France', in the object that callers get. The
        // table doesn't keep the country.
        if (user.country) {
            user.country = CoreUtils.getCountryName(user.country);
        }

        // Not awaited: the profile is already there, and a failure to store it mustn't take it
        // from the caller. A reading from the table right after this may still miss the person.
        void ignoreErrors(this.storeUsers([user], site.getId()));

        return user;
    }

    /** Rejects when the user has never met the person. */
    async getUserFromLocalDb(userId: number, siteId?: string): Promise<StoredUserSummary> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord(USERS_TABLE_NAME, { id: userId });
    }

    /**
     * Doesn't reject when the person can't be found: lists show 'User with ID 99' instead. Known
     * people cost no request, as the table is asked first.
     */
    async getUserFullNameWithDefault(userId: number, courseId?: number, siteId?: string): Promise<string> {
        try {
            return (await this.getProfile(userId, courseId, true, siteId)).fullname;
        } catch {
            return Translate.instant('core.user.userwithid', { id: userId });
        }
    }

    async invalidateUserCache(userId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getUserCacheKey(userId));
    }

    async logView(userId: number, courseId?: number, siteId?: string): Promise<unknown> {
        const site = await CoreSites.getSite(siteId);

        // Without a course, or with 0, the argument is left out altogether.
        return site.write('core_user_view_user_profile', {
            userid: userId,
            ...(courseId ? { courseid: courseId } : undefined),
        });
    }

    /** Gives the address of the new picture. */
    async changeProfilePicture(draftItemId: number, userId: number, siteId?: string): Promise<string> {
        const site = await CoreSites.getSite(siteId);
        const { success, profileimageurl } = await site.write<{ success: boolean; profileimageurl?: string }>(
            'core_user_update_picture',
            { draftitemid: draftItemId, delete: false, userid: userId },
        );

        // Success without an address is a failure too, as callers would have nothing to show.
        if (!success || !profileimageurl) {
            throw new CoreError();
        }

        return profileimageurl;
    }

    isUpdatePictureDisabledInSite(site: CoreSite): boolean {
        return site.isFeatureDisabled(CHANGE_PICTURE_FEATURE);
    }

    // People that the user has met.

    async storeUser(userId: number, fullname: string, avatar?: string, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        await db.insertRecord(USERS_TABLE_NAME, { id: userId, fullname, profileimageurl: avatar });
    }

    /** Records without a usable id are left out. */
    async storeUsers(
        users: { id?: number | string; fullname?: string; profileimageurl?: string }[],
        siteId?: string,
    ): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        // `Number(id)` is 0 for an id of 0 and NaN for a missing one, so both are dropped, while
        // '12' is stored as 12. A missing name becomes an empty one.
        await db.insertRecords(
            USERS_TABLE_NAME,
            users
                .filter(({ id }) => Number(id))
                .map(({ fullname = '', id, profileimageurl }) => ({ id: Number(id), fullname, profileimageurl })),
        );
    }

    /** Asks for all whom the user hasn't met yet at once. Lists then have their names. */
    async meet(userIds: number[], courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Counts people from anywhere in the site, not just this course: a known name is enough.
        const known = new Set((await site.getDb().getAllRecords<{ id: number }>(USERS_TABLE_NAME)).map(({ id }) => id));
        // With 61 known, [61, 62, 63, 62, 0] becomes 62 and 63. The set removes the repetition,
        // and the filter removes known people and ids that are nobody's.
        const userlist = [...new Set(userIds)]
            .filter(id => id > 0 && !known.has(id))
            .map(userid => ({ userid, courseid: courseId }));

        // With nobody new there is no request at all.
        if (userlist.length) {
            const users = await site.read<UserProfileRecord[]>(
                'core_user_get_course_user_profiles',
                { userlist },
                { getFromCache: false, saveToCache: false },
            );
            // Awaited, unlike in the other readings: callers rely on finding the names in the
            // table when this resolves.
            await this.storeUsers(users, site.getId());
        }
    }

    async deleteStoredUser(userId: number, siteId?: string): Promise<void> {
        // Checked first, so that a broken id touches neither the cache nor the table.
        if (isNaN(userId)) {
            throw new CoreError('Invalid user ID.');
        }

        const db = await CoreSites.getSiteDb(siteId);
        // Both have to go. A cached profile would otherwise still bring the person back after the
        // row is deleted.
        await Promise.all([
            this.invalidateUserCache(userId, siteId),
            db.deleteRecords(USERS_TABLE_NAME, { id: userId }),
        ]);
    }

    // Participants of courses.

    async getParticipants(
        courseId: number,
        limitFrom = 0,
        limitNumber = CoreUserProvider.PARTICIPANTS_LIST_LIMIT,
        siteId = CoreSites.getCurrentSiteId(),
        ignoreCache = false,
    ): Promise<ParticipantsResult> {
        // All pages of a course share one key, whatever their start and length, so one
        // invalidation makes them old together.
        const result = await participants.getParticipants(
            { courseId, siteId },
            limitFrom,
            limitNumber,
            this.getParticipantsListCacheKey(courseId),
            ignoreCache,
        );
        // In the background, so a list is shown even when its people can't be stored. It is what
        // gives them a name later without a connection.
        void ignoreErrors(this.storeUsers(result.participants, siteId));

        return result;
    }

    /** @param searchAnywhere Whether the text may stand anywhere in the name. */
    async searchParticipants(
        courseId: number,
        search: string,
        searchAnywhere = true,
        page = 0,
        perPage = CoreUserProvider.PARTICIPANTS_LIST_LIMIT,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<ParticipantsResult> {
        const result = await participants.searchParticipants(
            { courseId, siteId },
            search,
            searchAnywhere,
            page,
            perPage,
        );
        // People found by a search count as met, just like those in a list.
        void ignoreErrors(this.storeUsers(result.participants, siteId));

        return result;
    }

    async canSearchParticipants(siteId?: string): Promise<boolean> {
        return this.canSearchParticipantsInSite(await CoreSites.getSite(siteId));
    }

    canSearchParticipantsInSite(site = CoreSites.getCurrentSite()): boolean {
        // Without a current site the answer is no.
        return !!site?.wsAvailable('core_enrol_search_users');
    }

    async isParticipantsDisabled(siteId?: string): Promise<boolean> {
        return this.isParticipantsDisabledInSite(await CoreSites.getSite(siteId));
    }

    isParticipantsDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        // Without a current site nothing is disabled, so the answer is false here, too.
        return !!site?.isFeatureDisabled(PARTICIPANTS_FEATURE);
    }

    /** Whether the user may see who is in the course. Rejects when the site can't be asked now. */
    async isPluginEnabledForCourse(courseId: number, siteId?: string): Promise<boolean> {
        if (!courseId) {
            throw new CoreError('Invalid course ID.');
        }

        // One participant is enough to learn whether the site allows the list. A refusal becomes
        // false, while a lost connection rejects, so that callers don't take it for a no.
        return isAllowedBySite(this.getParticipants(courseId, 0, 1, siteId));
    }

    async invalidateParticipantsList(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getParticipantsListCacheKey(courseId));
    }

    private async invalidateAllParticipantsLists(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // The key without a course is 'mmUser:list:', with which the key of each course begins,
        // such as 'mmUser:list:6'.
        await site.invalidateWsCacheForKeyStartingWith(this.getParticipantsListCacheKey());
    }

    async logParticipantsView(courseId: number, siteId?: string): Promise<unknown> {
        const site = await CoreSites.getSite(siteId);

        return site.write('core_user_view_user_list', { courseid: courseId });
    }

    // For times without a connection.

    async prefetchProfiles(
        userIds: (number | string | null)[],
        courseId?: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        if (siteId) {
            // `false` makes known people be asked for again: the aim is the full profile in the
            // cache, not just the name that the table has.
            await prefetchProfiles(userIds, siteId, id => this.getProfile(id, courseId, false, siteId), this.logger);
        }
    }

    async prefetchUserAvatars(
        entries: object[],
        propertyName: string,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        if (siteId) {
            await prefetchUserAvatars(entries, propertyName, siteId, this.logger);
        }
    }

    // Preferences.

    /** Null when the preference isn't set. */
    getUserPreference(name: string, siteId = CoreSites.getCurrentSiteId()): Promise<string | null> {
        // Tells the user what a synchronisation had to give up, here where the preference is used.
        // The value doesn't wait for it and comes even if it fails.
        void ignoreErrors(CoreUserSync.tellWarnings(name, siteId));

        return preferences.getUserPreference(name, siteId, this.getUserPreferenceCacheKey(name));
    }

    /**
     * Gives the site's view, whatever the user has chosen here and not yet sent. Synchronising
     * needs exactly that, with `ignoreCache`, to notice changes from another device.
     */
    getUserPreferenceOnline(name: string, siteId?: string, ignoreCache?: boolean): Promise<string | null> {
        return preferences.getUserPreferenceOnline(name, siteId, this.getUserPreferenceCacheKey(name), ignoreCache);
    }

    /** Works without a connection, too: the site gets the value later. */
    async setUserPreference(name: string, value: string, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        // The user may have chosen something else on another device since it was read. What they choose now takes its place.
        const site = await CoreSites.getSite(siteId);
        // Offline this is undefined, and the stored row keeps the site's value that it knows. Null
        // would say something else: that the site has nothing set. When online, the wait is brief,
        // so that a slow site doesn't hold up the choice.
        const onSite = CoreNetwork.isOnline()
            ? await waitBriefly(ignoreErrors(this.getUserPreferenceOnline(name, siteId, true)), site)
            : undefined;
        // Stored before it is sent, so the choice survives if the delivery fails or the app is
        // closed meanwhile.
        const row = await CoreUserOffline.setPreference(name, value, onSite, siteId);

        try {
            // Takes the row just written, which has the user's value beside the site's, so the
            // outbox can compare and settle it.
            await CoreUserSync.deliver(PREFERENCES, row, siteId);
        } catch (error) {
            // Callers go on as they are: this is for the user.
            void CoreDomUtils.showErrorModal(error);
        }
    }

    /** Needs a connection. @param disableNotifications Whether the site stops all e-mail to the user. */
    updateUserPreferences(
        values: preferences.PreferenceToSet[],
        disableNotifications?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        return preferences.updateUserPreferences(values, disableNotifications, userId, siteId);
    }

    /** Needs a connection. Without a value the preference is unset. */
    updateUserPreference(name: string, value?: string): Promise<void> {
        // `??` keeps an empty text as a value. Only a missing one becomes null, which unsets the
        // preference.
        return this.updateUserPreferences([{ type: name, value: value ?? null }]);
    }

    /**
     * Has to follow each change on the site, as the outbox does after sending. Otherwise the next
     * reading could bring back the old value from the cache.
     */
    async invalidateUserPreference(name: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getUserPreferenceCacheKey(name));
    }

    /**
     * Has no course in it, so one invalidation covers the person's profiles in all courses and the
     * general one.
     */
    protected getUserCacheKey(userId: number): string {
        return `${CACHE_KEY}data:${userId}`;
    }

    /** Without a course, the beginning of all. */
    protected getParticipantsListCacheKey(courseId?: number): string {
        return `${CACHE_KEY}list:${courseId ?? ''}`;
    }

    /**
     * The name is all that tells preferences apart, so reading and invalidating must use it
     * unchanged.
     */
    protected getUserPreferenceCacheKey(name: string): string {
        return `${CACHE_KEY}preference:${name}`;
    }
}

export const CoreUser = makeSingleton(CoreUserProvider);

/** Whom a refused call was about. */
function getUserIdOfCall({ userid, userids, field, values, userlist }: Record<string, unknown>): number {
    // Takes the first shape that gives something. `||` rather than `??` lets 0 and the `false` of
    // the third line fall through to the next. `values` counts only when `field` is 'id', as it
    // could hold other things, such as names: `{ field: 'id', values: ['42'] }` gives 42, any
    // other field gives nothing.
    const id =
        userid ||
        (userids as unknown[] | undefined)?.[0] ||
        (field === 'id' && (values as unknown[] | undefined)?.[0]) ||
        (userlist as { userid: number }[] | undefined)?.[0]?.userid;

    // Text becomes a number, and what is missing or isn't a number becomes 0, which the listener
    // ignores.
    return Number(id) || 0;
}
