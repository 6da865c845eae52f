/*
 * Gathers what there is to tell about an activity and lets the user download or remove its files,
 * or go to its course or blog entries. ngOnInit settles the display options, loads the content
 * and, if a component name is given, listens for changes to the files. The download flags are set
 * by getPackageStatus, which runs at loading, after a download or a removal, on package events and
 * when the connection changes. refresh and sync do no work themselves: they close the modal with
 * an action for whoever opened it.
 */
import { Component, Input, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradesRow } from '@core/features/grades/services/types';
import { CoreBytesToSizePipe } from '@core/pipes/bytes-to-size';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ModalController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';
import { debounce } from '@core/utils/timing';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { confirmDeletion } from '../../services/course-helper/confirm-deletion';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '../../services/module-prefetch-delegate';
import type { CourseAnyRecord, CourseModuleRecord } from '../../services/types';

/**
 * What the opener wants to have shown. An option left out counts as true, but grades and
 * description also need the support of the activity's type.
 */
export interface ModuleSummaryDisplayOptions {
    displayOpenInBrowser?: boolean;
    displayDescription?: boolean;
    displayRefresh?: boolean;
    displayPrefetch?: boolean;
    displaySize?: boolean;
    displayBlog?: boolean;
    displayGrades?: boolean;
}

/**
 * In milliseconds. File events that follow each other more quickly than this lead to a single
 * reading of the size.
 */
const SIZE_UPDATE_DELAY = 1000;

/**
 * Tells all about an activity that is not the activity itself: where it belongs, the user's grades, and what the device keeps
 * of it. Closes with what the screen behind is to do.
 */
