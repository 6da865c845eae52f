/*
 * Gives compile-time call signatures for the app's course, block and course-list services,
 * gathered as keyed members of a single interface. It has no runtime behaviour: the imports are
 * type-only, so the declarations disappear when compiled. Entries are joined by the records they
 * exchange: sections and modules obtained through one entry are the arguments of the display,
 * download and completion calls of others. Some entries are intersected with a shared base from
 * './bases', which adds the base's members to those listed. Nothing in the declarations ties a
 * signature to an implementing class, so a changed service method has to be mirrored here by hand.
 */
import type { KnownDelegate, KnownSync } from './bases';
import type { Type } from '@angular/core';
import type { Params, Routes } from '@angular/router';
import type { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy, WSPreSets } from '@core/classes/site/types';
import type { DownloadStatus } from '@core/constants';
import type { BlockDisplayData } from '@core/features/block/services/block-delegate';
import type { GetSectionsOptions } from '@core/features/course/services/course';
import type {
    CourseToDownload,
    CoursePrefetchInfo,
    CoursePrefetchOptions,
    CoursesPrefetchOptions,
} from '@core/features/course/services/course-helper/course-downloads';
import type { MainFileLocation } from '@core/features/course/services/course-helper/main-file';
import type {
    ModulePrefetchInfo,
    PackageLastDownload,
} from '@core/features/course/services/course-helper/module-downloads';
import type { SectionWithContent } from '@core/features/course/services/course-helper/module-lists';
import type {
    CourseGuestAccessInfo,
    NavigateToModuleOptions,
} from '@core/features/course/services/course-helper/opening';
import type { SectionWithDownload } from '@core/features/course/services/course-helper/section-downloads';
import type {
    CourseAccess,
    CourseMenuDisplayData,
    CourseTabDisplayData,
    CourseTabDisplayEntry,
    CourseTabHandler,
    CourseWithOptions,
} from '@core/features/course/services/course-options-delegate';
import type { ActivityCompletionStatus } from '@core/features/course/services/course/completion';
import type { CourseDownloadStatusRow, ViewedModuleRow } from '@core/features/course/services/database/course';
import type { OfflineManualCompletion } from '@core/features/course/services/database/course-offline';
import type { ActivityLogRecord } from '@core/features/course/services/database/log';
import type { CurrentSectionChoice } from '@core/features/course/services/format-delegate';
import type { ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { ModulesStatusSummary } from '@core/features/course/services/module-prefetch-delegate';
import type {
    ActivityDownloadHandler,
    ModuleUpdatesEntry,
} from '@core/features/course/services/module-prefetch/handler';
import type { OnDownloadProgress } from '@core/features/course/services/module-prefetch/runs';
import type {
    CheckUpdatesAnswer,
    CourseUpdates,
    UpdateCheckEntry,
    UpdateCheckLists,
} from '@core/features/course/services/module-prefetch/update-checks';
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
} from '@core/features/course/services/types';
import type { UserCoursesListOptions } from '@core/features/courses/services/courses-helper';
import type { DashboardBlockLists, DashboardBlocksOptions } from '@core/features/courses/services/dashboard';
import type {
    CourseCategoryRecord,
    CourseDetailsRecord,
    CourseInfoRecord,
    CourseOptionFlags,
    CoursesUserOptions,
    EnrolledCourseRecord,
    EnrolmentMethodRecord,
    ListedCourseRecord,
} from '@core/features/courses/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type { NavigationOptions } from '@core/services/navigator';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import type { Observable } from 'rxjs';

/**
 * Property names act as lookup keys, so KnownCourses['CoreCourse'] yields that service's call
 * shape. Renaming a key therefore changes what typed lookups accept, even though no runtime value
 * changes here. Being an interface, it can also be extended or merged, provided a repeated key
 * keeps a compatible type.
 */
export interface KnownCourses {
    /**
     * The intersection adds to KnownDelegate instead of overriding it. If a base method shared a
     * name with one listed here, the two signatures would combine as overloads, so a narrower
     * version here would not hide the base one.
     */
    CoreBlockDelegate: KnownDelegate & {
        /**
         * Undefined is a normal resolved value here, separate from a rejection, so callers have to
         * test the result before reading display data from it.
         */
        getBlockDisplayData(
            block: CourseBlock,
            contextLevel: string,
            instanceId: number,
        ): Promise<BlockDisplayData | undefined>;
        isBlockSupported(name: string): boolean;
        /**
         * Partial lets callers pass blocks with fields left out, so an implementation cannot count
         * on a particular field being present. The answer is synchronous and can be used directly
         * in a condition.
         */
        hasSupportedBlock(blocks: Partial<CourseBlock>[]): boolean;
    };

    /**
     * These two calls take no site id. A caller that has to name a site can use getCourseBlocks
     * under CoreCourse, which resolves to the same CourseBlock[] type and accepts one.
     */
    CoreBlockHelper: {
        getCourseBlocks(courseId: number): Promise<CourseBlock[]>;
        hasCourseBlocks(courseId: number): Promise<boolean>;
    };

