import { Injectable } from '@angular/core';
import { catchError, defer, firstValueFrom, map, type Observable, of, switchMap } from 'rxjs';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { zipIncludingComplete } from '@core/utils/rxjs';
import { updateCachedLists } from './courses/cached-lists';
import { EnrolledCourses } from './courses/enrolled';
import type {
    CourseCategoryRecord,
    CourseDetailsRecord,
    CourseInfoRecord,
    CourseOptionFlags,
    CourseReadOptions,
    CoursesUserOptions,
    EnrolledCourseRecord,
    EnrolmentMethodRecord,
    MyCoursesChangedData,
    MyCoursesUpdatedData,
} from './types';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        courses_my_courses_changed: MyCoursesChangedData & { siteId: string };
        courses_my_courses_updated: MyCoursesUpdatedData & { siteId: string };
        courses_my_courses_refreshed: { siteId: string };
        dashboard_download_enabled_changed: { enabled: boolean };
    }
}

type OptionsKind = 'navigation' | 'administration';

interface OptionsAnswer {
    courses: { id: number; options?: { name: string; available: boolean }[] }[];
}

/** Reads and searches courses, and lets the user into them. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesProvider {
    static readonly SEARCH_PER_PAGE = 20;
    static readonly RECENT_PER_PAGE = 10;
    static readonly ENROL_INVALID_KEY = 'CoreCoursesEnrolInvalidKey';

    /** The user is in other courses than before. */
    static readonly EVENT_MY_COURSES_CHANGED = 'courses_my_courses_changed';

    /** The user enrolled in a course, opened it, starred or hid it. */
    static readonly EVENT_MY_COURSES_UPDATED = 'courses_my_courses_updated';
    static readonly EVENT_MY_COURSES_REFRESHED = 'courses_my_courses_refreshed';
    static readonly EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED = 'dashboard_download_enabled_changed';

    static readonly ACTION_ENROL = 'enrol';
    static readonly ACTION_STATE_CHANGED = 'state_changed';
    static readonly ACTION_VIEW = 'view';
    static readonly STATE_HIDDEN = 'hidden';
    static readonly STATE_FAVOURITE = 'favourite';

    protected readonly ROOT_CACHE_KEY = 'zqCourses:';
    protected downloadOptionsEnabled = false;
    private readonly enrolled = new EnrolledCourses(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED);

    /** Ids that are being read, by account: a list asks about each of its courses at once. */
    private readonly ownIds = new Map<string, Promise<number[]>>();

    // The user's own courses.

    /** Can give a stored list first and the site's after it. */
    getUserCoursesObservable(options: CourseReadOptions = {}): Observable<EnrolledCourseRecord[]> {
        return this.enrolled.read(this.getUserCoursesCacheKey(), options);
    }

    getUserCourses(preferCache = false, siteId?: string, strategy?: ReadingStrategy): Promise<EnrolledCourseRecord[]> {
        const readingStrategy = strategy ?? (preferCache ? ReadingStrategy.PREFER_CACHE : undefined);

        return firstValueFrom(this.getUserCoursesObservable({ readingStrategy, siteId }));
    }

    /** Rejects when the user is not in the course. */
    async getUserCourse(id: number, preferCache?: boolean, siteId?: string): Promise<EnrolledCourseRecord> {
        if (!id) {
            throw new CoreInternalError('Invalid id parameter on getUserCourse');
        }

        const courses = await this.getUserCourses(preferCache, siteId);

        return first(
            courses.filter(course => course.id === Number(id)),
            'Course not found on core_enrol_get_users_courses',
        );
    }

    async invalidateUserCourses(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getUserCoursesCacheKey());
    }

    /** All the user's courses when this is one of them, so that every question about one of them is the same question. */
    async getCourseIdsIfEnrolled(courseId: number, siteId?: string): Promise<number[]> {
        const site = await CoreSites.getSite(siteId);
        const siteHomeId = site.getSiteHomeId();

        try {
            const ids = await this.getOwnIds(site.getId());

            if (courseId === siteHomeId || ids.includes(courseId)) {
                return [...new Set([...ids, siteHomeId])].sort((a, b) => b - a);
            }
        } catch {
            // The question is asked for the one course then.
        }

        return [courseId];
    }

    async getCourseIdsForAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<number[]> {
        if (courseIds.length === 1) {
            return this.getCourseIdsIfEnrolled(courseIds[0], siteId);
        }

        const siteHomeId = (await CoreSites.getSite(siteId)).getSiteHomeId();
        if (courseIds.length > 1 && !courseIds.includes(siteHomeId)) {
            courseIds.push(siteHomeId);
        }

        return courseIds.sort((a, b) => b - a);
    }

    // Any course.

    /** The site refuses the whole call when the user may not see one of the courses. */
    async getCourses(ids: number[], siteId?: string): Promise<CourseInfoRecord[]> {
        if (!Array.isArray(ids)) {
            throw new CoreInternalError('ids parameter should be an array');
        }
        if (!ids.length) {
            return [];
        }

        const site = await CoreSites.getSite(siteId);

        return site.read(
            'core_course_get_courses',
            { options: { ids } },
            { cacheKey: this.getCoursesCacheKey(ids), updateFrequency: CoreSite.FREQUENCY_RARELY },
        );
    }

    async getCourse(id: number, siteId?: string): Promise<CourseInfoRecord> {
        return first(await this.getCourses([id], siteId), 'Course not found on core_course_get_courses');
    }

    async invalidateCourses(ids: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCoursesCacheKey(ids));
    }

    invalidateCourse(id: number, siteId?: string): Promise<void> {
        return this.invalidateCourses([id], siteId);
    }

    /** @param field "id", "ids", "shortname", "idnumber", "category"; all courses without one. */
    getCoursesByFieldObservable(
        field = '',
        value: string | number = '',
        options: CourseReadOptions = {},
    ): Observable<CourseDetailsRecord[]> {
        const siteId = options.siteId ?? CoreSites.getCurrentSiteId();

        return defer(async () => ({
            site: await CoreSites.getSite(siteId),
            fixed: await this.fixCoursesByFieldParams(field, value, siteId),
        })).pipe(
            switchMap(({ site, fixed }) => {
                const hasChanged = fixed.field !== field || String(fixed.value) !== String(value);
                const wantedIds = new Set(String(value).split(',').map(Number));

                return site
                    .readObservable<{ courses?: CourseDetailsRecord[] }>(
                        'core_course_get_courses_by_field',
                        { field: fixed.field, value: fixed.field ? fixed.value : '' },
                        {
                            cacheKey: this.getCoursesByFieldCacheKey(fixed.field, fixed.value),
                            updateFrequency: CoreSite.FREQUENCY_RARELY,
                            typeExpected: 'record',
                            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                        },
                    )
                    .pipe(
                        map(({ courses }) => {
                            if (!courses) {
                                throw new CoreInternalError('WS core_course_get_courses_by_field failed');
                            }

                            return courses
                                .filter(({ id }) => !hasChanged || fixed.field !== 'ids' || wantedIds.has(id))
                                .sort(compareBySortOrder);
                        }),
                    );
            }),
        );
    }

    getCoursesByField(field?: string, value?: string | number, siteId?: string): Promise<CourseDetailsRecord[]> {
        return firstValueFrom(this.getCoursesByFieldObservable(field, value, { siteId }));
    }

    async getCourseByField(field?: string, value?: string | number, siteId?: string): Promise<CourseDetailsRecord> {
        return first(
            await this.getCoursesByField(field, value, siteId),
            'Course not found on core_course_get_courses_by_field',
        );
    }

    /** Widens a question about one of the user's courses to all of them: the answer is likely to be there. */
    async fixCoursesByFieldParams(
        field = '',
        value: string | number = '',
        siteId?: string,
    ): Promise<{ field: string; value: string | number }> {
        if (field !== 'id' && field !== 'ids') {
            return { field, value };
        }

        const ids = typeof value === 'string' ? value.split(',').map(id => parseInt(id, 10)) : [value];
        const widenedIds = await this.getCourseIdsForAdminAndNavOptions(ids, siteId);

        return widenedIds.length > 1
            ? { field: 'ids', value: widenedIds.join(',') }
            : { field: 'id', value: Number(widenedIds[0]) };
    }

    async invalidateCoursesByField(field = '', value: string | number = '', siteId?: string): Promise<void> {
        if (field && value === '') {
            return;
        }

        const site = await CoreSites.getSite(siteId);
        const fixed = await this.fixCoursesByFieldParams(field, value, site.getId());
        await site.invalidateWsCacheForKey(this.getCoursesByFieldCacheKey(fixed.field, fixed.value));
    }

    getEnrolledCoursesByCustomFieldObservable(
        customFieldName: string,
        customFieldValue: string,
        options: CourseReadOptions = {},
    ): Observable<EnrolledCourseRecord[]> {
        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site =>
                site.readObservable<{ courses: EnrolledCourseRecord[] }>(
                    'core_course_get_enrolled_courses_by_timeline_classification',
                    {
                        classification: 'customfield',
                        customfieldname: customFieldName,
                        customfieldvalue: customFieldValue,
                    },
                    CoreSites.getReadingStrategyPreSets(options.readingStrategy ?? ReadingStrategy.PREFER_NETWORK),
                ),
            ),
            map(({ courses }) => courses),
        );
    }

    getEnrolledCoursesByCustomField(
        customFieldName: string,
        customFieldValue: string,
        siteId?: string,
    ): Promise<EnrolledCourseRecord[]> {
        return firstValueFrom(
            this.getEnrolledCoursesByCustomFieldObservable(customFieldName, customFieldValue, { siteId }),
        );
    }

    /** @param categoryId 0 gives the categories at the top. */
    async getCategories(
        categoryId: number,
        addSubcategories = false,
        siteId?: string,
    ): Promise<CourseCategoryRecord[]> {
        const site = await CoreSites.getSite(siteId);

        return site.read(
            'core_course_get_categories',
            {
                criteria: [{ key: categoryId === 0 ? 'parent' : 'id', value: categoryId }],
                addsubcategories: addSubcategories,
            },
            {
                cacheKey: this.getCategoriesCacheKey(categoryId, addSubcategories),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                isSecondary: true,
            },
        );
    }

    async invalidateCategories(categoryId: number, addSubcategories?: boolean, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCategoriesCacheKey(categoryId, addSubcategories));
    }

    async getRecentCourses(
        options: { userId?: number; offset?: number; limit?: number; sort?: string; siteId?: string } = {},
    ): Promise<EnrolledCourseRecord[]> {
        const site = await CoreSites.getSite(options.siteId);
        const userId = options.userId ?? site.getUserId();

        return site.read(
            'core_course_get_recent_courses',
            {
                userid: userId,
                offset: options.offset ?? 0,
                limit: options.limit ?? CoreCoursesProvider.RECENT_PER_PAGE,
                sort: options.sort,
            },
            { cacheKey: this.getRecentCoursesCacheKey(userId) },
        );
    }

    async invalidateRecentCourses(userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getRecentCoursesCacheKey(userId ?? site.getUserId()));
    }

    async search(
        text: string,
        page = 0,
        perPage = CoreCoursesProvider.SEARCH_PER_PAGE,
        limitToEnrolled = false,
        siteId?: string,
    ): Promise<{ total: number; courses: CourseDetailsRecord[] }> {
        const site = await CoreSites.getSite(siteId);

        const { total, courses } = await site.read<{ total: number; courses: CourseDetailsRecord[] }>(
            'core_course_search_courses',
            {
                criterianame: 'search',
                criteriavalue: text,
                page,
                perpage: perPage,
                limittoenrolled: limitToEnrolled,
            },
            { getFromCache: false },
        );

        return { total, courses };
    }

    // What sites switch off.

    isSearchCoursesDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled('CoreCourseOptionsDelegate_search');
    }

    /** Whether the site has a search for courses, and lets the app use it. */
    canSearchCoursesInSite(site = CoreSites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_course_search_courses') && !this.isSearchCoursesDisabledInSite(site);
    }

    isDownloadCourseDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        return !site || site.isOfflineDisabled() || site.isFeatureDisabled('NoDelegate_CoreCourseDownload');
    }

    isDownloadCoursesDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        return !site || site.isOfflineDisabled() || site.isFeatureDisabled('NoDelegate_CoreCoursesDownload');
    }

    async isSearchCoursesDisabled(siteId?: string): Promise<boolean> {
        return this.isSearchCoursesDisabledInSite(await CoreSites.getSite(siteId));
    }

    async isDownloadCourseDisabled(siteId?: string): Promise<boolean> {
        return this.isDownloadCourseDisabledInSite(await CoreSites.getSite(siteId));
    }

    async isDownloadCoursesDisabled(siteId?: string): Promise<boolean> {
        return this.isDownloadCoursesDisabledInSite(await CoreSites.getSite(siteId));
    }

    async isMyCoursesDisabled(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        return site.isFeatureDisabled('CoreMainMenuDelegate_CoreCourses');
    }

    // Getting in.

    async getCourseEnrolmentMethods(id: number, siteId?: string): Promise<EnrolmentMethodRecord[]> {
        const site = await CoreSites.getSite(siteId);

        return site.read(
            'core_enrol_get_course_enrolment_methods',
            { courseid: id },
            { cacheKey: this.getCourseEnrolmentMethodsCacheKey(id), updateFrequency: CoreSite.FREQUENCY_RARELY },
        );
    }

    async invalidateCourseEnrolmentMethods(id: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCourseEnrolmentMethodsCacheKey(id));
    }

    async getCourseGuestEnrolmentInfo(
        instanceId: number,
        siteId?: string,
    ): Promise<{ status: boolean; passwordrequired: boolean; name?: string }> {
        const site = await CoreSites.getSite(siteId);
        const { instanceinfo } = await site.read<{
            instanceinfo: { status: boolean; passwordrequired: boolean; name?: string };
        }>(
            'enrol_guest_get_instance_info',
            { instanceid: instanceId },
            {
                cacheKey: this.getCourseGuestEnrolmentInfoCacheKey(instanceId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
        );

        return instanceinfo;
    }

    async invalidateCourseGuestEnrolmentInfo(instanceId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCourseGuestEnrolmentInfoCacheKey(instanceId));
    }

    isValidateGuestAccessPasswordAvailable(): boolean {
        return !!CoreSites.getCurrentSite()?.wsAvailable('enrol_guest_validate_password');
    }

    async validateGuestAccessPassword(
        enrolmentInstanceId: number,
        password: string,
    ): Promise<{ validated: boolean; hint?: string }> {
        const site = CoreSites.getCurrentSite();

        return site
            ? site.read(
                  'enrol_guest_validate_password',
                  { instanceid: enrolmentInstanceId, password },
                  { getFromCache: false, saveToCache: false, emergencyCache: false },
              )
            : { validated: false };
    }

    /** Rejects with the error code `ENROL_INVALID_KEY` when the course wants another key. */
    async selfEnrol(courseId: number, password = '', instanceId?: number, siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<{ status: boolean; warnings?: { warningcode: string; message: string }[] }>(
            'enrol_self_enrol_user',
            { courseid: courseId, password, ...(instanceId ? { instanceid: instanceId } : undefined) },
        );

        if (!answer) {
            throw new CoreInternalError('WS enrol_self_enrol_user failed');
        }
        if (answer.status) {
            return true;
        }
        if (!answer.warnings?.length) {
            throw new CoreInternalError('WS enrol_self_enrol_user failed without warnings');
        }

        // Codes of a missing or wrong key.
        const keyWarning = answer.warnings.find(({ warningcode }) => ['2', '3', '4'].includes(String(warningcode)));

        throw new CoreWSError(
            keyWarning
                ? { errorcode: CoreCoursesProvider.ENROL_INVALID_KEY, message: keyWarning.message }
                : answer.warnings[0],
        );
    }

    /** Updates the cached lists after the user has opened, starred or hidden a course. */
    async storeChange({ action, courseId, state, value }: MyCoursesUpdatedData, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { ACTION_STATE_CHANGED, ACTION_VIEW, STATE_HIDDEN } = CoreCoursesProvider;

        if (courseId && (action === ACTION_VIEW || action === ACTION_STATE_CHANGED)) {
            const change =
                action === ACTION_VIEW
                    ? { lastaccess: Math.floor(site.clock.now() / 1000) }
                    : { [state === STATE_HIDDEN ? 'hidden' : 'isfavourite']: value };

            await updateCachedLists(site, courseId, change, {
                own: this.getUserCoursesCacheKey(),
                recent: this.getRecentCoursesCacheKey(site.getUserId()),
            });
        }
    }

    /** The caller changes its record and triggers `EVENT_MY_COURSES_UPDATED`. */
    async setFavouriteCourse(courseId: number, favourite: boolean, siteId?: string): Promise<unknown> {
        const site = await CoreSites.getSite(siteId);

        return site.write('core_course_set_favourite_courses', { courses: [{ id: courseId, favourite }] });
    }

    // What the user may do in courses.

    getUserNavigationOptionsObservable(
        courseIds: number[],
        options: CourseReadOptions = {},
    ): Observable<Record<number, CourseOptionFlags>> {
        return this.readOptions('navigation', courseIds, options);
    }

    getUserNavigationOptions(courseIds: number[], siteId?: string): Promise<Record<number, CourseOptionFlags>> {
        return firstValueFrom(this.getUserNavigationOptionsObservable(courseIds, { siteId }));
    }

    getUserAdministrationOptionsObservable(
        courseIds: number[],
        options: CourseReadOptions = {},
    ): Observable<Record<number, CourseOptionFlags>> {
        return this.readOptions('administration', courseIds, options);
    }

    getUserAdministrationOptions(courseIds: number[], siteId?: string): Promise<Record<number, CourseOptionFlags>> {
        return firstValueFrom(this.getUserAdministrationOptionsObservable(courseIds, { siteId }));
    }

    getCoursesAdminAndNavOptionsObservable(
        courseIds: number[],
        options: CourseReadOptions = {},
    ): Observable<CoursesUserOptions> {
        const siteId = options.siteId ?? CoreSites.getCurrentSiteId();

        return defer(() => this.getCourseIdsForAdminAndNavOptions([...courseIds], siteId)).pipe(
            switchMap(ids =>
                zipIncludingComplete(
                    this.getUserNavigationOptionsObservable(ids, { ...options, siteId }).pipe(catchError(() => of({}))),
                    this.getUserAdministrationOptionsObservable(ids, { ...options, siteId }).pipe(
                        catchError(() => of({})),
                    ),
                ),
            ),
            map(([navOptions, admOptions]) => ({ navOptions, admOptions })),
        );
    }

    getCoursesAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<CoursesUserOptions> {
        return firstValueFrom(this.getCoursesAdminAndNavOptionsObservable(courseIds, { siteId }));
    }

    async invalidateCoursesAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<void> {
        const ids = await this.getCourseIdsForAdminAndNavOptions([...courseIds], siteId);
        await Promise.all([
            this.invalidateUserAdministrationOptionsForCourses(ids, siteId),
            this.invalidateUserNavigationOptionsForCourses(ids, siteId),
        ]);
    }

    async invalidateUserNavigationOptionsForCourses(courseIds: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getOptionsCacheKey('navigation') + courseIds.join(','));
    }

    async invalidateUserAdministrationOptionsForCourses(courseIds: number[], siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getOptionsCacheKey('administration') + courseIds.join(','));
    }

    async invalidateUserNavigationOptions(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getOptionsCacheKey('navigation'));
    }

    async invalidateUserAdministrationOptions(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getOptionsCacheKey('administration'));
    }

    // Screens.

    /** Whether lists of courses show their download buttons. */
    getCourseDownloadOptionsEnabled(): boolean {
        return this.downloadOptionsEnabled;
    }

    setCourseDownloadOptionsEnabled(enable: boolean): void {
        if (this.downloadOptionsEnabled === enable) {
            return;
        }

        this.downloadOptionsEnabled = enable;
        CoreEvents.trigger(CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED, { enabled: enable });
    }

    /** @param page "dashboard" or "my". */
    async logView(page: string): Promise<void> {
        const site = await CoreSites.getSite();
        await site.write('core_my_view_page', { page });
    }

    protected getUserCoursesCacheKey(): string {
        return `${this.ROOT_CACHE_KEY}usercourses`;
    }

    protected getCoursesCacheKey(ids: number[]): string {
        return `${this.ROOT_CACHE_KEY}course:${ids.join(',')}`;
    }

    protected getCoursesByFieldCacheKey(field = '', value: string | number = ''): string {
        return `${this.ROOT_CACHE_KEY}coursesbyfield:${field}:${value}`;
    }

    protected getCategoriesCacheKey(categoryId: number, addSubcategories = false): string {
        return `${this.ROOT_CACHE_KEY}categories:${categoryId}:${addSubcategories}`;
    }

    protected getRecentCoursesCacheKey(userId: number): string {
        return `${this.ROOT_CACHE_KEY}recentcourses:${userId}`;
    }

    protected getCourseEnrolmentMethodsCacheKey(id: number): string {
        return `${this.ROOT_CACHE_KEY}enrolmentmethods:${id}`;
    }

    protected getCourseGuestEnrolmentInfoCacheKey(instanceId: number): string {
        return `${this.ROOT_CACHE_KEY}guestinfo:${instanceId}`;
    }

    protected getOptionsCacheKey(kind: OptionsKind): string {
        return `${this.ROOT_CACHE_KEY}${kind}Options:`;
    }

    /** By course id. */
    formatUserAdminOrNavOptions(courses: OptionsAnswer['courses']): Record<number, CourseOptionFlags> {
        return Object.fromEntries(
            courses.map(({ id, options = [] }) => [
                id,
                Object.fromEntries(options.map(({ name, available }) => [name, available])),
            ]),
        );
    }

    private readOptions(
        kind: OptionsKind,
        courseIds: number[],
        options: CourseReadOptions,
    ): Observable<Record<number, CourseOptionFlags>> {
        if (!courseIds?.length) {
            return of({});
        }

        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site =>
                site.readObservable<OptionsAnswer>(
                    `core_course_get_user_${kind}_options`,
                    { courseids: courseIds },
                    {
                        cacheKey: this.getOptionsCacheKey(kind) + courseIds.join(','),
                        updateFrequency: CoreSite.FREQUENCY_RARELY,
                        isSecondary: true,
                        ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                    },
                ),
            ),
            map(({ courses }) => this.formatUserAdminOrNavOptions(courses)),
        );
    }

    private getOwnIds(siteId: string): Promise<number[]> {
        const reading =
            this.ownIds.get(siteId) ??
            this.getUserCourses(true, siteId)
                .then(courses => courses.map(({ id }) => id))
                .finally(() => this.ownIds.delete(siteId));
        this.ownIds.set(siteId, reading);

        return reading;
    }
}

export const CoreCourses = makeSingleton(CoreCoursesProvider);

function first<T>(list: T[], message: string): T {
    if (!list.length) {
        throw new CoreInternalError(message);
    }

    return list[0];
}

/** Courses with a place of their own come first; the others follow, the newest ahead. */
function compareBySortOrder(a: CourseDetailsRecord, b: CourseDetailsRecord): number {
    if (a.sortorder !== undefined && b.sortorder !== undefined) {
        return a.sortorder - b.sortorder;
    }
    if (a.sortorder === undefined && b.sortorder === undefined) {
        return b.id - a.id;
    }

    return a.sortorder === undefined ? 1 : -1;
}