@Component({
    selector: 'core-course-module-summary',
    imports: [
        CoreBytesToSizePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadingComponent,
        CoreModIconComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './module-summary.html',
    styleUrl: './module-summary.scss',
})
export class CoreCourseModuleSummaryComponent implements OnInit, OnDestroy {
    @Input() module?: CourseModuleRecord;
    /**
     * With 0, the id of the module is used instead.
     */
    @Input() moduleId = 0;
    /**
     * With 0, fetchContent puts the module's own course here before it starts anything that reads
     * the course id.
     */
    @Input() courseId = 0;

    /** That of the activity's download handler. */
    @Input() component = '';
    @Input() description = '';
    @Input() hasOffline = false;
    @Input() displayOptions: ModuleSummaryDisplayOptions = {};

    loaded = false;
    modicon = '';
    moduleNameTranslated = '';
    course?: CourseAnyRecord;
    grades?: GradesRow[];

    /** The site has a blog, where courses and activities have entries. */
    blog = false;
    /**
     * False until the status is known, and for an activity that can't be downloaded.
     */
    canPrefetch = false;

    /** Whether the site allows offline use. */
    protected readonly canKeepFiles = !CoreSites.getCurrentSite()?.isOfflineDisabled();

    /**
     * While this is true, removeFiles refuses to work. It can be true without a download started
     * from here, as getPackageStatus sets it from the stored status.
     */
    prefetchLoading = false;
    prefetchDisabled = false;
    removeFilesLoading = false;
    /**
     * Keeps its last value when a reading gives 0 or nothing; only removeFiles clears it.
     */
    size?: number;
    downloadTimeReadable = '';
    isOnline = CoreNetwork.isOnline();

    /**
     * Kept from the start, so that downloads and listeners stay with the site the summary was
     * opened on.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly network: Subscription = CoreNetwork.onChange().subscribe(() =>
        NgZone.run(() => {
            this.isOnline = CoreNetwork.isOnline();
            // The status is read again because prefetchLoading depends on the connection too,
            // which is why isOnline is set first. Before the content has loaded this is skipped,
            // as fetchContent asks for the status itself.
            if (this.loaded && this.module) {
                void ignoreErrors(this.getPackageStatus(this.module));
            }
        }),
    );
    private readonly listeners: ListenerHandle[] = [];
    private readonly updateSizeLater = debounce(async () => {
        // The delayed call can come after the component has been destroyed, and then there is
        // nothing left to update.
        if (this.module && !this.isDestroyed) {
            this.size =
                (await CoreCourseModulePrefetchDelegate.getModuleStoredSize(this.module, this.courseId)) || this.size;
        }
    }, SIZE_UPDATE_DELAY);
    /**
     * Lets work that ends after the modal has closed do so without showing its errors over another
     * screen.
     */
    private isDestroyed = false;

    ngOnInit(): void {
        const { module } = this;
        if (!module) {
            void this.closeModal();

            return;
        }

        // Must come before fetchContent, which goes by displayGrades to decide whether to read the
        // grades.
        this.displayOptions = this.completeDisplayOptions(module);
        void this.fetchContent(module);
        // Events are matched by component name, so without one there is nothing to listen for.
        if (this.component) {
            this.followDownloads(module);
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.network.unsubscribe();
        this.listeners.forEach(listener => listener.off());
    }

    async openCourse(): Promise<void> {
        if (this.course) {
            await CoreCourse.openCourse(this.course, {
                replace: true,
                animationDirection: 'back',
                params: { module: this.module, openModule: false },
            });
        }
    }

    async prefetch(): Promise<void> {
        const { module, courseId } = this;
        if (!module) {
            return;
        }

        // Set before the size is known, so a removal is refused from the first moment and not only
        // once files arrive.
        this.prefetchLoading = true;
        try {
            const size = await CoreCourseModulePrefetchDelegate.getModuleDownloadSize(module, courseId, true);

            await CoreDomUtils.confirmDownloadSize(size);
            await CoreCourseModulePrefetchDelegate.prefetchModule(module, courseId, true, this.siteId);
            // Takes prefetchLoading back to false once the status is downloaded, and disables the
            // button.
            await this.getPackageStatus(module, true);
        } catch (error) {
            // A failure skips the reading of the status above, so the flag has to be reset here.
            // The download can outlast the modal, and then its error isn't shown.
            this.prefetchLoading = false;
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errordownloading', true);
            }
        }
    }

    async removeFiles(): Promise<void> {
        const { module } = this;
        if (!module) {
            return;
        }
        if (this.prefetchLoading) {
            void CoreDomUtils.showAlertTranslated(undefined, 'core.course.cannotdeletewhiledownloading');

            return;
        }

        try {
            await confirmDeletion(module.name);
            this.removeFilesLoading = true;
            await CoreCourseHelper.removeModuleStoredData(module, this.courseId);
        } catch (error) {
            // A rejection without a reason shows no message. The steps below run in any case, so
            // the screen shows what is really stored.
            if (!this.isDestroyed && error) {
                void CoreDomUtils.showErrorModal(error);
            }
        }

        this.removeFilesLoading = false;
        // getPackageStatus keeps the old size when the new one is 0. If 5000 was shown before, it
        // would still be shown after the removal without this line.
        this.size = undefined;
        await this.getPackageStatus(module);
    }

    async gotoBlog(): Promise<void> {
        await CoreNavigator.navigateToSitePath('blog/entries', { params: { cmId: this.moduleId || this.module?.id } });
    }

    async refresh(): Promise<void> {
        // The action is the result that the modal's opener receives. closeModal gives none, so the
        // opener can tell the two apart.
        await ModalController.dismiss({ action: 'refresh' });
    }

    async sync(): Promise<void> {
        await ModalController.dismiss({ action: 'sync' });
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    protected async fetchContent(module: CourseModuleRecord): Promise<void> {
        this.courseId ||= module.course;
        this.moduleNameTranslated = CoreCourse.translateModuleName(module.modname, module.modplural);

        try {
            // Imported only when a summary opens, so this code doesn't load the blog's module
            // along with itself.
            const { isBlogEnabled } = await import('@addons/blog/enabled');

            this.blog = isBlogEnabled();
            // The four run side by side, and the first to fail ends the waiting and shows its
            // error. Grades that can't be read don't count, as fetchGrades ignores that failure.
            await Promise.all([
                this.loadModIcon(module),
                this.getPackageStatus(module),
                this.fetchGrades(),
                this.fetchCourse(),
            ]);
        } catch (error) {
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModal(error);
            }
        }
        // Set after an error as well, or the screen would stay in its loading state and changes of
        // the connection would be ignored.
        this.loaded = true;
    }

    /**
     * Turns the stored status into flags. Downloading gives prefetchLoading true with a connection
     * and false without; downloaded gives prefetchLoading false and prefetchDisabled true.
     */
    protected async getPackageStatus(module: CourseModuleRecord, refresh = false): Promise<void> {
        const info = await CoreCourseHelper.getModulePrefetchInfo(module, this.courseId, refresh, this.component);

        this.canPrefetch = info.status !== CoreConstants.NOT_DOWNLOADABLE;
        this.downloadTimeReadable = '';
        if (this.canPrefetch) {
            this.downloadTimeReadable = info.downloadTime > 0 ? CoreTextUtils.ucFirst(info.downloadTimeReadable) : '';
            // What the end of the app has cut short goes on with the next connection.
            this.prefetchLoading = info.status === CoreConstants.DOWNLOADING && this.isOnline;
            this.prefetchDisabled = info.status === CoreConstants.DOWNLOADED;
        }
        this.size = info.size || this.size;
    }

    private async loadModIcon({ modname, modicon }: CourseModuleRecord): Promise<void> {
        this.modicon = await CoreCourseModuleDelegate.getModuleIconSrc(modname, modicon, this.module);
    }

    private async fetchGrades(): Promise<void> {
        if (this.displayOptions.displayGrades) {
            this.grades = await ignoreErrors(
                CoreGradesHelper.getModuleGrades(this.courseId, this.moduleId || this.module?.id || 0),
            );
        }
    }

    /**
     * Tries the user's own courses first and asks for the course itself if that fails. If both
     * fail, the error reaches fetchContent.
     */
    private async fetchCourse(): Promise<void> {
        const { courseId } = this;

        // Who looks at an activity may not be in its course.
        this.course = await CoreCourses.getUserCourse(courseId, true).catch(() => CoreCourses.getCourse(courseId));
    }

    /**
     * Package events tell of a changed status and are followed at once. File events only concern
     * the size and wait for the debounced reading, as one download can bring many of them.
     */
    private followDownloads(module: CourseModuleRecord): void {
        const isOfModule = (data: { component: string; componentId?: string | number }): boolean =>
            data.component === this.component && data.componentId === module.id;

        this.listeners.push(
            CoreEvents.on(
                CoreEvents.PACKAGE_STATUS_CHANGED,
                data => {
                    if (isOfModule(data)) {
                        void this.getPackageStatus(module);
                    }
                },
                this.siteId,
            ),
            CoreEvents.on(
                CoreEvents.COMPONENT_FILE_ACTION,
                data => {
                    if (isOfModule(data) && CoreFilepool.isFileEventDownloadedOrDeleted(data)) {
                        this.updateSizeLater();
                    }
                },
                this.siteId,
            ),
        );
    }

    /**
     * Lays the given options over defaults of true, so a false from the opener stands. A true
     * still needs the type's support: displayGrades ends as false for a type without grades, even
     * if the opener asks for it.
     */
    private completeDisplayOptions({ modname }: CourseModuleRecord): ModuleSummaryDisplayOptions {
        const options = {
            displayOpenInBrowser: true,
            displayDescription: true,
            displayRefresh: true,
            displayPrefetch: true,
            displaySize: true,
            displayBlog: true,
            displayGrades: true,
            ...this.displayOptions,
        };
        const supports = (feature: string) => !!CoreCourseModuleDelegate.supportsFeature(modname, feature, true);

        return {
            ...options,
            displayGrades: options.displayGrades && supports(CoreConstants.FEATURE_GRADE_HAS_GRADE),
            displayDescription: options.displayDescription && supports(CoreConstants.FEATURE_SHOW_DESCRIPTION),
        };
    }
}