    /**
     * Several reads come in two styles: an Observable form that takes an options object, and a
     * Promise form with positional arguments. When a read gains a new setting, both styles need
     * attention because neither signature is derived from the other.
     */
    CoreCourse: {
        initialize(): void;
        getSectionsObservable(courseId: number, options?: GetSectionsOptions): Observable<CourseSectionRecord[]>;
        /**
         * Arguments are positional, so reaching a late one means filling the earlier ones. For
         * example, getSections(5, undefined, undefined, undefined, 'siteA') sets just the course
         * and the site, and includeStealthModules would follow as the sixth argument.
         */
        getSections(
            courseId: number,
            excludeModules?: boolean,
            excludeContents?: boolean,
            preSets?: WSPreSets,
            siteId?: string,
            includeStealthModules?: boolean,
        ): Promise<CourseSectionRecord[]>;
        /**
         * The resolved type has no undefined, so a section that cannot be found has no value to
         * represent it and callers need a rejection path. The second argument is a section id here
         * but a boolean in getSections, so the two argument lists are not interchangeable.
         */
        getSection(
            courseId: number,
            sectionId: number,
            excludeModules?: boolean,
            excludeContents?: boolean,
            siteId?: string,
        ): Promise<CourseSectionRecord>;
        /**
         * M is inferred from the input, so the result keeps the caller's own module type: sections
         * whose modules are CourseModuleRecord[] give back CourseModuleRecord[]. The modules
         * property is optional, so input sections may lack it, while the returned array is typed
         * without undefined entries.
         */
        getSectionsModules<M>(sections: { modules?: M[] }[]): M[];
        invalidateSections(courseId: number, siteId?: string, userId?: number): Promise<void>;
        /**
         * preferCache and ignoreCache are neighbouring booleans, and swapping them still compiles.
         * In getModule(12, 5, undefined, false, true) the course is 5, the section is left open,
         * preferCache is false and ignoreCache is true.
         */
        getModule(
            moduleId: number,
            courseId?: number,
            sectionId?: number,
            preferCache?: boolean,
            ignoreCache?: boolean,
            siteId?: string,
            modName?: string,
        ): Promise<CourseModuleRecord>;
        getModuleBasicInfo(moduleId: number, options?: ReadOptions): Promise<ModuleBasicInfo>;
        /**
         * An instance id and a module id are both plain numbers, so the compiler cannot tell them
         * apart. This variant takes the instance id together with the module name; passing a
         * module id from getModuleBasicInfo's callers would compile and look up something else.
         */
        getModuleBasicInfoByInstance(
            instanceId: number,
            moduleName: string,
            options?: ReadOptions,
        ): Promise<ModuleBasicInfo>;
        getModuleBasicGradeInfo(moduleId: number, siteId?: string): Promise<ModuleGradeInfo | undefined>;
        getModuleSectionId(moduleId: number, siteId?: string): Promise<number>;
        /**
         * The promise carries no files, so a caller that wants them as a return value uses
         * getModuleContents, which has the same parameter list. The _courseId slot still holds its
         * position: choosing section 3 is written loadModuleContents(module, undefined, 3).
         */
        loadModuleContents(
            module: CourseModuleRecord,
            _courseId?: number,
            sectionId?: number,
            preferCache?: boolean,
            ignoreCache?: boolean,
            siteId?: string,
            modName?: string,
        ): Promise<void>;
        getModuleContents(
            module: CourseModuleRecord,
            _courseId?: number,
            sectionId?: number,
            preferCache?: boolean,
            ignoreCache?: boolean,
            siteId?: string,
            modName?: string,
        ): Promise<ModuleContentFile[]>;
        getModuleIconSrc(moduleName: string, modicon?: string, mimetypeIcon?: string): string;
        translateModuleName(moduleName: string, fallback?: string): string;
        invalidateModule(moduleId: number, siteId?: string, modName?: string): Promise<void>;
        invalidateModuleByInstance(instanceId: number, moduleName: string, siteId?: string): Promise<void>;
        /**
         * The three properties are optional, so a full module record is not required. TypeScript
         * still rejects an argument type that has properties but shares none of these, which
         * catches passing an unrelated object.
         */
        moduleHasView(module: { modname?: string; noviewlink?: boolean; url?: string }): boolean;
        getCourseBlocksObservable(courseId: number, options?: ReadOptions): Observable<CourseBlock[]>;
        getCourseBlocks(courseId: number, siteId?: string): Promise<CourseBlock[]>;
        invalidateCourseBlocks(courseId: number, siteId?: string): Promise<void>;
        /**
         * This takes a site object first, and requires it, unlike the neighbouring calls that end
         * with an optional site id.
         */
        isCourseIndentationEnabled(site: CoreSite, courseId: number): Promise<boolean>;
        /**
         * The result is keyed by number, and a Record type claims an entry for each numeric key.
         * Under default compiler settings a missing id therefore reads as a status in the types
         * but is undefined at runtime, so check the entry before using it. The last three
         * parameters are adjacent booleans whose order the compiler cannot verify.
         */
        getActivitiesCompletionStatus(
            courseId: number,
            siteId?: string,
            userId?: number,
            forceCache?: boolean,
            ignoreCache?: boolean,
            includeOffline?: boolean,
        ): Promise<Record<number, ActivityCompletionStatus>>;
        /**
         * The offline flag is optional, so undefined and false both have to be handled as "not
         * reported offline". The result of CoreCourseOffline.markCompletedManually, where offline
         * is required, fits this wider type and can be returned through it unchanged.
         */
        markCompletedManually(
            cmId: number,
            completed: boolean,
            courseId: number,
            courseName?: string,
            siteId?: string,
        ): Promise<{ status: boolean; warnings?: { warningcode: string; message: string }[]; offline?: boolean }>;
        markCompletedManuallyOnline(
            cmId: number,
            completed: boolean,
            siteId?: string,
        ): Promise<{ status: boolean; warnings?: { warningcode: string; message: string }[]; offline?: boolean }>;
        /**
         * Returns void instead of a promise, so a caller has nothing to await and cannot learn
         * from the call whether follow-up work finished or failed.
         */
        checkModuleCompletion(courseId: number, completionData?: ModuleCompletionData): void;
        isIncompleteAutomaticCompletion(completionData: ModuleCompletionData): boolean;
        logView(courseId: number, sectionNumber?: number, siteId?: string): Promise<void>;
        storeModuleViewed(
            courseId: number,
            cmId: number,
            options?: { timeaccess?: number; sectionId?: number; siteId?: string } | undefined,
        ): Promise<void>;
        getViewedModules(courseId: number, siteId?: string): Promise<ViewedModuleRow[]>;
        /**
         * Unlike getViewedModules, which resolves to an array of rows, this gives a lookup keyed
         * by number. An id without a row is absent from the object, so test the entry before
         * reading its fields.
         */
        getCertainModulesViewed(ids?: number[], siteId?: string): Promise<Record<number, ViewedModuleRow>>;
        getCourseStatus(courseId: number, siteId?: string): Promise<DownloadStatus>;
        getCourseStatusData(courseId: number, siteId?: string): Promise<CourseDownloadStatusRow>;
        getDownloadedCourseIds(siteId?: string): Promise<number[]>;
        /**
         * The status parameter is a plain string although the getters resolve to DownloadStatus. A
         * misspelt status therefore compiles here; passing a value already typed as DownloadStatus
         * keeps the check on the caller's side.
         */
        setCourseStatus(courseId: number, status: string, siteId?: string): Promise<void>;
        /**
         * Takes no status argument and resolves to a DownloadStatus, so the caller learns the
         * resulting status from the promise and does not need a second read through
         * getCourseStatus.
         */
        setCoursePreviousStatus(courseId: number, siteId?: string): Promise<DownloadStatus>;
        clearAllCoursesStatus(siteId?: string): Promise<void>;
        /**
         * CoreCourseHelper has an openCourse with the same parameter and result types. The
         * compiler will not notice if one is used in place of the other, so the choice of service
         * has to be deliberate.
         */
        openCourse(course: CourseAnyRecord, navOptions?: NavigationOptions): Promise<void>;
        currentViewIsCourse(courseId: number): boolean;
        selectCourseTab(name?: string): void;
    };

