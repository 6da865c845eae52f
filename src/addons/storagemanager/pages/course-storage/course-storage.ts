/*
 * Shows how much space a course takes on the device, summed from activities to sections to the
 * whole, and downloads or deletes at each of these levels. The loader reads the sections, then
 * follow() measures them and starts listening for status changes. The module objects in the
 * section list are shared state: measuring, downloading, deleting and the listeners all change
 * them in place. After a download or deletion the affected activities are measured again, and
 * those sizes decide whether the course still counts as downloaded.
 */
import { Component, ElementRef, inject, type OnDestroy, type OnInit } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreCourse, CoreCourseProvider } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import type { CoursePrefetchInfo } from '@core/features/course/services/course-helper/course-downloads';
import type { SectionWithDownload } from '@core/features/course/services/course-helper/section-downloads';
import {
    type ActivityDownloadHandler,
    CoreCourseModulePrefetchDelegate,
} from '@core/features/course/services/module-prefetch-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreBytesToSizePipe } from '@core/pipes/bytes-to-size';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonStorageManagerButtonsComponent } from '../../components/storage-buttons/storage-buttons';

type CourseStorageModule = CourseModuleRecord & {
    plainName: string;

    /** Bytes; missing until it is measured. */
    totalSize?: number;
    /** The newest measure, while it runs. */
    measure?: Promise<number>;

    /** Missing when the activity can't be downloaded. */
    prefetchHandler?: ActivityDownloadHandler;
    downloadStatus?: string;
    /** A download that was started here runs. */
    spinner?: boolean;
};

type CourseStorageSection = Omit<SectionWithDownload, 'modules'> & {
    plainName: string;
    expanded: boolean;
    modules: CourseStorageModule[];
};

/** What one course takes on the device, down to its activities, with ways to download and to delete each part. */
@Component({
    selector: 'page-addon-storagemanager-course-storage',
    imports: [
        AddonStorageManagerButtonsComponent,
        CoreBytesToSizePipe,
        CoreLoadedComponent,
        CoreModIconComponent,
        PAGE_PARTS,
    ],
    templateUrl: './course-storage.html',
    styleUrl: '../../storage.scss',
})
export class AddonStorageManagerCourseStoragePage implements OnInit, OnDestroy {
    protected title = '';
    protected sections: CourseStorageSection[] = [];
    /**
     * The read only prepares the sections. Showing and following them is left to the function it
     * returns, so follow() finds the new list already in place.
     */
    protected readonly loader = new CoreLoader({
        read: async () => {
            const sections = await this.getSections(CoreNavigator.getRouteNumberParam('sectionId'));

            return () => {
                this.sections = sections;
                void this.follow();
            };
        },
        errorText: 'core.course.couldnotloadsectioncontent',
    });

    /** Whether the site lets sections and activities be downloaded. */
    protected downloadEnabled = false;
    protected downloadCourseEnabled = false;
    protected prefetchCourseData: CoursePrefetchInfo = {
        icon: CoreConstants.ICON_LOADING,
        statusTranslatable: 'core.course.downloadcourse',
        status: '',
        loading: true,
    };

    private courseId = 0;
    private isGuest = false;
    private isDestroyed = false;
    private courseStatusObserver?: ListenerHandle;
    private sectionStatusObserver?: ListenerHandle;
    private moduleStatusObserver?: ListenerHandle;
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    /**
     * Field initializers run from top to bottom, so siteId must stay declared above this listener,
     * which takes its value at once.
     */
    private readonly siteUpdatedObserver = CoreEvents.on(
        CoreEvents.SITE_UPDATED,
        () => {
            this.checkWhatIsEnabled();
            // Without sections there is nothing to follow yet. Both calls return at once when
            // their listener exists, so an update has an effect here only when it has switched on
            // something that was off.
            if (this.sections.length) {
                void this.followCourse();
                void this.followModules();
            }
        },
        this.siteId,
    );

    protected get totalSize(): number {
        return this.sections.reduce((sum, section) => sum + this.getSize(section), 0);
    }

    protected get calculatingSize(): boolean {
        return this.modules.some(({ measure }) => !!measure);
    }

