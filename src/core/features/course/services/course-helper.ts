import { Injectable, type Type } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import type { DownloadStatus } from '@core/constants';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { ReadingStrategy } from '@core/classes/site/types';
import { registerModuleReminderClick } from '../reminders';
import { type ActivityCompletionStatus, CoreCourse } from './course';
import * as courseDownloads from './course-helper/course-downloads';
import { removeCourseRemains } from './course-helper/course-remains';
import * as mainFile from './course-helper/main-file';
import * as moduleDownloads from './course-helper/module-downloads';
import * as lists from './course-helper/module-lists';
import * as opening from './course-helper/opening';
import * as removals from './course-helper/removals';
import * as sectionDownloads from './course-helper/section-downloads';
import * as visibility from './course-helper/visibility';
import type { ActivityDownloadHandler } from './module-prefetch/handler';
import type { ModulesStatusSummary } from './module-prefetch-delegate';
import type {
    CourseAnyRecord,
    CourseModuleRecord,
    CourseSectionRecord,
    ModuleCompletionData,
    PageParams,
} from './types';

/** What screens do with courses and their modules: open them, prepare their lists, download them. */
@Injectable({ providedIn: 'root' })
export class CoreCourseHelperProvider {
    // Opening modules.

    /** Opens a module from anywhere. Shows what goes wrong. */
    navigateToModule(moduleId: number, options?: opening.NavigateToModuleOptions): Promise<void> {
        return opening.navigateToModule(moduleId, options);
    }

    /** @param instanceId The activity's own id. */
    navigateToModuleByInstance(
        instanceId: number,
        modName: string,
        options?: opening.NavigateToModuleOptions,
    ): Promise<void> {
        return opening.navigateToModuleByInstance(instanceId, modName, options);
    }