    /**
     * The display and title questions are answered synchronously, while component lookups, the
     * current section and invalidation return promises. Code that needs a component has to wait
     * for it before rendering, but can settle layout flags immediately.
     */
    CoreCourseFormatDelegate: KnownDelegate & {
        displayCourseIndex(course: CourseAnyRecord): boolean;
        displayBlocks(course: CourseAnyRecord): boolean;
        canViewAllSections(course: CourseAnyRecord): boolean;
        displayRefresher(course: CourseAnyRecord, sections: CourseSectionRecord[]): boolean;
        getCourseTitle(course: CourseAnyRecord, sections?: CourseSectionRecord[]): string;
        getSectionHightlightedName(course: CourseAnyRecord): string | undefined;
        getCurrentSection(course: CourseAnyRecord, sections: CourseSectionRecord[]): Promise<CurrentSectionChoice>;
        /**
         * Undefined means no component was supplied, and the same holds for the single-section and
         * all-sections lookups below. Callers need a fallback for that case before they try to
         * create a component.
         */
        getCourseFormatComponent(course: CourseAnyRecord): Promise<Type<object> | undefined>;
        getSingleSectionComponent(course: CourseAnyRecord): Promise<Type<object> | undefined>;
        getAllSectionsComponent(course: CourseAnyRecord): Promise<Type<object> | undefined>;
        /**
         * Must be awaited before it is tested: a promise object is truthy, so a bare condition on
         * the call would pass even when the answer is false. displayRefresher, by contrast,
         * returns its boolean directly.
         */
        shouldRefreshWhenCompletionChanges(course: CourseAnyRecord): Promise<boolean>;
        invalidateData(course: CourseAnyRecord, sections: CourseSectionRecord[]): Promise<void>;
    };

