import { Injectable, type Type } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import { ApplicationInit } from '@core/singletons/angular';
import { makeSingleton } from '@core/singletons/singletons';
import { ReadingStrategy } from '@core/classes/site/types';
import { type ActivityCompletionStatus, CoreCourse } from './course';
import * as mainFile from './course-helper/main-file';
import * as lists from './course-helper/module-lists';
import * as opening from './course-helper/opening';
import * as visibility from './course-helper/visibility';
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
        CoreLocalNotifications.registerClick<{ instanceId: number; siteId: string }>(component, async notification => {
            await ApplicationInit.donePromise;
            await this.navigateToModule(notification.instanceId, { siteId: notification.siteId });
        });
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
        siteId?: string,
        options?: OpenFileOptions,
    ): Promise<mainFile.MainFileLocation> {
        return mainFile.downloadModuleWithMainFileIfNeeded(
            module,
            courseId,
            component,
            componentId,
            files,
            siteId,
            options,
        );
    }

    downloadModule(
        module: CourseModuleRecord,
        courseId: number,
        component: string,
        componentId?: string | number,
        files?: RemoteFileInfo[],
        siteId?: string,
    ): Promise<void> {
        return mainFile.downloadModule(module, courseId, component, componentId, files, siteId);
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
        return mainFile.openModuleFileInBrowser(
            fileUrl,
            site,
            module,
            courseId,
            component,
            componentId,
            files,
            options,
        );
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
        return mainFile.downloadModuleAndOpenFile(module, courseId, component, componentId, files, siteId, options);
    }
}

export const CoreCourseHelper = makeSingleton(CoreCourseHelperProvider);
