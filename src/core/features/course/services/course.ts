/*
 * Reads the sections, activities, blocks and completion of courses through the site's cached
 * requests, and keeps on the device what the user viewed, ticked and downloaded. Module lookups
 * and completion are handed to functions in sibling files, statuses and views to one object each.
 * The cache keys tie reads and changes together: a method that invalidates or edits an answer must
 * build the same key as the read that stored it. A manual tick is stored on the device first and
 * then delivered. Events tell open pages when to read again or to switch tabs.
 */
import { Injectable } from '@angular/core';
import { firstValueFrom, map, type Observable, switchMap, defer } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy, type WSPreSets } from '@core/classes/site/types';
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { INDEX_ROUTE_DATA } from '../constants';
import * as completion from './course/completion';
import * as modules from './course/modules';
import { CourseStatuses } from './course/status';
import { ViewedModules } from './course/views';
import { CoreCourseOffline } from './course-offline';
import type { CourseDownloadStatusRow, ViewedModuleRow } from './database/course';
import type {
    CourseAnyRecord,
    CourseBlock,
    CourseModuleRecord,
    CourseSectionRecord,
    ModuleBasicInfo,
    ModuleCompletionData,
    ModuleContentFile,
    ModuleGradeInfo,
    ReadOptions,
} from './types';

export type { ActivityCompletionStatus, ManualCompletionResult } from './course/completion';

/**
 * Options of a read of sections. Modules and their contents are included unless excluded here.
 */
export interface GetSectionsOptions extends ReadOptions {
    excludeModules?: boolean;
    excludeContents?: boolean;
    /**
     * Counts as true when left out, and is sent only to sites that can take the option.
     */
    includeStealthModules?: boolean;
    /**
     * Applied last, so an entry here wins over the cache key, the update frequency and the reading
     * strategy that the service sets itself.
     */
    preSets?: WSPreSets;
}

/** The job that keeps the user shown as online; it also sends stored view reports. */
const LOG_CRON_HANDLER = 'CoreCourseLogCronHandler';

/** Time for the connection to come back after the app does. */
const LOG_DELAY = 1000;

/** Reads courses and their activities, and keeps what the user did in them. */
@Injectable({ providedIn: 'root' })
export class CoreCourseProvider {
    /** Stands for all sections in lists of sections. */
    static readonly ALL_SECTIONS_ID = -2;
    /**
     * A negative id like the one for all sections. getSection refuses both, so neither can be
     * looked up there.
     */
    static readonly STEALTH_MODULES_SECTION_ID = -1;

    /** The course of events that concern all. */
    static readonly ALL_COURSES_CLEARED = -1;
    static readonly ACCESS_GUEST = 'courses_access_guest';
    static readonly ACCESS_DEFAULT = 'courses_access_default';
    static readonly COMPONENT = 'CoreCourse';
    static readonly CORE_MODULES = modules.CORE_MODULES;

    /**
     * Begins every cache key built below. Answers stored under another prefix would no longer be
     * found, nor invalidated.
     */
    protected readonly ROOT_CACHE_KEY = 'zqCourse:';
    protected readonly logger = CoreLogger.getInstance('CoreCourseProvider');
    /**
     * Field initialisers run in order, so the logger has to stand above this line. The id passed
     * in is the one announced when all statuses are cleared.
     */
    private readonly statuses = new CourseStatuses(CoreCourseProvider.ALL_COURSES_CLEARED, this.logger);
    private readonly views = new ViewedModules();

    /** Reports to the site that the user is there, whenever that begins. */
    initialize(): void {
        // Each call starts a timer of its own and forces the job when it ends. A failure is
        // dropped, as nobody waits for the result.
        const sendLogs = (): void => {
            setTimeout(() => ignoreErrors(CoreCronDelegate.forceCronHandlerExecution(LOG_CRON_HANDLER)), LOG_DELAY);
        };

        // Neither this subscription nor the listener below is kept for removal, so initialize must
        // run once only: a second call would double the reports.
        CorePlatform.resume.subscribe(sendLogs);
        CoreEvents.on(CoreEvents.LOGIN, sendLogs);
    }

    // Sections.