    CoreCourseHelper: {
        navigateToModule(moduleId: number, options?: NavigateToModuleOptions): Promise<void>;
        navigateToModuleByInstance(
            instanceId: number,
            modName: string,
            options?: NavigateToModuleOptions,
        ): Promise<void>;
        getModuleCourseIdByInstance(instanceId: number, moduleName: string, siteId?: string): Promise<number>;
        /**
         * Resolves to a boolean, so a false outcome arrives as a normal value. A caller that
         * merely catches rejections would miss it.
         */
        openModule(
            module: CourseModuleRecord,
            courseId: number,
            options?: { sectionId?: number; modNavOptions?: NavigationOptions } | undefined,
        ): Promise<boolean>;
        registerModuleReminderClick(component: string): void;
        /**
         * Resolves to a wrapper holding the course and an enrolled flag. CoreCourses.getCourse
         * shares the name but resolves to the course record itself, so code moved between the two
         * has to add or drop the .course step.
         */
        getCourse(courseId: number, siteId?: string): Promise<{ enrolled: boolean; course: CourseAnyRecord }>;
        getAndOpenCourse(courseId: number, params?: Params, siteId?: string): Promise<void>;
        openCourse(course: CourseAnyRecord, options?: NavigationOptions): Promise<void>;
        openCourseSummary(course: CourseAnyRecord): void;
        userHasAccessToCourse(courseId: number): Promise<boolean>;
        courseUsesGuestAccessInfo(courseId: number, siteId?: string): Promise<CourseGuestAccessInfo>;
        /**
         * completionStatus has the type that CoreCourse.getActivitiesCompletionStatus resolves to,
         * so that result can be passed straight in. Continue with the returned sections, since
         * they carry the SectionWithContent type that the input lacks. Setting forCoursePage means
         * filling the _courseName slot first.
         */
        addHandlerDataForModules(
            sections: CourseSectionRecord[],
            courseId: number,
            completionStatus?: Record<number, ActivityCompletionStatus>,
            _courseName?: string,
            forCoursePage?: boolean,
        ): Promise<{ hasContent: boolean; sections: SectionWithContent[] }>;
        loadOfflineCompletion(courseId: number, sections: CourseSectionRecord[], siteId?: string): Promise<void>;
        loadModuleOfflineCompletion(courseId: number, module: CourseModuleRecord, siteId?: string): Promise<void>;
        /**
         * Both arguments may be omitted and the promise may resolve to undefined, which differs
         * from a result whose status is false. Check for undefined first, then read status and
         * offline.
         */
        changeManualCompletion(
            completion?: ModuleCompletionData,
            event?: Event,
        ): Promise<{ status: boolean; offline?: boolean } | undefined>;
        /**
         * Takes no course or section list and returns the same type as the entries produced by
         * addHandlerDataForModules, so the value can be placed in that list without conversion.
         */
        createAllSectionsSection(): SectionWithContent;
        hasABlockNamed(courseId: number, name: string, siteId?: string): Promise<boolean>;
        sectionHasContent(section: CourseSectionRecord): boolean;
        /**
         * Pick narrows the inputs to the fields named, so a lightweight object such as {
         * uservisible: true } is accepted for the module. The section, when given, needs an id as
         * well, matching what canUserViewSection takes.
         */
        canUserViewModule(
            module: Pick<CourseModuleRecord, 'uservisible'>,
            section?: Pick<CourseSectionRecord, 'id' | 'uservisible'>,
        ): boolean;
        canUserViewSection(section: Pick<CourseSectionRecord, 'id' | 'uservisible'>): boolean;
        /**
         * Visibility here is judged from other module fields than in canUserViewModule: visible
         * and visibleoncoursepage instead of uservisible. An object built for one check will not
         * necessarily satisfy the other.
         */
        isModuleStealth(
            module: Pick<CourseModuleRecord, 'visible' | 'visibleoncoursepage'>,
            section?: Pick<CourseSectionRecord, 'id' | 'uservisible'>,
        ): boolean;
        isSectionStealth(section: Pick<CourseSectionRecord, 'id'>): boolean;
        /**
         * Resolves to the location of the main file, whereas downloadModule resolves to nothing.
         * Choose this one when the next step needs to know where the file is; siteId comes before
         * the open options, so passing options alone means leaving a gap for the site.
         */
        downloadModuleWithMainFileIfNeeded(
            module: CourseModuleRecord,
            courseId: number,
            component: string,
            componentId?: string | number,
            files?: RemoteFileInfo[],
            siteId?: string,
            options?: OpenFileOptions,
        ): Promise<MainFileLocation>;
        downloadModule(
            module: CourseModuleRecord,
            courseId: number,
            component: string,
            componentId?: string | number,
            files?: RemoteFileInfo[],
            siteId?: string,
        ): Promise<void>;
        /**
         * Needs an actual CoreSite object in second place, while the neighbouring download calls
         * take an optional site id near the end. The arguments cannot be copied over in the same
         * order.
         */
        openModuleFileInBrowser(
            fileUrl: string,
            site: CoreSite,
            module: CourseModuleRecord,
            courseId: number,
            component: string,
            componentId?: string | number,
            files?: RemoteFileInfo[],
            options?: OpenFileOptions,
        ): Promise<void>;
        downloadModuleAndOpenFile(
            module: CourseModuleRecord,
            courseId: number,
            component: string,
            componentId?: string | number,
            files?: RemoteFileInfo[],
            siteId?: string,
            options?: OpenFileOptions,
        ): Promise<void>;
        /**
         * Resolves to the status summary together with the section. The plural version below
         * resolves to the sections alone, so a caller needing the summary as a separate value has
         * to use this one. refresh and checkUpdates are adjacent booleans:
         * calculateSectionStatus(section, 5, undefined, false) changes just checkUpdates.
         */
        calculateSectionStatus(
            section: SectionWithDownload,
            courseId: number,
            refresh?: boolean,
            checkUpdates?: boolean,
        ): Promise<{ statusData: ModulesStatusSummary; section: SectionWithDownload }>;
        calculateSectionsStatus(
            sections: SectionWithDownload[],
            courseId: number,
            refresh?: boolean,
            checkUpdates?: boolean,
        ): Promise<SectionWithDownload[]>;
        /**
         * The promise has no value, so there is no boolean to inspect for a refusal. Work that
         * depends on confirmation belongs after the awaited call, where a rejection would stop it.
         */
        confirmDownloadSizeSection(
            courseId: number,
            section?: CourseSectionRecord,
            sections?: CourseSectionRecord[],
            alwaysConfirm?: boolean,
        ): Promise<void>;
        prefetchSection(
            section: SectionWithDownload,
            courseId: number,
            sections?: SectionWithDownload[],
        ): Promise<void>;
        getSectionDownloadId(section: Pick<CourseSectionRecord, 'id'>): string;
        getModulePrefetchInfo(
            module: CourseModuleRecord,
            courseId: number,
            invalidateCache?: boolean,
            component?: string,
        ): Promise<ModulePrefetchInfo>;
        getModulePackageLastDownloaded(
            module: Pick<CourseModuleRecord, 'id'>,
            component?: string,
        ): Promise<PackageLastDownload>;
        /**
         * The size is a required input, so it has to be obtained first; getModuleDownloadSize on
         * the prefetch delegate yields the matching type. The handler is narrowed to
         * invalidateContent, so an object with that one method is enough.
         */
        prefetchModule(
            handler: Pick<ActivityDownloadHandler, 'invalidateContent'>,
            module: CourseModuleRecord,
            size: DownloadSizeInfo,
            courseId: number,
            refresh?: boolean,
            siteId?: string,
        ): Promise<void>;
        removeModuleStoredData(module: CourseModuleRecord, courseId: number): Promise<void>;
        confirmAndRemoveFiles(module: CourseModuleRecord, courseId: number): Promise<void>;
        determineCoursesStatus(courses: { id: number }[]): Promise<DownloadStatus | undefined>;
        /**
         * The status data comes first and the course second, the reverse of prefetchCourses, which
         * takes its courses first.
         */
        confirmAndPrefetchCourse(
            data: CoursePrefetchInfo,
            course: CourseAnyRecord,
            options?: CoursePrefetchOptions,
        ): Promise<void>;
        confirmAndPrefetchCourses(courses: CourseAnyRecord[], options?: CoursesPrefetchOptions): Promise<void>;
        prefetchCourses(courses: CourseAnyRecord[], data: CoursePrefetchInfo): Promise<void>;
        /**
         * courseHandlers and menuHandlers have the same element type, so swapping them compiles.
         * Keep the order in step with where the lists came from.
         */
        prefetchCourse(
            course: CourseAnyRecord,
            sections: CourseSectionRecord[],
            courseHandlers: CourseToDownload[],
            menuHandlers: CourseToDownload[],
            siteId?: string,
        ): Promise<void>;
        /**
         * Returns synchronously, either a promise or undefined. Test the value before awaiting it:
         * awaiting undefined continues at once, which would look the same as a finished download.
         */
        getCourseDownloadPromise(courseId: number): Promise<void> | undefined;
        /**
         * The courses argument must be written out but may be undefined, so a page can call this
         * before its list has loaded. The data argument has the same type as the resolved value.
         */
        initPrefetchCoursesIcons(
            courses: { id: number }[] | undefined,
            data: CoursePrefetchInfo,
        ): Promise<CoursePrefetchInfo>;
        getCourseStatusIconAndTitle(courseId: number, siteId?: string): Promise<CoursePrefetchInfo>;
        /**
         * This and the next method differ by one letter and have identical signatures. The
         * compiler cannot catch using the single-course form for a list, or the reverse.
         */
        getCoursePrefetchStatusInfo(status: string): CoursePrefetchInfo;
        getCoursesPrefetchStatusInfo(status: string): CoursePrefetchInfo;
        getPrefetchStatusIcon(status: string, trustDownload?: boolean): string;
        deleteCourseFiles(courseId: number): Promise<void>;
    };