    async getModuleCourseIdByInstance(instanceId: number, moduleName: string, siteId?: string): Promise<number> {
        try {
            const module = await CoreCourse.getModuleBasicInfoByInstance(instanceId, moduleName, {
                siteId,
                readingStrategy: ReadingStrategy.PREFER_CACHE,
            });

            return module.course;
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);

            throw error;
        }
    }

    /** Starts what a tap on the module does. Resolves with false when that is nothing. */
    openModule(
        module: CourseModuleRecord,
        courseId: number,
        options?: { sectionId?: number; modNavOptions?: NavigationOptions },
    ): Promise<boolean> {
        return opening.openModule(module, courseId, options);
    }

    /** Has a tap on an activity's reminder open the activity. */
    registerModuleReminderClick(component: string): void {
        registerModuleReminderClick(component);
    }

    // Opening courses.

    /** Rejects when the user may not see the course. */
    getCourse(courseId: number, siteId?: string): Promise<{ enrolled: boolean; course: CourseAnyRecord }> {
        return opening.getCourse(courseId, siteId);
    }

    getAndOpenCourse(courseId: number, params?: PageParams, siteId?: string): Promise<void> {
        return opening.getAndOpenCourse(courseId, params, siteId);
    }

    openCourse(course: CourseAnyRecord, options?: NavigationOptions): Promise<void> {
        return opening.openCourse(course, options);
    }

    openCourseSummary(course: CourseAnyRecord): void {
        void import('../pages/course-summary/course-summary').then(({ CoreCourseSummaryPage }) =>
            CoreDomUtils.openSideModal({
                component: CoreCourseSummaryPage as Type<unknown>,
                componentProps: { courseId: course.id, course },
            }),
        );
    }

    userHasAccessToCourse(courseId: number): Promise<boolean> {
        return opening.userHasAccessToCourse(courseId);
    }

    /** Whether the user reads the course as a guest. */
    courseUsesGuestAccessInfo(courseId: number, siteId?: string): Promise<opening.CourseGuestAccessInfo> {
        return opening.courseUsesGuestAccessInfo(courseId, siteId);
    }

    // Lists of modules.

    /** Gives every module what its activity type says about it. */
    addHandlerDataForModules(
        sections: CourseSectionRecord[],
        courseId: number,
        completionStatus?: Record<number, ActivityCompletionStatus>,
        _courseName?: string,
        forCoursePage?: boolean,
    ): Promise<{ hasContent: boolean; sections: lists.SectionWithContent[] }> {
        return lists.addHandlerDataForModules(sections, courseId, completionStatus, forCoursePage);
    }

    /** Shows what the user ticked off without a connection. */
    loadOfflineCompletion(courseId: number, sections: CourseSectionRecord[], siteId?: string): Promise<void> {
        return lists.loadOfflineCompletion(courseId, CoreCourse.getSectionsModules(sections), siteId);
    }

    loadModuleOfflineCompletion(courseId: number, module: CourseModuleRecord, siteId?: string): Promise<void> {
        return lists.loadOfflineCompletion(courseId, [module], siteId);
    }

    /** Switches the tick at once, and back when the site doesn't take it. */
    changeManualCompletion(
        completion?: ModuleCompletionData,
        event?: Event,
    ): Promise<{ status: boolean; offline?: boolean } | undefined> {
        return lists.changeManualCompletion(completion, event);
    }

    /** Stands for all sections in a list of them. */
    createAllSectionsSection(): lists.SectionWithContent {
        return lists.createAllSectionsSection();
    }

    hasABlockNamed(courseId: number, name: string, siteId?: string): Promise<boolean> {
        return lists.hasABlockNamed(courseId, name, siteId);
    }

    sectionHasContent(section: CourseSectionRecord): boolean {
        return visibility.sectionHasContent(section);
    }

    canUserViewModule(
        module: Pick<CourseModuleRecord, 'uservisible'>,
        section?: Pick<CourseSectionRecord, 'id' | 'uservisible'>,
    ): boolean {
        return visibility.canUserViewModule(module, section);
    }

    canUserViewSection(section: Pick<CourseSectionRecord, 'id' | 'uservisible'>): boolean {
        return visibility.canUserViewSection(section);
    }

    /** Whether the module can be opened but stands in no list. */
    isModuleStealth(
        module: Pick<CourseModuleRecord, 'visible' | 'visibleoncoursepage'>,
        section?: Pick<CourseSectionRecord, 'id' | 'uservisible'>,
    ): boolean {
        return visibility.isModuleStealth(module, section);
    }

    isSectionStealth(section: Pick<CourseSectionRecord, 'id'>): boolean {
        return visibility.isSectionStealth(section);
    }

    // The file of a module.

    /** Finds where the module's first file is opened from, and downloads it first where that is needed. */
    downloadModuleWithMainFileIfNeeded(
        module: CourseModuleRecord,
        courseId: number,
        component: string,
        componentId?: string | number,
        files?: RemoteFileInfo[],
        siteId = CoreSites.getCurrentSiteId(),
        options?: OpenFileOptions,
    ): Promise<mainFile.MainFileLocation> {
        return mainFile.downloadModuleWithMainFileIfNeeded({
            module,
            courseId,
            component,
            componentId,
            files,
            siteId,
            options,
        });
    }

    downloadModule(
        module: CourseModuleRecord,
        courseId: number,
        component: string,
        componentId?: string | number,
        files?: RemoteFileInfo[],
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        return mainFile.downloadModule({ module, courseId, component, componentId, files, siteId });
    }

    openModuleFileInBrowser(
        fileUrl: string,
        site: CoreSite,
        module: CourseModuleRecord,
        courseId: number,
        component: string,
        componentId?: string | number,
        files?: RemoteFileInfo[],
        options?: OpenFileOptions,
    ): Promise<void> {
        return mainFile.openModuleFileInBrowser(fileUrl, site, {
            module,
            courseId,
            component,
            componentId,
            files,
            siteId: site.getId(),
            options,
        });
    }

    /** Rejects when the file can neither be downloaded nor opened. */
    downloadModuleAndOpenFile(
        module: CourseModuleRecord,
        courseId: number,
        component: string,
        componentId?: string | number,
        files?: RemoteFileInfo[],
        siteId = CoreSites.getCurrentSiteId(),
        options?: OpenFileOptions,
    ): Promise<void> {
        return mainFile.downloadModuleAndOpenFile({ module, courseId, component, componentId, files, siteId, options });
    }

    // Downloads of sections.

    /** Works out a section's status and shows it in the section. */
    calculateSectionStatus(
        section: sectionDownloads.SectionWithDownload,
        courseId: number,
        refresh?: boolean,
        checkUpdates = true,
    ): Promise<{ statusData: ModulesStatusSummary; section: sectionDownloads.SectionWithDownload }> {
        return sectionDownloads.calculateSectionStatus(section, courseId, refresh, checkUpdates);
    }

    /** The list may hold the entry for all sections. */
    calculateSectionsStatus(
        sections: sectionDownloads.SectionWithDownload[],
        courseId: number,
        refresh?: boolean,
        checkUpdates = true,
    ): Promise<sectionDownloads.SectionWithDownload[]> {
        return sectionDownloads.calculateSectionsStatus(sections, courseId, refresh, checkUpdates);
    }

    /** Asks before a large download of one section, or of a list of them. Rejects when the user declines. */
    confirmDownloadSizeSection(
        courseId: number,
        section?: CourseSectionRecord,
        sections?: CourseSectionRecord[],
        alwaysConfirm?: boolean,
    ): Promise<void> {
        return sectionDownloads.confirmDownloadSizeSection(courseId, section, sections, alwaysConfirm);
    }

    /** @param sections Needed to download the entry for all sections. */
    prefetchSection(
        section: sectionDownloads.SectionWithDownload,
        courseId: number,
        sections?: sectionDownloads.SectionWithDownload[],
    ): Promise<void> {
        return sectionDownloads.prefetchSection(section, courseId, sections);
    }

    /** The id under which the modules of a section are downloaded. */
    getSectionDownloadId(section: Pick<CourseSectionRecord, 'id'>): string {
        return sectionDownloads.getSectionDownloadId(section);
    }

    // Downloads of modules.

    /** @param component Of the module's download handler. */
    getModulePrefetchInfo(
        module: CourseModuleRecord,
        courseId: number,
        invalidateCache?: boolean,
        component?: string,
    ): Promise<moduleDownloads.ModulePrefetchInfo> {
        return moduleDownloads.getModulePrefetchInfo(module, courseId, invalidateCache, component);
    }

    /** @param component Of the module's download handler. */
    getModulePackageLastDownloaded(
        module: Pick<CourseModuleRecord, 'id'>,
        component?: string,
    ): Promise<moduleDownloads.PackageLastDownload> {
        return moduleDownloads.getModulePackageLastDownloaded(module, component);
    }

    /** Downloads a module by itself, after asking when that is a lot. Rejects when the user declines. */
    prefetchModule(
        handler: Pick<ActivityDownloadHandler, 'invalidateContent'>,
        module: CourseModuleRecord,
        size: DownloadSizeInfo,
        courseId: number,
        refresh?: boolean,
        siteId?: string,
    ): Promise<void> {
        return moduleDownloads.prefetchModule(handler, module, size, courseId, refresh, siteId);
    }

    /** Removes the module's files and the site's answers; with the last one of the course its sections' pictures, too. */
    removeModuleStoredData(module: CourseModuleRecord, courseId: number): Promise<void> {
        return removals.removeModulesStoredData([module], courseId);
    }

    /** Removes as much as it can, and rejects when something is left. */
    removeModulesStoredData(modules: CourseModuleRecord[], courseId: number): Promise<void> {
        return removals.removeModulesStoredData(modules, courseId);
    }

    /** Like `removeModuleStoredData`, after asking. Shows what goes wrong. */
    confirmAndRemoveFiles(module: CourseModuleRecord, courseId: number): Promise<void> {
        return removals.confirmAndRemoveFiles(module, courseId);
    }

    // Downloads of courses.

    /** Nothing for an empty list. */
    determineCoursesStatus(courses: { id: number }[]): Promise<DownloadStatus | undefined> {
        return courseDownloads.determineCoursesStatus(courses);
    }

    /** Always asks first. Rejects when the user declines. */
    confirmAndPrefetchCourse(
        data: courseDownloads.CoursePrefetchInfo,
        course: CourseAnyRecord,
        options?: courseDownloads.CoursePrefetchOptions,
    ): Promise<void> {
        return courseDownloads.confirmAndPrefetchCourse(data, course, options);
    }

    /** Rejects with the first failure in the list's order, once all courses have ended. */
    confirmAndPrefetchCourses(
        courses: CourseAnyRecord[],
        options?: courseDownloads.CoursesPrefetchOptions,
    ): Promise<void> {
        return courseDownloads.confirmAndPrefetchCourses(courses, options);
    }

    /** Like `confirmAndPrefetchCourses`, showing on the list's button how far it is. */
    prefetchCourses(courses: CourseAnyRecord[], data: courseDownloads.CoursePrefetchInfo): Promise<void> {
        return courseDownloads.prefetchCourses(courses, data);
    }

    /** Downloads a whole course, or joins its download. A course that fails keeps the status it had. */
    prefetchCourse(
        course: CourseAnyRecord,
        sections: CourseSectionRecord[],
        courseHandlers: courseDownloads.CourseToDownload[],
        menuHandlers: courseDownloads.CourseToDownload[],
        siteId?: string,
    ): Promise<void> {
        return courseDownloads.prefetchCourse(course, sections, courseHandlers, menuHandlers, siteId);
    }

    /** The course's download under way on the current site. */
    getCourseDownloadPromise(courseId: number): Promise<void> | undefined {
        return courseDownloads.getCourseDownloadPromise(courseId);
    }

    /** What the download button of a list of courses shows at first. */
    initPrefetchCoursesIcons(
        courses: { id: number }[] | undefined,
        data: courseDownloads.CoursePrefetchInfo,
    ): Promise<courseDownloads.CoursePrefetchInfo> {
        return courseDownloads.initPrefetchCoursesIcons(courses, data);
    }

    getCourseStatusIconAndTitle(courseId: number, siteId?: string): Promise<courseDownloads.CoursePrefetchInfo> {
        return courseDownloads.getCourseStatusIconAndTitle(courseId, siteId);
    }

    getCoursePrefetchStatusInfo(status: string): courseDownloads.CoursePrefetchInfo {
        return courseDownloads.getCoursePrefetchStatusInfo(status);
    }

    getCoursesPrefetchStatusInfo(status: string): courseDownloads.CoursePrefetchInfo {
        return courseDownloads.getCoursesPrefetchStatusInfo(status);
    }

    /** @param trustDownload Whether what is downloaded counts as up to date. */
    getPrefetchStatusIcon(status: string, trustDownload?: boolean): string {
        return courseDownloads.getPrefetchStatusIcon(status, trustDownload);
    }

    /** Whether the device keeps something of the course, however little. */
    hasCourseFiles(courseId: number): Promise<boolean> {
        return courseDownloads.hasCourseFiles(courseId);
    }

    /** For a course whose activities have nothing on the device. */
    removeCourseRemains(courseId: number, siteId?: string): Promise<void> {
        return removeCourseRemains(courseId, siteId);
    }

    /** Removes as much as it can. Rejects with the names of the activities that are left. */
    deleteCourseFiles(courseId: number): Promise<void> {
        return courseDownloads.deleteCourseFiles(courseId);
    }
}

export const CoreCourseHelper = makeSingleton(CoreCourseHelperProvider);