    getSectionsObservable(courseId: number, options: GetSectionsOptions = {}): Observable<CourseSectionRecord[]> {
        // Writes the default into the object that was passed in. An explicit false stays false.
        options.includeStealthModules ??= true;

        // Nothing is requested before someone subscribes, and each subscription looks up the site
        // anew.
        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site => {
                // These options are part of the request but not of the cache key, which holds only
                // the course id. One invalidation of that key therefore reaches the answers for
                // all combinations of them.
                const siteOptions = [
                    { name: 'excludemodules', value: !!options.excludeModules },
                    { name: 'excludecontents', value: !!options.excludeContents },
                    ...(modules.canRequestStealthModules(site)
                        ? [{ name: 'includestealthmodules', value: !!options.includeStealthModules }]
                        : []),
                ];

                // The later spreads win: the reading strategy may change the settings above it,
                // and the caller's preSets may change both.
                return site
                    .readObservable<CourseSectionRecord[]>(
                        'core_course_get_contents',
                        { courseid: courseId, options: siteOptions },
                        {
                            cacheKey: this.getSectionsCacheKey(courseId),
                            updateFrequency: CoreSite.FREQUENCY_USUALLY,
                            // A course has a section at least. The site's front page needs none.
                            mayBeEmpty: courseId === site.getSiteHomeId(),
                            ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                            ...options.preSets,
                        },
                    )
                    .pipe(map(sections => this.completeSections(sections, courseId, site)));
            }),
        );
    }

    /**
     * The same read as a promise. It takes the first answer and unsubscribes, so an update that
     * the observable would emit later goes unseen here.
     */
    getSections(
        courseId: number,
        excludeModules = false,
        excludeContents = false,
        preSets?: WSPreSets,
        siteId?: string,
        includeStealthModules = true,
    ): Promise<CourseSectionRecord[]> {
        return firstValueFrom(
            this.getSectionsObservable(courseId, {
                excludeModules,
                excludeContents,
                includeStealthModules,
                preSets,
                siteId,
            }),
        );
    }

    async getSection(
        courseId: number,
        sectionId: number,
        excludeModules?: boolean,
        excludeContents?: boolean,
        siteId?: string,
    ): Promise<CourseSectionRecord> {
        // Refused before any request is made. Section 0 is allowed.
        if (sectionId < 0) {
            throw new CoreError('Invalid section ID');
        }

        // The whole course is read even for one section, so the answer is shared with getSections.
        const sections = await this.getSections(courseId, excludeModules, excludeContents, undefined, siteId);
        const section = sections.find(({ id }) => id === sectionId);
        if (!section) {
            throw new CoreError('Unknown section');
        }

        return section;
    }

    /**
     * Joins the modules of the sections in their order. A section without a list adds nothing.
     */
    getSectionsModules<M>(sections: { modules?: M[] }[]): M[] {
        return sections.flatMap(section => section.modules ?? []);
    }

    /** Whether the site home shows a part for activities of its own: the site's setting is a text. */
    isSiteHomeSectionShown(site: CoreSite): boolean {
        return !!site.getStoredConfig('numsections');
    }

    /**
     * Also drops the completion statuses, for the site's own user unless another is given. For the
     * site home the configuration goes too, because its setting decides whether the last section
     * is shown.
     */
    async invalidateSections(courseId: number, siteId?: string, userId?: number): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await Promise.all([
            site.invalidateWsCacheForKey(this.getSectionsCacheKey(courseId)),
            site.invalidateWsCacheForKey(this.getActivitiesCompletionCacheKey(courseId, userId ?? site.getUserId())),
            courseId === site.getSiteHomeId() ? site.invalidateConfig() : undefined,
        ]);
    }

    // Modules.

    /** One module with its contents. Given a type, all modules of that type are fetched and serve later calls. */
    async getModule(
        moduleId: number,
        courseId?: number,
        sectionId?: number,
        preferCache = false,
        ignoreCache = false,
        siteId?: string,
        modName?: string,
    ): Promise<CourseModuleRecord> {
        this.logger.debug(`Getting module ${moduleId} in course ${courseId}`);

        // Without a course id an extra lookup finds the course first. Callers that know the course
        // should pass it.
        const usedCourseId = courseId ?? (await this.getModuleBasicInfo(moduleId, { siteId })).course;

        // With a type the key covers a whole list. For type notes in course 5 it is
        // zqCourse:module:modName:notes:5, and without a type it names the single module.
        return modules.getModule({
            moduleId,
            courseId: usedCourseId,
            sectionId,
            preferCache,
            ignoreCache,
            siteId,
            modName,
            cacheKey: modName
                ? this.getModuleByModNameCacheKey(modName) + usedCourseId
                : this.getModuleCacheKey(moduleId),
        });
    }

    /**
     * Stored under the same key as the module itself, so invalidateModule drops both. For that
     * reason keepCompletion meets answers of different shapes under this key.
     */
    getModuleBasicInfo(moduleId: number, options: ReadOptions = {}): Promise<ModuleBasicInfo> {
        return modules.getModuleBasicInfo(moduleId, this.getModuleCacheKey(moduleId), options);
    }

    /** @param instanceId The activity's own id. */
    getModuleBasicInfoByInstance(
        instanceId: number,
        moduleName: string,
        options: ReadOptions = {},
    ): Promise<ModuleBasicInfo> {
        // This key is built from the type and the instance id, so invalidateModule doesn't reach
        // the answer; invalidateModuleByInstance does.
        return modules.getModuleBasicInfoByInstance(
            instanceId,
            moduleName,
            this.getModuleBasicInfoByInstanceCacheKey(instanceId, moduleName),
            options,
        );
    }

    /** Resolves with nothing when the activity has no grade. Scales and outcomes are in the user's language. */
    async getModuleBasicGradeInfo(moduleId: number, siteId?: string): Promise<ModuleGradeInfo | undefined> {
        const info = await this.getModuleBasicInfo(moduleId, { siteId });
        // The grade is compared with undefined, so a grade of 0 still counts as one.
        if (info.grade === undefined && !info.advancedgrading && !info.outcomes) {
            return undefined;
        }

        const { advancedgrading, grade, gradecat, gradepass } = info;
        // A missing scale or missing outcomes stay as they are and skip the work. The names are
        // resolved side by side, and each outcome's own scale hides the activity's scale inside
        // the callback.
        const [scale, outcomes] = await Promise.all([
            info.scale && getPlainName(info.scale),
            info.outcomes &&
                Promise.all(
                    info.outcomes.map(async ({ id, name, scale }) => ({
                        id,
                        name: await getPlainName(name),
                        scale: await getPlainName(scale),
                    })),
                ),
        ]);

        return { advancedgrading, grade, gradecat, gradepass, outcomes, scale };
    }

    async getModuleSectionId(moduleId: number, siteId?: string): Promise<number> {
        // Prefers a stored answer, which saves a request but may still name the old section after
        // the activity was moved.
        const info = await this.getModuleBasicInfo(moduleId, {
            siteId,
            readingStrategy: ReadingStrategy.PREFER_CACHE,
        });

        return info.section;
    }

    /** Fills in the module's `contents`. */
    async loadModuleContents(
        module: CourseModuleRecord,
        _courseId?: number,
        sectionId?: number,
        preferCache?: boolean,
        ignoreCache?: boolean,
        siteId?: string,
        modName?: string,
    ): Promise<void> {
        // Contents that are there already are kept without a request, unless the cache is to be
        // ignored. An empty list doesn't count as loaded and is read again.
        if (!ignoreCache && module.contents?.length) {
            return;
        }

        // The course comes from the module itself; the _courseId parameter has no effect.
        const { contents, readTime } = await this.getModule(
            module.id,
            module.course,
            sectionId,
            preferCache,
            ignoreCache,
            siteId,
            modName,
        );
        // Only a missing list is an error. An empty one is accepted and stored in the module.
        if (!contents) {
            throw new CoreError(Translate.instant('core.course.modulenotfound'));
        }

        // Changes the caller's object, so whoever holds the same module sees the contents too.
        Object.assign(module, { contents, readTime });
    }

    async getModuleContents(
        module: CourseModuleRecord,
        _courseId?: number,
        sectionId?: number,
        preferCache?: boolean,
        ignoreCache?: boolean,
        siteId?: string,
        modName?: string,
    ): Promise<ModuleContentFile[]> {
        // Passes undefined for the course, since the loader takes it from the module. The contents
        // are read from the module afterwards because the loader resolves with nothing.
        await this.loadModuleContents(module, undefined, sectionId, preferCache, ignoreCache, siteId, modName);
        if (!module.contents) {
            throw new CoreError(Translate.instant('core.course.modulenotfound'));
        }

        return module.contents;
    }

    getModuleIconSrc(moduleName: string, modicon?: string, mimetypeIcon?: string): string {
        return modules.getModuleIconSrc(moduleName, modicon, mimetypeIcon);
    }

    /** The name of an activity type. */
    translateModuleName(moduleName: string, fallback?: string): string {
        const key = `core.mod_${moduleName}`;
        const name = Translate.instant(key);

        // A text without a translation comes back as its key. For a type notes that would be
        // core.mod_notes, and then the fallback is used, or the bare type name when there is none.
        return name !== key ? name : (fallback ?? moduleName);
    }

    async invalidateModule(moduleId: number, siteId?: string, modName?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // The lists by type are matched by the start of their key, which drops them for all
        // courses at once. Without modName they stay, and may go on serving the old module.
        await Promise.all([
            site.invalidateWsCacheForKey(this.getModuleCacheKey(moduleId)),
            modName ? site.invalidateWsCacheForKeyStartingWith(this.getModuleByModNameCacheKey(modName)) : undefined,
        ]);
    }

    async invalidateModuleByInstance(instanceId: number, moduleName: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getModuleBasicInfoByInstanceCacheKey(instanceId, moduleName));
    }

    /** Whether the module is no more than its description, shown in the course itself. */
    isModuleText({ modname, noviewlink }: { modname?: string; noviewlink?: boolean }): boolean {
        // Without a modname the answer is false, even if noviewlink is set. The flag on the module
        // itself is enough; only without it is the type's handler asked, with false as the
        // default.
        return (
            !!modname &&
            (!!noviewlink ||
                !!CoreCourseModuleDelegate.supportsFeature(modname, CoreConstants.FEATURE_NO_VIEW_LINK, false))
        );
    }

    /** Whether the module has a page of its own. */
    moduleHasView(module: { modname?: string; noviewlink?: boolean; url?: string }): boolean {
        // A module without an address has no page either, whatever its type.
        return !!module.url && !this.isModuleText(module);
    }

    // Blocks and settings.

    getCourseBlocksObservable(courseId: number, options: ReadOptions = {}): Observable<CourseBlock[]> {
        // Waits for a subscriber like the read of sections, and unwraps the list of blocks from
        // the answer.
        return defer(() => CoreSites.getSite(options.siteId)).pipe(
            switchMap(site =>
                site.readObservable<{ blocks: CourseBlock[] }>(
                    'core_block_get_course_blocks',
                    { courseid: courseId, returncontents: true },
                    {
                        cacheKey: this.getCourseBlocksCacheKey(courseId),
                        updateFrequency: CoreSite.FREQUENCY_RARELY,
                        ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
                    },
                ),
            ),
            map(({ blocks }) => blocks),
        );
    }

    getCourseBlocks(courseId: number, siteId?: string): Promise<CourseBlock[]> {
        return firstValueFrom(this.getCourseBlocksObservable(courseId, { siteId }));
    }

    async invalidateCourseBlocks(courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCourseBlocksCacheKey(courseId));
    }

    async isCourseIndentationEnabled(site: CoreSite, courseId: number): Promise<boolean> {
        // Older sites are answered without any request.
        if (!site.isVersionGreaterEqualThan('4.0')) {
            return false;
        }

        // Imported when needed, so this file doesn't load the courses service at start.
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        const course = await CoreCourses.getCourseByField('id', courseId, site.getId());

        // Format options are texts, so only '1' means on. A course without options counts as off.
        return !!course.courseformatoptions?.some(({ name, value }) => name === 'indentation' && value === '1');
    }

    // Completion.

    /** By course module id. `forceCache` wins over `ignoreCache`. */
    getActivitiesCompletionStatus(
        courseId: number,
        siteId?: string,
        userId?: number,
        forceCache = false,
        ignoreCache = false,
        includeOffline = true,
    ): Promise<Record<number, completion.ActivityCompletionStatus>> {
        // The key is passed as a function because userId may be missing here: it can be built once
        // the user is known.
        return completion.getActivitiesCompletionStatus(
            courseId,
            id => this.getActivitiesCompletionCacheKey(courseId, id),
            { siteId, userId, forceCache, ignoreCache, includeOffline },
        );
    }

    /** Rejects when the site refuses it. */
    async markCompletedManually(
        cmId: number,
        completed: boolean,
        courseId: number,
        courseName?: string,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<completion.ManualCompletionResult> {
        // Stored before anything is sent, so the tick survives a connection that breaks or an app
        // that closes midway. The default site id is fixed at the call, so both steps concern the
        // same site even if the user switches in between.
        const tick = await CoreCourseOffline.markCompletedManually(cmId, completed, courseId, courseName, siteId);
        const { CoreCourseSync, TICKS } = await import('./sync');

        // A falsy result means that the tick still waits on the device. The call counts as done,
        // but the offline mark lets the caller show the difference. A refusal by the site rejects
        // instead.
        return (await CoreCourseSync.deliver(TICKS, tick, siteId)) ? { status: true } : { status: true, offline: true };
    }

    /** Has the course's activities and the user's progress read again. */
    async invalidateCompletion(courseId: number, siteId?: string): Promise<void> {
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        // Progress is part of the user's list of courses, so that list is dropped along with the
        // sections.
        await Promise.all([this.invalidateSections(courseId, siteId), CoreCourses.invalidateUserCourses(siteId)]);
    }

    /**
     * Stores no tick here, unlike markCompletedManually, so the caller has to deal with a failure
     * itself.
     */
    markCompletedManuallyOnline(
        cmId: number,
        completed: boolean,
        siteId?: string,
    ): Promise<completion.ManualCompletionResult> {
        return completion.markCompletedManuallyOnline(cmId, completed, siteId);
    }

    /** Reads again whether an activity is complete. The cached responses about its course show that, too. */
    async renewCompletion(cmId: number, courseId: number, siteId: string): Promise<void> {
        // Has to come before the read below, which would otherwise be served with the stored
        // state.
        await this.invalidateModule(cmId, siteId);

        const { completiondata } = await this.getModule(cmId, courseId, undefined, false, false, siteId);
        // A module without completion data has nothing to carry over to the other answers.
        if (completiondata) {
            await this.keepCompletion(cmId, courseId, completiondata, siteId);
        }
    }

    /** Has the stored answers tell what the site has just taken: the connection may end before they are read again. */
    async keepCompletion(
        cmid: number,
        courseid: number,
        changes: Pick<ModuleCompletionData, 'state'> & Partial<ModuleCompletionData>,
        siteId: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const statusesKey = this.getActivitiesCompletionCacheKey(courseid, site.getUserId());

        // The same fact stands in several answers: the course's sections, the lists stored under
        // the module's key, and the user's statuses. All are edited, or screens would disagree. In
        // the statuses only the state is copied, not the other changes.
        await Promise.all([
            ...[this.getSectionsCacheKey(courseid), this.getModuleCacheKey(cmid)].map(key =>
                site.editWsCacheForKey<CourseSectionRecord[] | object>(key, answer => {
                    // The module's key also holds basic information, which is a single object and
                    // not a list of sections. It gives an empty list here and stays unchanged.
                    const listed = Array.isArray(answer)
                        ? this.getSectionsModules(answer as CourseSectionRecord[])
                        : [];
                    const completiondata = listed.find(({ id }) => id === cmid)?.completiondata;
                    // Edits the answer in place. If the module isn't listed or has no completion
                    // data, the changes go into an object that is thrown away.
                    Object.assign(completiondata ?? {}, changes);
                }),
            ),
            site.editWsCacheForKey<{ statuses: completion.ActivityCompletionStatus[] }>(statusesKey, ({ statuses }) =>
                statuses.filter(status => status.cmid === cmid).forEach(status => (status.state = changes.state)),
            ),
        ]);
    }

    /** Has screens read again when the view that was just reported may have completed the activity. */
    checkModuleCompletion(courseId: number, completionData?: ModuleCompletionData): void {
        // Only an automatic completion that is still open can change through a view, so other
        // modules cause no new reads.
        if (!completionData || !this.isIncompleteAutomaticCompletion(completionData)) {
            return;
        }

        const { cmid } = completionData;
        // The event follows the invalidations, since pages that read on hearing it would otherwise
        // get the old answers. It is sent even when an invalidation fails. The caller doesn't wait
        // for any of this.
        void Promise.allSettled([this.invalidateSections(courseId), this.invalidateModule(cmid)]).then(() =>
            CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { courseId, cmId: cmid }),
        );
    }

    isIncompleteAutomaticCompletion(completionData: ModuleCompletionData): boolean {
        return completion.isIncompleteAutomaticCompletion(completionData);
    }

    // Views.

    async logView(courseId: number, sectionNumber?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // The section number is compared with undefined, so section 0 is reported as well; without
        // a number the parameter is left out.
        const { status } = await site.write<{ status: boolean }>(
            'core_course_view_course',
            { courseid: courseId, ...(sectionNumber !== undefined ? { sectionnumber: sectionNumber } : undefined) },
            { isSecondary: true },
        );
        // A false status rejects, so the event below is sent only for a view that the site has
        // accepted.
        if (!status) {
            throw new CoreInternalError('WS core_course_view_course failed.');
        }

        const { CoreCoursesProvider } = await import('@core/features/courses/services/courses');
        CoreEvents.trigger(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            { courseId, action: CoreCoursesProvider.ACTION_VIEW },
            site.getId(),
        );
    }

    /**
     * Stores on the device only; reporting to the site is the task of logView. A second view of
     * the same module replaces the time of the first.
     */
    storeModuleViewed(
        courseId: number,
        cmId: number,
        options?: { timeaccess?: number; sectionId?: number; siteId?: string },
    ): Promise<void> {
        return this.views.store(courseId, cmId, options);
    }

    /** The latest first. */
    getViewedModules(courseId: number, siteId?: string): Promise<ViewedModuleRow[]> {
        return this.views.getOfCourse(courseId, siteId);
    }

    /**
     * Keyed by module id, whatever the course. Modules that were never viewed have no entry, so
     * callers must expect gaps.
     */
    getCertainModulesViewed(ids: number[] = [], siteId?: string): Promise<Record<number, ViewedModuleRow>> {
        return this.views.getCertain(ids, siteId);
    }

    // Courses on the device.

    getCourseStatus(courseId: number, siteId?: string): Promise<DownloadStatus> {
        // A course without a stored status counts as not downloaded, whereas getCourseStatusData
        // rejects for it.
        return this.statuses.get(courseId, siteId);
    }

    /** Rejects when the course was never downloaded. */
    getCourseStatusData(courseId: number, siteId?: string): Promise<CourseDownloadStatusRow> {
        return this.statuses.getData(courseId, siteId);
    }

    /** Courses whose download has begun at some time. There may be nothing left of them. */
    getBegunCourseIds(siteId?: string): Promise<number[]> {
        return this.statuses.getBegunIds(siteId);
    }

    getDownloadedCourseIds(siteId?: string): Promise<number[]> {
        return this.statuses.getDownloadedIds(siteId);
    }

    /**
     * Keeps the status and download time from before, which setCoursePreviousStatus brings back.
     * Calls made at the same time are carried out one after the other, so each sees the result of
     * the one before.
     */
    setCourseStatus(courseId: number, status: string, siteId?: string): Promise<void> {
        return this.statuses.set(courseId, status, siteId);
    }

    /** Something of the course has gone from the device: a downloaded one isn't whole any more. */
    setCourseIncomplete(courseId: number, siteId?: string): Promise<void> {
        return this.statuses.setIncomplete(courseId, siteId);
    }

    /** Takes back a change, such as a download that failed. Resolves with the status now in force. */
    setCoursePreviousStatus(courseId: number, siteId?: string): Promise<DownloadStatus> {
        return this.statuses.setPrevious(courseId, siteId);
    }

    /**
     * Listeners get one event with ALL_COURSES_CLEARED as the course id, so they must check for it
     * besides their own course.
     */
    clearAllCoursesStatus(siteId?: string): Promise<void> {
        return this.statuses.clearAll(siteId);
    }

    // Going there.

    async openCourse(course: CourseAnyRecord, navOptions: NavigationOptions = {}): Promise<void> {
        const { selectedTab: name, sectionId, sectionNumber, module } = navOptions.params ?? {};
        // Has to be read before navigating, since the navigation itself changes the answer.
        const isShown = this.currentViewIsCourse(course.id);

        if (!isShown) {
            // The course object travels along in the parameters, added last so that it replaces
            // any course given there.
            await CoreNavigator.navigateToSitePath(`course/${course.id}`, {
                ...navOptions,
                params: { ...navOptions.params, course },
            });
        }
        // With sectionNumber 2 and the course shown already, only the event is sent. If it isn't
        // shown, the app navigates and then sends the event as well. Without a target, a course
        // that had to be opened gets no event.
        if (isShown || name || sectionId || sectionNumber || module) {
            // A page that was open already, also below another one, doesn't look at its address again.
            CoreEvents.trigger(CoreEvents.SELECT_COURSE_TAB, {
                name,
                sectionId,
                sectionNumber,
                moduleId: module?.id,
                courseId: course.id,
            });
        }
    }

    /** Whether one of the course's tabs is shown. */
    currentViewIsCourse(courseId: number): boolean {
        // Both parts are needed: the route data tells a tab from the course's other pages, and the
        // parameter tells this course from another.
        return (
            !!CoreNavigator.getCurrentRoute({ routeData: INDEX_ROUTE_DATA }) &&
            CoreNavigator.getRouteNumberParam('courseId') === courseId
        );
    }

    /** Has the open course show another of its tabs, by the name of the tab's handler. */
    selectCourseTab(name?: string): void {
        // Carries no course id, unlike the event of openCourse, so it doesn't say which course is
        // meant.
        CoreEvents.trigger(CoreEvents.SELECT_COURSE_TAB, { name });
    }

    /**
     * For course 5 this gives zqCourse:sections:5.
     */
    protected getSectionsCacheKey(courseId: number): string {
        return `${this.ROOT_CACHE_KEY}sections:${courseId}`;
    }

    /**
     * Shared by the full module and its basic information.
     */
    protected getModuleCacheKey(moduleId: number): string {
        return `${this.ROOT_CACHE_KEY}module:${moduleId}`;
    }

    /**
     * Ends in a colon, so that a match by prefix stops at the end of the type's name and doesn't
     * take in a longer name that begins alike. getModule appends the course id.
     */
    protected getModuleByModNameCacheKey(modName: string): string {
        return `${this.ROOT_CACHE_KEY}module:modName:${modName}:`;
    }

    protected getModuleBasicInfoByInstanceCacheKey(instanceId: number, moduleName: string): string {
        return `${this.ROOT_CACHE_KEY}moduleByInstance:${moduleName}:${instanceId}`;
    }

    /**
     * Holds the user as well, because completion differs from one user to another in the same
     * course.
     */
    protected getActivitiesCompletionCacheKey(courseId: number, userId: number): string {
        return `${this.ROOT_CACHE_KEY}activitiescompletion:${courseId}:${userId}`;
    }

    protected getCourseBlocksCacheKey(courseId: number): string {
        return `${this.ROOT_CACHE_KEY}courseblocks:${courseId}`;
    }

    private completeSections(sections: CourseSectionRecord[], courseId: number, site: CoreSite): CourseSectionRecord[] {
        // On the site home the last section goes unless the setting asks for it: of sections 1 and
        // 2 only 1 is left. An empty list stays empty.
        const isLastHidden = courseId === site.getSiteHomeId() && !this.isSiteHomeSectionShown(site);

        // Builds new section objects and turns a missing list of modules into an empty one, so
        // callers can go through it without a check. Each module is given its course and section
        // ids here.
        return (isLastHidden ? sections.slice(0, -1) : sections).map(section => ({
            ...section,
            modules: (section.modules ?? []).map(module =>
                modules.addAdditionalModuleData(module, courseId, section.id),
            ),
        }));
    }
}

/**
 * Lets other code call the service's methods directly, without having it injected.
 */
export const CoreCourse = makeSingleton(CoreCourseProvider);

// Last: the two services need each other, but not before the app runs.
import { CoreCourseModuleDelegate } from './module-delegate';