    CoreCourseLogHelper: KnownSync & {
        /**
         * Secrets travel in their own argument, apart from the data object, and storeOffline has
         * the same split. logOnline has no such parameter, so switching a call to it requires
         * deciding what to do with those values.
         */
        log(
            ws: string,
            data: { [x: string]: unknown },
            component: string,
            componentId: number,
            siteId?: string,
            secrets?: { [x: string]: unknown },
        ): Promise<void>;
        logOnline(ws: string, data: { [x: string]: unknown }, siteId?: string): Promise<void>;
        /**
         * The resolved record leaves out time, so it cannot stand in for the full
         * ActivityLogRecord that getLogs returns. Read the log back if the time is needed.
         */
        storeOffline(
            ws: string,
            data: { [x: string]: unknown },
            component: string,
            componentId: number,
            siteId?: string,
            secrets?: { [x: string]: unknown },
        ): Promise<Omit<ActivityLogRecord, 'time'>>;
        getLogs(component: string, componentId: number, siteId?: string): Promise<ActivityLogRecord[]>;
        getAllLogs(siteId?: string): Promise<ActivityLogRecord[]>;
        deleteLogs(component: string, componentId: number, siteId?: string): Promise<void>;
        syncActivity(component: string, componentId: number, siteId?: string): Promise<void>;
        syncSite(siteId?: string): Promise<void>;
        deleteWSLogs(ws: string, data: Record<string, unknown>, siteId?: string): Promise<void>;
        /**
         * The web service name comes third here but first in deleteWSLogs. Both the component and
         * the service name are strings, so exchanging them compiles and would target different
         * logs.
         */
        deleteWSLogsByComponent(component: string, componentid: number, ws: string, siteId?: string): Promise<void>;
    };

    CoreCourseModuleDelegate: KnownDelegate & {
        /**
         * The module name is passed separately even though the module is passed too, so the caller
         * has to keep the two in agreement. Undefined is a possible result and needs a fallback
         * display.
         */
        getModuleDataFor(
            modname: string,
            module: CourseModuleRecord,
            courseId: number,
            sectionId?: number,
            forCoursePage?: boolean,
        ): Promise<ModuleDisplayData | undefined>;
        getMainComponent(course: CourseAnyRecord, module: CourseModuleRecord): Promise<Type<unknown> | undefined>;
        openActivityPage(
            modname: string,
            module: CourseModuleRecord,
            courseId: number,
            options?: NavigationOptions,
        ): Promise<void>;
        isModuleDisabled(modname: string, siteId?: string): Promise<boolean>;
        /**
         * Synchronous and based on a site object, while isModuleDisabled above takes a site id and
         * returns a promise. Use this one where the code cannot wait; a condition on the other
         * without await would pass for a false answer too.
         */
        isModuleDisabledInSite(modname: string, site?: CoreSite): boolean;
        displayRefresherInSingleActivity(modname: string): boolean;
        getModuleIconSrc(modname: string, modicon?: string, module?: CourseModuleRecord): Promise<string>;
        /**
         * There are three outcomes: true, false and undefined. A plain truthiness test merges the
         * last two, so compare explicitly where an unknown shape needs its own treatment.
         */
        moduleIconIsShape(modname: string, modicon?: string, module?: CourseModuleRecord): Promise<boolean | undefined>;
        /**
         * T is chosen by the caller or inferred from the default and is not verified at runtime.
         * The result stays T | undefined even when a default is given, so
         * supportsFeature<boolean>(name, feature, false) still has to be handled as possibly
         * undefined.
         */
        supportsFeature<T = unknown>(modname: string, feature: string, defaultValue?: T): T | undefined;
        manualCompletionAlwaysShown(module: CourseModuleRecord): Promise<boolean>;
    };