    private get modules(): CourseStorageModule[] {
        return this.sections.flatMap(({ modules }) => modules);
    }

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        this.title = await getPlainName(CoreNavigator.getRouteParam('title'));
        if (!this.title && this.courseId === CoreSites.getCurrentSiteHomeId()) {
            this.title = Translate.instant('core.sitehome.sitehome');
        }
        this.checkWhatIsEnabled();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.siteUpdatedObserver.off();
        this.courseStatusObserver?.off();
        this.sectionStatusObserver?.off();
        this.moduleStatusObserver?.off();
        this.modules.forEach(module => module.handlerData?.onDestroy?.());
    }

    /**
     * An activity without a size counts as 0, so the sum grows while sizes arrive: 300, missing
     * and 200 give 500, and 900 once the missing one turns out to be 400.
     */
    protected getSize({ modules }: CourseStorageSection): number {
        return modules.reduce((sum, { totalSize = 0 }) => sum + totalSize, 0);
    }

    /** Whether a size isn't known yet. Later, the last one is shown while it is measured again. */
    protected isUnmeasured(modules: CourseStorageModule[]): boolean {
        // A size of 0 is a known size, so the test is for undefined and not for any falsy value.
        return modules.some(({ measure, totalSize }) => measure && totalSize === undefined);
    }

    /** Without a connection, a download that the end of the app cut short doesn't go on. */
    protected isDownloading({ downloadStatus, spinner }: CourseStorageModule): boolean {
        // A download started here counts by its spinner alone, whatever the connection. The status
        // by itself counts only while online.
        return !!spinner || (downloadStatus === CoreConstants.DOWNLOADING && CoreNetwork.isOnline());
    }

    // Deleting.

    protected async deleteForCourse(): Promise<void> {
        // This must come first: it measures again what it removed, and isNothingLeft reads those
        // sizes. If a size above 0 remains, the rest of the course's data is kept too.
        await this.deleteModules(this.title, this.modules);

        if (this.isNothingLeft()) {
            // With them go activities that are hidden for now: they stay while only single ones are deleted.
            await ignoreErrors(CoreCourseHelper.removeCourseRemains(this.courseId, this.siteId));
        }
    }

    protected async deleteForSection({ plainName, modules }: CourseStorageSection): Promise<void> {
        await this.deleteModules(plainName, modules);
    }

    protected async deleteForModule(module: CourseStorageModule): Promise<void> {
        await this.deleteModules(module.plainName, [module]);
    }

    /**
     * Asks, removes, then brings the page up to date. Sizes come before markIfNothingIsLeft, which
     * decides by them. If the question is rejected, the error goes to the caller and nothing is
     * deleted.
     */
    private async deleteModules(name: string, modules: CourseStorageModule[]): Promise<void> {
        await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletedatafrom', { name });

        const modal = await CoreDomUtils.showModalLoading('core.deleting', true);
        // Right after the page has opened, some are still being measured.
        const sizes = await Promise.all(
            modules.map(async ({ measure, totalSize }) => measure?.catch(() => totalSize) ?? totalSize),
        );
        // Activities with a size of 0 or with no known size are left out: of 0, 2048 and
        // undefined, only the second is removed. A measure that fails counts with the last known
        // size.
        const stored = modules.filter((_, index) => sizes[index]);
        try {
            await CoreCourseHelper.removeModulesStoredData(stored, this.courseId);
        } catch (error) {
            // A failure is shown but doesn't end the method. Some of the data may be gone by then,
            // so the sizes are measured again in either case.
            void CoreDomUtils.showErrorModalDefault(error, 'core.errordeletefile', true);
        } finally {
            await modal.dismiss();
        }

        await this.updateModulesSizes(stored);
        await this.markIfNothingIsLeft();
        await this.calculateSectionsStatus();
    }

    // Downloading. It goes on when the page is closed, and then fails without a word.

    protected async prefetchCourse(): Promise<void> {
        try {
            const { course } = await CoreCourseHelper.getCourse(this.courseId);
            const isGuest = this.isGuest;

            await CoreCourseHelper.confirmAndPrefetchCourse(this.prefetchCourseData, course, {
                sections: this.sections,
                isGuest,
            });
        } catch (error) {
            this.showError(error, 'core.course.errordownloadingcourse');
        }

        // Runs after a failure too, as a download that broke off may have stored some files.
        await this.updateModulesSizes(this.modules);
    }

    protected async prefetchSection(section: CourseStorageSection): Promise<void> {
        try {
            await CoreCourseHelper.confirmDownloadSizeSection(this.courseId, section, this.sections);
            await CoreCourseHelper.prefetchSection(section, this.courseId, this.sections);
        } catch (error) {
            this.showError(error, 'core.course.errordownloadingsection');
        }

        await this.updateModulesSizes(section.modules);
    }

    protected async prefetchModule(module: CourseStorageModule): Promise<void> {
        const { prefetchHandler, course } = module;
        // The handler is also missing while followModules hasn't looked for one, as when downloads
        // are disabled.
        if (!prefetchHandler) {
            return;
        }

        module.spinner = true;
        try {
            await CoreCourseHelper.prefetchModule(
                prefetchHandler,
                module,
                await prefetchHandler.getDownloadSize(module, course, true),
                course,
                module.downloadStatus === CoreConstants.OUTDATED,
                this.siteId,
            );
            // Not awaited, so the spinner needn't wait for the sections.
            void this.calculateSectionsStatus();
        } catch (error) {
            this.showError(error, 'core.errordownloading');
        }
        // Reached after a failure as well, because the catch block doesn't throw again; otherwise
        // the row would go on spinning.
        module.spinner = false;

        await this.updateModulesSizes([module]);
    }

    private showError(error: unknown, defaultText: string): void {
        if (!this.isDestroyed) {
            void CoreDomUtils.showErrorModalDefault(error, defaultText, true);
        }
    }

    // What the page shows.

    /** Measures what is on the device, and shows from now on what happens to it. */
    private async follow(): Promise<void> {
        if (this.sections.some(({ expanded }) => expanded)) {
            void CoreDom.scrollToElement(this.element, '.core-course-storage-section-expanded', { addYAxis: -10 });
        }
        // All sizes must be in before the next step: an activity not yet measured has undefined,
        // not 0, and would pass for something that is left.
        await Promise.all([this.updateModulesSizes(this.modules), this.followCourse(), this.followModules()]);
        await this.markIfNothingIsLeft();
    }

    private checkWhatIsEnabled(): void {
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
        this.downloadEnabled = !CoreSites.getCurrentSite()?.isOfflineDisabled();
    }

    private async getSections(expandedId?: number): Promise<CourseStorageSection[]> {
        // The route's value is used even when it is false; guest access is looked up only when the
        // route has none. The lookup and the sections are read side by side, and if either fails,
        // the whole read fails.
        const [isGuest, allSections] = await Promise.all([
            CoreNavigator.getRouteBooleanParam('isGuest') ??
                CoreCourseHelper.courseUsesGuestAccessInfo(this.courseId).then(({ guestAccess }) => guestAccess),
            CoreCourse.getSections(this.courseId, false, true),
        ]);
        const listed = allSections.filter(section => !CoreCourseHelper.isSectionStealth(section));
        const { sections } = await CoreCourseHelper.addHandlerDataForModules(listed, this.courseId);
        this.isGuest = isGuest;

        // The spreads give the page its own section and module objects to put sizes and statuses
        // on. Nested objects such as handlerData are still shared with the source.
        return Promise.all(
            sections.map(async section => ({
                ...section,
                plainName: await getPlainName(section.name),
                expanded: section.id === expandedId,
                modules: await Promise.all(
                    section.modules.map(async module => ({ ...module, plainName: await getPlainName(module.name) })),
                ),
            })),
        );
    }

    /** A module that can't be measured keeps its size. */
    private async updateModulesSizes(modules: CourseStorageModule[]): Promise<void> {
        await Promise.all(
            modules.map(async module => {
                const measure = CoreCourseModulePrefetchDelegate.getModuleStoredSize(module, this.courseId);
                module.measure = measure;
                const size = await measure.catch(() => module.totalSize);
                // Measures of one activity can overlap. If A starts before B and ends first, the
                // field holds B, so A's result is dropped and B sets the size later. If B ends
                // first, it clears the field, and A is dropped as well.
                if (module.measure === measure) {
                    module.totalSize = size;
                    module.measure = undefined;
                }
            }),
        );
    }

    /** A course of which nothing is on the device isn't downloaded. */
    private async markIfNothingIsLeft(): Promise<void> {
        if (this.isNothingLeft()) {
            await ignoreErrors(CoreCourse.setCourseStatus(this.courseId, CoreConstants.NOT_DOWNLOADED, this.siteId));
        }
    }

    /** Of what the page lists. A download that has just begun has nothing to show yet. */
    private isNothingLeft(): boolean {
        // Only an exact 0 counts as empty. Sizes 0 and 0 give true, while 0 and undefined give
        // false, because an unknown size may hide data. Without any activities, every() gives
        // true.
        return (
            this.modules.every(({ totalSize }) => totalSize === 0) &&
            !CoreCourseHelper.getCourseDownloadPromise(this.courseId)
        );
    }

    /** Shows the status of the course's download from now on. */
    private async followCourse(): Promise<void> {
        if (!this.downloadCourseEnabled || this.courseStatusObserver) {
            return;
        }

        // Set before the first await, so that a second call, as after a site update, finds the
        // listener and returns instead of adding another.
        this.courseStatusObserver = CoreEvents.on(
            CoreEvents.COURSE_STATUS_CHANGED,
            ({ courseId, status }) => {
                // An event about all courses carries a special value in place of a course id, and
                // this course has to take it as its own.
                if (courseId === this.courseId || courseId === CoreCourseProvider.ALL_COURSES_CLEARED) {
                    // Changes the object in place, so the one that prefetchCourse hands on stays
                    // the one that the page shows.
                    Object.assign(this.prefetchCourseData, CoreCourseHelper.getCoursePrefetchStatusInfo(status));
                }
            },
            this.siteId,
        );
        this.prefetchCourseData = await CoreCourseHelper.getCourseStatusIconAndTitle(this.courseId);
        if (this.prefetchCourseData.status !== CoreConstants.DOWNLOADING) {
            return;
        }

        // The stored status can outlast the download itself, so the promise decides. With one, the
        // download still runs and its failure is shown here; without one, the previous status is
        // put back.
        const download = CoreCourseHelper.getCourseDownloadPromise(this.courseId);
        if (download) {
            download.catch(error => this.showError(error, 'core.course.errordownloadingcourse'));
        } else {
            // The app was closed while it ran.
            await ignoreErrors(CoreCourse.setCoursePreviousStatus(this.courseId, this.siteId));
        }
    }

    /** Shows the status of sections and activities from now on. */
    private async followModules(): Promise<void> {
        if (!this.downloadEnabled || this.moduleStatusObserver) {
            return;
        }

        const { modules } = this;
        // Handlers must be set before events arrive: the listener below finds an activity by its
        // handler's component, and without a handler no event would match.
        for (const module of modules) {
            module.prefetchHandler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);
        }
        this.moduleStatusObserver = CoreEvents.on(
            CoreEvents.PACKAGE_STATUS_CHANGED,
            ({ component, componentId, status }) => {
                // The id alone isn't enough, since a package of another component may carry the
                // same number.
                const module = this.modules.find(
                    ({ id, prefetchHandler }) => id === componentId && prefetchHandler?.component === component,
                );
                if (module) {
                    this.updateModuleStatus(
                        module,
                        CoreCourseModulePrefetchDelegate.determineModuleStatus(module, status),
                    );
                    // A change of status can mean that files have come or gone, so the size is
                    // taken anew.
                    void this.updateModulesSizes([module]);
                }
            },
            this.siteId,
        );
        this.sectionStatusObserver = CoreEvents.on(
            CoreEvents.SECTION_STATUS_CHANGED,
            ({ courseId, sectionId }) => {
                // Gives false for another course and undefined for a section that isn't listed;
                // both are passed over.
                const section = courseId === this.courseId && this.sections.find(({ id }) => id === sectionId);
                if (section) {
                    void ignoreErrors(CoreCourseHelper.calculateSectionStatus(section, courseId, false, false));
                }
            },
            this.siteId,
        );

        await Promise.all([
            ignoreErrors(CoreCourseHelper.calculateSectionsStatus(this.sections, this.courseId)),
            ...modules.map(async module => {
                const status = await ignoreErrors(
                    CoreCourseModulePrefetchDelegate.getModuleStatus(module, this.courseId),
                );
                // What has happened meanwhile is newer.
                this.updateModuleStatus(module, module.downloadStatus ?? status);
            }),
        ]);
    }

    /**
     * A missing status is skipped, so a failed query can't wipe a known one. Otherwise the module
     * and its handler data change together and can't drift apart.
     */
    private updateModuleStatus(module: CourseStorageModule, status?: string): void {
        if (status) {
            module.downloadStatus = status;
            module.handlerData?.updateStatus?.(status);
        }
    }

    /**
     * A failure is ignored here because the deletion or download before it is already done, and
     * only the statuses shown for the sections would lag behind.
     */
    private async calculateSectionsStatus(): Promise<void> {
        await ignoreErrors(CoreCourseHelper.calculateSectionsStatus(this.sections, this.courseId, false, false));
    }
}
