import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreCourse, CoreCourseProvider } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSettingsHelper, type SiteSpaceUsage } from '@core/features/settings/services/settings-helper';
import { CoreSiteHome } from '@core/features/sitehome/services/sitehome';
import { CoreBytesToSizePipe } from '@core/pipes/bytes-to-size';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { allPromises } from '@core/utils/promises';
import { AddonStorageManagerButtonsComponent } from '../../components/storage-buttons/storage-buttons';

interface DownloadedCourse {
    id: number;
    title: string;

    /** Bytes. */
    totalSize: number;
    isDownloading: boolean;
}

/** The account's downloaded courses with what they take, largest first, and the ways to get it back. */
@Component({
    selector: 'page-addon-storagemanager-courses-storage',
    imports: [
        AddonStorageManagerButtonsComponent,
        CoreBytesToSizePipe,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        PAGE_PARTS,
    ],
    templateUrl: './courses-storage.html',
    styleUrl: '../../storage.scss',
})
export class AddonStorageManagerCoursesStoragePage implements OnInit, OnDestroy {
    protected downloadedCourses: DownloadedCourse[] = [];
    protected spaceUsage: SiteSpaceUsage = { cacheEntries: 0, spaceUsage: 0 };
    protected loaded = false;

    /** Something is missing in the list. */
    protected hasFailed = false;

    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly courseStatusObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.COURSE_STATUS_CHANGED,
        ({ courseId, status }) => void this.onCourseUpdated(courseId, status),
        this.siteId,
    );
    private openedCourseId?: number;

    protected get completelyDownloadedCourses(): DownloadedCourse[] {
        return this.downloadedCourses.filter(({ isDownloading }) => !isDownloading);
    }

    protected get totalSize(): number {
        return this.downloadedCourses.reduce((sum, { totalSize }) => sum + totalSize, 0);
    }

    ngOnInit(): void {
        void this.load();
    }

    /** Single activities may have gone while a course's own page was open. */
    ionViewWillEnter(): void {
        if (this.openedCourseId !== undefined) {
            void this.updateSize(this.openedCourseId);
        }
    }

    ngOnDestroy(): void {
        this.courseStatusObserver.off();
    }

    /** Lists whatever can be read. */
    protected async load(): Promise<void> {
        const courses: DownloadedCourse[] = [];
        this.hasFailed = false;

        try {
            const [userCourses, begunIds] = await Promise.all([
                CoreCourses.getUserCourses(),
                CoreCourse.getBegunCourseIds(this.siteId),
            ]);
            const names = new Map(
                userCourses
                    .filter(({ id }) => begunIds.includes(id))
                    .map(({ id, displayname, fullname }) => [id, displayname || fullname]),
            );

            await allPromises([
                ...[...names].map(async ([id, name]) => courses.push(...(await this.findDownloadedCourse(id, name)))),
                this.getSiteHome().then(siteHome => siteHome && courses.push(siteHome)),
                this.updateSpaceUsage(),
            ]);
        } catch (error) {
            this.hasFailed = true;
            void CoreDomUtils.showErrorModal(error);
        }

        this.setDownloadedCourses(courses);
        this.loaded = true;
    }

    protected async openCourse(courseId: number, title: string): Promise<void> {
        this.openedCourseId = courseId;
        await CoreNavigator.navigateToSitePath(`/storage/${courseId}`, { params: { title } });
    }

    protected async deleteCourse(course: DownloadedCourse): Promise<void> {
        await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletedatafrom', { name: course.title });
        await this.deleteCourses([course]);
    }

    protected async deleteCompletelyDownloadedCourses(): Promise<void> {
        await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletecourses');
        await this.deleteCourses(this.completelyDownloadedCourses);
    }

    protected async deleteSiteStorage(): Promise<void> {
        const siteName = await CoreSites.getRequiredCurrentSite().getSiteName();
        this.spaceUsage = await CoreSettingsHelper.deleteSiteStorage(siteName, this.siteId);
    }

    private async deleteCourses(courses: DownloadedCourse[]): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.deleting', true);

        try {
            await allPromises(
                courses.map(async ({ id }) => {
                    await CoreCourseHelper.deleteCourseFiles(id);
                    this.setDownloadedCourses(this.downloadedCourses.filter(course => course.id !== id));
                }),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errordeletefile', true);
        } finally {
            await this.updateSpaceUsage().catch(() => undefined);
            await modal.dismiss();
        }
    }

    private async getDownloadedCourse(id: number, name: string): Promise<DownloadedCourse> {
        const [title, totalSize, status] = await Promise.all([
            getPlainName(name),
            this.calculateDownloadedCourseSize(id),
            CoreCourse.getCourseStatus(id, this.siteId),
        ]);

        return { id, title, totalSize, isDownloading: status === CoreConstants.DOWNLOADING };
    }

    /** Nothing, if no more is left of a download than that it has begun. */
    private async findDownloadedCourse(id: number, name: string): Promise<DownloadedCourse[]> {
        const course = await this.getDownloadedCourse(id, name);
        const status = await CoreCourse.getCourseStatus(id, this.siteId);

        return course.totalSize || status !== CoreConstants.NOT_DOWNLOADED ? [course] : [];
    }

    /** Its activities are downloaded one by one. */
    private async getSiteHome(): Promise<DownloadedCourse | undefined> {
        if (!(await CoreSiteHome.isAvailable(this.siteId))) {
            return undefined;
        }

        const siteHome = await this.getDownloadedCourse(
            CoreSites.getCurrentSiteHomeId(),
            Translate.instant('core.sitehome.sitehome'),
        );

        return siteHome.totalSize ? siteHome : undefined;
    }

    private async calculateDownloadedCourseSize(courseId: number): Promise<number> {
        // As the device knows them: what was downloaded is among them, and no connection is needed.
        const sections = await CoreCourse.getSections(courseId, false, true, { omitExpires: true });
        const modules = CoreCourse.getSectionsModules(sections);
        const sizes = await Promise.all(
            modules.map(module => CoreCourseModulePrefetchDelegate.getModuleStoredSize(module, courseId)),
        );

        return sizes.reduce((sum, size) => sum + (size || 0), 0);
    }

    private setDownloadedCourses(courses: DownloadedCourse[]): void {
        this.downloadedCourses = courses.sort((a, b) => b.totalSize - a.totalSize);
    }

    private async onCourseUpdated(courseId: number, status: string): Promise<void> {
        if (courseId === CoreCourseProvider.ALL_COURSES_CLEARED) {
            this.setDownloadedCourses([]);

            return;
        }

        const course = this.downloadedCourses.find(({ id }) => id === courseId);
        if (course) {
            course.isDownloading = status === CoreConstants.DOWNLOADING;
            await this.updateSize(courseId);
        } else if (status === CoreConstants.DOWNLOADING) {
            await this.load();
        }
    }

    private async updateSize(courseId: number): Promise<void> {
        const size = await this.calculateDownloadedCourseSize(courseId).catch(() => undefined);
        const course = this.downloadedCourses.find(({ id }) => id === courseId);
        if (course && size !== undefined) {
            course.totalSize = size;
            this.setDownloadedCourses(this.downloadedCourses);
        }
    }

    private async updateSpaceUsage(): Promise<void> {
        this.spaceUsage = await CoreSettingsHelper.getSiteSpaceUsage(this.siteId);
    }
}