    CoreCourseModulePrefetchDelegate: KnownDelegate & {
        initialize(): void;
        getPrefetchHandlerFor(moduleName: string): ActivityDownloadHandler | undefined;
        /**
         * updates accepts false as well as an update set, and omitting it is a third case. Pass
         * false deliberately and do not replace it with undefined, because the type treats them as
         * separate inputs. sectionId comes after refresh here, but before it in getModulesStatus.
         */
        getModuleStatus(
            module: CourseModuleRecord,
            courseId: number,
            updates?: false | CourseUpdates,
            refresh?: boolean,
            sectionId?: number,
        ): Promise<DownloadStatus>;
        /**
         * Ends in three adjacent booleans that compile in whatever order they are written. In
         * getModulesStatus(modules, 5, 3, false, true) the section is 3, refresh is false,
         * onlyToDisplay is true and checkUpdates is left out.
         */
        getModulesStatus(
            modules: CourseModuleRecord[],
            courseId: number,
            sectionId?: number,
            refresh?: boolean,
            onlyToDisplay?: boolean,
            checkUpdates?: boolean,
        ): Promise<ModulesStatusSummary>;
        getModuleStatusAndDownloadTime(
            module: CourseModuleRecord,
            courseId: number,
        ): Promise<{ status: string; downloadTime?: number }>;
        /**
         * Takes a loose string and returns the narrower DownloadStatus synchronously. This makes
         * it a fitting second step after getModuleStatusAndDownloadTime, whose status is typed as
         * a plain string.
         */
        determineModuleStatus(module: CourseModuleRecord, status: string): DownloadStatus;
        isModuleDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean>;
        canModuleUseCheckUpdates(module: CourseModuleRecord, courseId: number): Promise<boolean>;
        updateStatusCache(
            status: string,
            component: string,
            componentId?: string | number,
            courseId?: number,
            sectionId?: number,
        ): void;
        invalidateModuleStatusCache(module: Pick<CourseModuleRecord, 'id' | 'modname'>): void;
        clearStatusCache(): void;
        getCourseUpdates(modules: CourseModuleRecord[], courseId: number): Promise<CourseUpdates>;
        getCourseUpdatesByCourseId(courseId: number): Promise<CourseUpdates>;
        fetchCourseUpdates(modules: CourseModuleRecord[], courseId: number, siteId: string): Promise<CourseUpdates>;
        /**
         * Prepares the lists for an update check. Their entry type is what treatCheckUpdatesResult
         * takes as its first argument, next to the server's answer, so the lists have to exist
         * before an answer can be processed.
         */
        createToCheckList(modules: CourseModuleRecord[], courseId: number): Promise<UpdateCheckLists>;
        /**
         * The result argument and the return value share a type, so the output of one call can be
         * fed into the next to build up a combined set. Use the returned value instead of relying
         * on the argument having been changed.
         */
        treatCheckUpdatesResult(
            toCheckList: UpdateCheckEntry[],
            response: CheckUpdatesAnswer,
            result: CourseUpdates,
            previousTime?: number,
        ): CourseUpdates;
        /**
         * The empty result is null, not undefined, so a strict comparison with undefined would
         * miss it and a later property access would fail.
         */
        getModuleUpdates(
            module: CourseModuleRecord,
            courseId: number,
            ignoreCache?: boolean,
            siteId?: string,
        ): Promise<ModuleUpdatesEntry | null>;
        moduleHasUpdates(module: CourseModuleRecord, courseId: number, updates: CourseUpdates): Promise<boolean>;
        invalidateCourseUpdates(courseId: number): Promise<void>;
        invalidateModuleUpdates(courseId: number, moduleId: number, siteId?: string): Promise<void>;
        /**
         * The id is the caller's handle on the download: isBeingDownloaded and setOnProgress take
         * the same kind of string, so the caller has to keep it to ask about the run or attach a
         * progress callback later.
         */
        prefetchModules(
            id: string,
            modules: CourseModuleRecord[],
            courseId: number,
            onProgress?: OnDownloadProgress,
        ): Promise<void>;
        isBeingDownloaded(id: string): boolean;
        setOnProgress(id: string, onProgress: OnDownloadProgress): void;
        prefetchModule(module: CourseModuleRecord, courseId: number, single?: boolean, siteId?: string): Promise<void>;
        /**
         * The third argument is a directory path, while in prefetchModule it is the boolean
         * single. The differing types let the compiler catch a mix-up when a literal or typed
         * value is passed.
         */
        downloadModule(module: CourseModuleRecord, courseId: number, dirPath?: string): Promise<void>;
        /**
         * Result appears solely in the return type, so nothing passed in confirms it. Naming a
         * type is an unchecked claim about what the module's sync returns, and undefined has to be
         * handled in addition.
         */
        syncModule<Result = unknown>(module: CourseModuleRecord, courseId: number): Promise<Result | undefined>;
        syncModules(modules: CourseModuleRecord[], courseId: number): Promise<void>;
        getDownloadSize(modules: CourseModuleRecord[], courseId: number): Promise<DownloadSizeInfo>;
        getModuleDownloadSize(
            module: CourseModuleRecord,
            courseId: number,
            single?: boolean,
        ): Promise<DownloadSizeInfo>;
        /**
         * Shares its signature with getModuleStoredSize below, so the compiler cannot tell the two
         * measurements apart. Both give a bare number, unlike getModuleDownloadSize, which
         * resolves to a DownloadSizeInfo object.
         */
        getModuleDownloadedSize(module: CourseModuleRecord, courseId: number): Promise<number>;
        getModuleStoredSize(module: CourseModuleRecord, courseId: number): Promise<number>;
        getModuleFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]>;
        removeModuleFiles(module: CourseModuleRecord, courseId: number): Promise<void>;
        invalidateModules(modules: CourseModuleRecord[], courseId: number): Promise<void>;
    };

    CoreCourseOffline: {
        getCourseManualCompletions(courseId: number, siteId?: string): Promise<OfflineManualCompletion[]>;
        getAllManualCompletions(siteId?: string): Promise<OfflineManualCompletion[]>;
        deleteManualCompletion(cmId: number, siteId?: string): Promise<void>;
        /**
         * Requires the course id, and its result lists offline as a required boolean with no
         * warnings. Callers can read offline directly, without the undefined check that the
         * CoreCourse method of this name needs.
         */
        markCompletedManually(
            cmId: number,
            completed: boolean,
            courseId: number,
            courseName?: string,
            siteId?: string,
        ): Promise<{ status: boolean; offline: boolean }>;
    };

    CoreCourseOptionsDelegate: KnownDelegate & {
        /**
         * navOptions and admOptions have the same type, so reversing them compiles. The menu
         * variant below takes identical arguments and differs in the display data of its entries,
         * which keeps tab and menu results from being mixed.
         */
        getHandlersToDisplay(
            course: CourseWithOptions,
            refresh?: boolean,
            isGuest?: boolean,
            navOptions?: CourseOptionFlags,
            admOptions?: CourseOptionFlags,
        ): Promise<CourseTabDisplayEntry<CourseTabDisplayData>[]>;
        getMenuHandlersToDisplay(
            course: CourseWithOptions,
            refresh?: boolean,
            isGuest?: boolean,
            navOptions?: CourseOptionFlags,
            admOptions?: CourseOptionFlags,
        ): Promise<CourseTabDisplayEntry<CourseMenuDisplayData>[]>;
        hasHandlersForCourse(course: CourseWithOptions, refresh?: boolean): Promise<boolean>;
        hasHandlersForDefault(
            courseId: number,
            refresh?: boolean,
            navOptions?: CourseOptionFlags,
            admOptions?: CourseOptionFlags,
        ): Promise<boolean>;
        hasHandlersForGuest(
            courseId: number,
            refresh?: boolean,
            navOptions?: CourseOptionFlags,
            admOptions?: CourseOptionFlags,
        ): Promise<boolean>;
        /**
         * Unlike the has-handlers checks, refresh is required here along with the access data, so
         * a caller has to state both explicitly. It resolves to the handlers themselves, not to
         * entries ready for display.
         */
        getHandlersForAccess(
            courseId: number,
            refresh: boolean,
            accessData: CourseAccess,
            navOptions?: CourseOptionFlags,
            admOptions?: CourseOptionFlags,
        ): Promise<CourseTabHandler[]>;
        loadCourseOptions(course: CourseWithOptions, refresh?: boolean): Promise<void>;
        invalidateCourseHandlers(courseId: number): Promise<void>;
        /**
         * Synchronous and returns nothing, whereas clearAndInvalidateCoursesOptions returns a
         * promise that has to be awaited before refetching. The course id is optional in both, so
         * an accidentally undefined id compiles as a call without a course.
         */
        clearCoursesHandlers(courseId?: number): void;
        clearAndInvalidateCoursesOptions(courseId?: number): Promise<void>;
    };

    CoreCourseSync: KnownSync & {
        syncAllCourses(siteId?: string, force?: boolean): Promise<void>;
        syncCourse(
            courseId: number,
            _name?: string,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: { message: string }[] }>;
        /**
         * May resolve to undefined, which syncCourse does not allow in its type. Check for a
         * result before reading updated or warnings; the warnings here have just a message,
         * without the warningcode found in CoreCourse completion results.
         */
        syncCourseIfNeeded(
            courseId: number,
            name?: string,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: { message: string }[] } | undefined>;
        syncCourseCompletion(
            courseId: number,
            _name?: string,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: { message: string }[] }>;
        /**
         * The resolved value is unknown, so await it for timing and errors. Reading anything from
         * it requires narrowing first.
         */
        syncCoursesCompletion(siteId?: string, force?: boolean): Promise<unknown>;
    };

    CoreCourses: {
        getUserCoursesObservable(options?: ReadOptions): Observable<EnrolledCourseRecord[]>;
        getUserCourses(
            preferCache?: boolean,
            siteId?: string,
            strategy?: ReadingStrategy,
        ): Promise<EnrolledCourseRecord[]>;
        getUserCourse(id: number, preferCache?: boolean, siteId?: string): Promise<EnrolledCourseRecord>;
        invalidateUserCourses(siteId?: string): Promise<void>;
        getCourseIdsIfEnrolled(courseId: number, siteId?: string): Promise<number[]>;
        getCourseIdsForAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<number[]>;
        /**
         * The result is an unkeyed list, and the type does not promise one record per requested id
         * or the same order. Match records by their id instead of by position.
         */
        getCourses(ids: number[], siteId?: string): Promise<CourseInfoRecord[]>;
        getCourse(id: number, siteId?: string): Promise<CourseInfoRecord>;
        invalidateCourses(ids: number[], siteId?: string): Promise<void>;
        invalidateCourse(id: number, siteId?: string): Promise<void>;
        getCoursesByFieldObservable(
            field?: string,
            value?: string | number,
            options?: ReadOptions,
        ): Observable<CourseDetailsRecord[]>;
        getCoursesByField(field?: string, value?: string | number, siteId?: string): Promise<CourseDetailsRecord[]>;
        getCourseByField(field?: string, value?: string | number, siteId?: string): Promise<CourseDetailsRecord>;
        /**
         * Takes an optional field and value and resolves to a pair in which both are present, so
         * code after this step no longer has to handle missing parameters.
         */
        fixCoursesByFieldParams(
            field?: string,
            value?: string | number,
            siteId?: string,
        ): Promise<{ field: string; value: string | number }>;
        invalidateCoursesByField(field?: string, value?: string | number, siteId?: string): Promise<void>;
        getEnrolledCoursesByCustomFieldObservable(
            customFieldName: string,
            customFieldValue: string,
            options?: ReadOptions,
        ): Observable<EnrolledCourseRecord[]>;
        getEnrolledCoursesByCustomField(
            customFieldName: string,
            customFieldValue: string,
            siteId?: string,
        ): Promise<EnrolledCourseRecord[]>;
        getCategories(categoryId: number, addSubcategories?: boolean, siteId?: string): Promise<CourseCategoryRecord[]>;
        invalidateCategories(categoryId: number, addSubcategories?: boolean, siteId?: string): Promise<void>;
        /**
         * Settings are grouped in one optional object, so getRecentCourses({ limit: 10 }) sets the
         * limit and leaves the rest unspecified. invalidateRecentCourses takes the user id and
         * site id as positional arguments instead.
         */
        getRecentCourses(options?: {
            userId?: number;
            offset?: number;
            limit?: number;
            sort?: string;
            siteId?: string;
        }): Promise<EnrolledCourseRecord[]>;
        invalidateRecentCourses(userId?: number, siteId?: string): Promise<void>;
        /**
         * The total is reported separately because the courses array holds a result page. Compare
         * the number loaded so far with total to decide whether to ask for more; the length of one
         * page does not show that.
         */
        search(
            text: string,
            page?: number,
            perPage?: number,
            limitToEnrolled?: boolean,
            siteId?: string,
        ): Promise<{ total: number; courses: CourseDetailsRecord[] }>;
        /**
         * The three checks ending in InSite answer at once from an optional site object. Their
         * counterparts below take a site id and return promises, which must be awaited because an
         * unresolved promise is truthy in a condition.
         */
        isSearchCoursesDisabledInSite(site?: CoreSite): boolean;
        isDownloadCourseDisabledInSite(site?: CoreSite): boolean;
        isDownloadCoursesDisabledInSite(site?: CoreSite): boolean;
        isSearchCoursesDisabled(siteId?: string): Promise<boolean>;
        isDownloadCourseDisabled(siteId?: string): Promise<boolean>;
        isDownloadCoursesDisabled(siteId?: string): Promise<boolean>;
        isMyCoursesDisabled(siteId?: string): Promise<boolean>;
        getCourseEnrolmentMethods(id: number, siteId?: string): Promise<EnrolmentMethodRecord[]>;
        invalidateCourseEnrolmentMethods(id: number, siteId?: string): Promise<void>;
        /**
         * The first argument is an enrolment instance id, not a course id. Both are numbers, so
         * passing a course id compiles.
         */
        getCourseGuestEnrolmentInfo(
            instanceId: number,
            siteId?: string,
        ): Promise<{ status: boolean; passwordrequired: boolean; name?: string }>;
        invalidateCourseGuestEnrolmentInfo(instanceId: number, siteId?: string): Promise<void>;
        isValidateGuestAccessPasswordAvailable(): boolean;
        /**
         * A refused password can arrive as a resolved value with validated set to false and
         * perhaps a hint, so a caller must inspect validated as well as handle rejection. There is
         * no site argument.
         */
        validateGuestAccessPassword(
            enrolmentInstanceId: number,
            password: string,
        ): Promise<{ validated: boolean; hint?: string }>;
        /**
         * The password precedes the instance id, so enrolling through instance 9 without one is
         * written selfEnrol(5, undefined, 9). The promise gives a boolean, so check it as well as
         * catching errors.
         */
        selfEnrol(courseId: number, password?: string, instanceId?: number, siteId?: string): Promise<boolean>;
        setFavouriteCourse(courseId: number, favourite: boolean, siteId?: string): Promise<unknown>;
        getUserNavigationOptionsObservable(
            courseIds: number[],
            options?: ReadOptions,
        ): Observable<Record<number, CourseOptionFlags>>;
        getUserNavigationOptions(courseIds: number[], siteId?: string): Promise<Record<number, CourseOptionFlags>>;
        getUserAdministrationOptionsObservable(
            courseIds: number[],
            options?: ReadOptions,
        ): Observable<Record<number, CourseOptionFlags>>;
        getUserAdministrationOptions(courseIds: number[], siteId?: string): Promise<Record<number, CourseOptionFlags>>;
        /**
         * Combines the two option sets in a single CoursesUserOptions result, while the separate
         * calls above each give a lookup by number. The matching invalidation for this pair is
         * invalidateCoursesAdminAndNavOptions with the course ids.
         */
        getCoursesAdminAndNavOptionsObservable(
            courseIds: number[],
            options?: ReadOptions,
        ): Observable<CoursesUserOptions>;
        getCoursesAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<CoursesUserOptions>;
        invalidateCoursesAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<void>;
        invalidateUserNavigationOptionsForCourses(courseIds: number[], siteId?: string): Promise<void>;
        invalidateUserAdministrationOptionsForCourses(courseIds: number[], siteId?: string): Promise<void>;
        invalidateUserNavigationOptions(siteId?: string): Promise<void>;
        invalidateUserAdministrationOptions(siteId?: string): Promise<void>;
        getCourseDownloadOptionsEnabled(): boolean;
        setCourseDownloadOptionsEnabled(enable: boolean): void;
        logView(page: string): Promise<void>;
        /**
         * Converts a list into a lookup synchronously: an entry with id 3 is meant to be read back
         * under key 3. Since options may be missing on an entry, callers should not assume that
         * flags exist for it.
         */
        formatUserAdminOrNavOptions(
            courses: { id: number; options?: { name: string; available: boolean }[] | undefined }[],
        ): Record<number, CourseOptionFlags>;
    };

    CoreCoursesDashboard: {
        getDashboardBlocksFromWSObservable(options?: DashboardBlocksOptions): Observable<CourseBlock[]>;
        getDashboardBlocksFromWS(myPage?: string, userId?: number, siteId?: string): Promise<CourseBlock[]>;
        getDashboardBlocksObservable(options?: DashboardBlocksOptions): Observable<DashboardBlockLists>;
        /**
         * The argument order differs from getDashboardBlocksFromWS: user, site, page here, against
         * page, user, site there. Choosing page 'p' alone is getDashboardBlocks(undefined,
         * undefined, 'p') in one and getDashboardBlocksFromWS('p') in the other.
         */
        getDashboardBlocks(userId?: number, siteId?: string, myPage?: string): Promise<DashboardBlockLists>;
        invalidateDashboardBlocks(myPage?: string, userId?: number, siteId?: string): Promise<void>;
        isAvailable(siteId?: string): Promise<boolean>;
        isDisabled(siteId?: string): Promise<boolean>;
        isDisabledInSite(site?: CoreSite): boolean;
        /**
         * Depends on the same page and user arguments that invalidateDashboardBlocks accepts, but
         * takes no site, so the key by itself does not say which site it belongs to.
         */
        getDashboardBlocksCacheKey(myPage?: string, userId?: number): string;
    };

    CoreCoursesHelper: {
        getCoursesForPopover(courseId?: number): Promise<{ courses: EnrolledCourseRecord[]; categoryId?: number }>;
        loadCourseExtraInfo(course: ListedCourseRecord, details?: CourseDetailsRecord, addCategoryName?: boolean): void;
        /**
         * T preserves the caller's own course type through the stream, so extra fields on the
         * input type remain available on the emitted courses. The Promise version below resolves
         * to nothing and offers no such typed result.
         */
        loadCoursesExtraInfoObservable<T extends ListedCourseRecord>(
            courses: T[],
            loadCategoryNames?: boolean,
            options?: ReadOptions,
        ): Observable<T[]>;
        loadCoursesExtraInfo(courses: ListedCourseRecord[], loadCategoryNames?: boolean): Promise<void>;
        /**
         * Array entries may be undefined, so a colour picked by index needs a fallback even when
         * the index is within the array's length.
         */
        loadCourseSiteColors(): Promise<(string | undefined)[]>;
        loadCourseColorAndImage(course: ListedCourseRecord): Promise<void>;
        loadCoursesColorAndImage(courses: ListedCourseRecord[]): Promise<void>;
        /**
         * Mixes positional settings with a trailing options object, while the Observable version
         * takes the options object alone. Moving a call between them means carrying sort, slice
         * and filter across explicitly.
         */
        getUserCoursesWithOptions(
            sort?: string,
            slice?: number,
            filter?: string,
            loadCategoryNames?: boolean,
            options?: UserCoursesListOptions,
        ): Promise<EnrolledCourseRecord[]>;
        getUserCoursesWithOptionsObservable(options?: UserCoursesListOptions): Observable<EnrolledCourseRecord[]>;
        filterAndSortCoursesWithOptions(
            courses: EnrolledCourseRecord[],
            options?: UserCoursesListOptions,
        ): EnrolledCourseRecord[];
        /**
         * Returns an Observable despite the load prefix, which elsewhere in this entry goes with
         * void or a promise. Awaiting it would give the Observable itself, so subscribe or convert
         * it to obtain the course.
         */
        loadCourseCompletedStatus(
            course: EnrolledCourseRecord,
            options?: ReadOptions,
        ): Observable<EnrolledCourseRecord>;
        /**
         * The destructured names show the two fields of interest, but the type still demands a
         * whole EnrolledCourseRecord. An object with just completed and enddate is accepted only
         * if the record's other fields are optional.
         */
        isPastCourse({ completed, enddate }: EnrolledCourseRecord, gracePeriodAfter?: number): boolean;
        /**
         * The after period comes before the before period, and both are optional numbers, so
         * swapping them compiles. isFutureCourse(course, undefined, 2) sets just
         * gracePeriodBefore.
         */
        isFutureCourse(course: EnrolledCourseRecord, gracePeriodAfter?: number, gracePeriodBefore?: number): boolean;
        getMyRouteModule(): Promise<Routes>;
    };
}
