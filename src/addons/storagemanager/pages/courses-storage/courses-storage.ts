/*
 * Lists the courses that have something stored on the device, with the size of each and the sum of
 * all, and deletes them one by one, all together or along with the site's other stored data. The
 * loader finds and measures the courses, while the usage loader asks separately for what the site
 * takes, so neither has to wait for the other. Events about a course's status and the return from
 * its own page then correct single entries of the list. Each replacement of the list goes through
 * one method, which keeps it sorted. The listener is tied to the site that is current when the
 * page is created, and has to be released with the page.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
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

    /** Bytes; missing when it can't be measured. */
    totalSize?: number;
    /**
     * Set from the download that runs in this session, not from the stored status alone.
     */
    isDownloading: boolean;
}

/** The account's downloaded courses with what they take, largest first, and the ways to get it back. */
@Component({
    selector: 'page-addon-storagemanager-courses-storage',
    imports: [
        AddonStorageManagerButtonsComponent,
        CoreBytesToSizePipe,
        CoreEmptyBoxComponent,
        CoreLoadedComponent,
        PAGE_PARTS,
    ],
    templateUrl: './courses-storage.html',
    styleUrl: '../../storage.scss',
})
export class AddonStorageManagerCoursesStoragePage implements OnInit, OnDestroy {
    protected downloadedCourses: DownloadedCourse[] = [];
    /**
     * Zeros stand here until the usage loader has applied its first result.
     */
    protected spaceUsage: SiteSpaceUsage = { cacheEntries: 0, spaceUsage: 0 };
    protected readonly loader = new CoreLoader({
        // Reading only collects the courses; the function it returns puts them on the page, so the
        // list stays as it was until the whole result is there.
        read: async () => {
            const courses = await this.findCourses();

            return () => this.setDownloadedCourses(courses);
        },
    });

    /** Room can be made also while the site can't be reached. */
    protected readonly usageLoader = new CoreLoader({
        read: async () => {
            const usage = await CoreSettingsHelper.getSiteSpaceUsage(this.siteId);

            return () => (this.spaceUsage = usage);
        },
    });

    /**
     * Has to stay above the listener: fields are set in the order they are written, and the
     * listener's registration needs the id at once.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly courseStatusObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.COURSE_STATUS_CHANGED,
        ({ courseId, status }) => void this.onCourseUpdated(courseId, status),
        this.siteId,
    );
    /**
     * Never cleared, so each later return to this page measures the course opened last once more.
     */
    private openedCourseId?: number;

    /**
     * Leaves out what is still on its way, so deleting all of them doesn't take files from a
     * running download.
     */
    protected get completelyDownloadedCourses(): DownloadedCourse[] {
        return this.downloadedCourses.filter(({ isDownloading }) => !isDownloading);
    }

    /**
     * A course that couldn't be measured counts as 0, so the sum is then only what is known: 300,
     * unknown and 50 give 350.
     */
    protected get totalSize(): number {
        return this.downloadedCourses.reduce((sum, { totalSize = 0 }) => sum + totalSize, 0);
    }

    ngOnInit(): void {
        void this.usageLoader.begin();
    }

    /** Single activities may have gone while a course's own page was open. */
    ionViewWillEnter(): void {
        // Nothing to do on the first entry, when no course has been opened yet.
        if (this.openedCourseId !== undefined) {
            void this.updateSize(this.openedCourseId);
        }
    }

    ngOnDestroy(): void {
        this.courseStatusObserver.off();
    }

    protected async openCourse(courseId: number, title: string): Promise<void> {
        // Kept before leaving, so that the size can be corrected on the way back.
        this.openedCourseId = courseId;
        await CoreNavigator.navigateToSitePath(`/storage/${courseId}`, { params: { title } });
    }

    protected async deleteCourse(course: DownloadedCourse): Promise<void> {
        // If the confirmation rejects, the method ends here and nothing is deleted.
        await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletedatafrom', { name: course.title });
        await this.deleteCourses([course]);
    }

    protected async deleteCompletelyDownloadedCourses(): Promise<void> {
        await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletecourses');
        // The list is read only after the answer, so a course whose download was noticed while the
        // question stood open is left out.
        await this.deleteCourses(this.completelyDownloadedCourses);
    }

    protected async deleteSiteStorage(): Promise<void> {
        const siteName = await CoreSites.getRequiredCurrentSite().getSiteName();
        // The delete itself answers with the new usage, so the usage loader needn't run again.
        this.spaceUsage = await CoreSettingsHelper.deleteSiteStorage(siteName, this.siteId);
    }

    private async deleteCourses(courses: DownloadedCourse[]): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading('core.deleting', true);

        try {
            await allPromises(
                courses.map(async ({ id }) => {
                    await CoreCourseHelper.deleteCourseFiles(id);
                    // Filters the list as it is now, not as it was at the start. The deletes run
                    // side by side, and a copy taken earlier would bring back courses that another
                    // one has just removed. A course whose delete fails stays listed.
                    this.setDownloadedCourses(this.downloadedCourses.filter(course => course.id !== id));
                }),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errordeletefile', true);
        } finally {
            // Also after a failure, as some of the courses may have gone before it. The loading
            // message stays until the new usage has been read.
            await this.usageLoader.load();
            await modal.dismiss();
        }
    }

    private async findCourses(): Promise<DownloadedCourse[]> {
        const [userCourses, begunIds, hasSiteHome] = await Promise.all([
            CoreCourses.getUserCourses(),
            CoreCourse.getBegunCourseIds(this.siteId),
            CoreSiteHome.isAvailable(this.siteId),
        ]);
        // The site home takes the first place, even as undefined, so that the rest are exactly the
        // user's courses.
        const [siteHome, ...courses] = await Promise.all([
            hasSiteHome
                ? this.getDownloadedCourse(
                      CoreSites.getCurrentSiteHomeId(),
                      Translate.instant('core.sitehome.sitehome'),
                  )
                : undefined,
            ...userCourses
                .filter(({ id }) => begunIds.includes(id))
                .map(({ id, displayname, fullname }) => this.getDownloadedCourse(id, displayname || fullname)),
        ]);

        // A course goes only if it measures 0 and its status is not downloaded. One of unknown
        // size stays, as undefined isn't 0, and so does one of 0 bytes with another status. The
        // site home needs a size above 0, so it is left out when it can't be measured.
        return [
            // Its activities are downloaded one by one.
            ...(siteHome?.totalSize ? [siteHome] : []),
            // Of some no more may be left than that their download has begun.
            ...courses.filter(({ totalSize, status }) => totalSize !== 0 || status !== CoreConstants.NOT_DOWNLOADED),
        ];
    }

    private async getDownloadedCourse(id: number, name: string): Promise<DownloadedCourse & { status: string }> {
        // Only a failed measurement is tolerated, and leaves the size undefined. If the title or
        // the status fails, the whole search for courses fails.
        const [title, totalSize, status] = await Promise.all([
            getPlainName(name),
            this.calculateDownloadedCourseSize(id).catch(() => undefined),
            CoreCourse.getCourseStatus(id, this.siteId),
        ]);

        return { id, title, totalSize, status, isDownloading: isDownloading(id) };
    }

    private async calculateDownloadedCourseSize(courseId: number): Promise<number> {
        // As the device knows them: what was downloaded is among them, and no connection is needed.
        const sections = await CoreCourse.getSections(courseId, false, true, { omitExpires: true });
        const modules = CoreCourse.getSectionsModules(sections);
        const sizes = await Promise.all(
            modules.map(module => CoreCourseModulePrefetchDelegate.getModuleStoredSize(module, courseId)),
        );

        // A module without a usable size adds 0; a single undefined would otherwise turn the sum
        // into NaN.
        return sizes.reduce((sum, size) => sum + (size || 0), 0);
    }

    private setDownloadedCourses(courses: DownloadedCourse[]): void {
        // Sorts the given array itself, which is why a caller can pass the current list again
        // after changing a size. Unknown sizes count as 0 and sink to the end.
        this.downloadedCourses = courses.sort((a, b) => (b.totalSize ?? 0) - (a.totalSize ?? 0));
    }

    private async onCourseUpdated(courseId: number, status: string): Promise<void> {
        // This id stands for all courses at once, so there is none to look up.
        if (courseId === CoreCourseProvider.ALL_COURSES_CLEARED) {
            this.setDownloadedCourses([]);

            return;
        }

        const course = this.downloadedCourses.find(({ id }) => id === courseId);
        if (course) {
            // Both must hold: the status alone may be left from a download that no longer runs.
            course.isDownloading = status === CoreConstants.DOWNLOADING && isDownloading(courseId);
            await this.updateSize(courseId);
        } else if (status === CoreConstants.DOWNLOADING) {
            // A course that isn't listed matters only once its download starts; then the whole
            // list is read again. Its other changes are ignored.
            await this.loader.load({ isQuiet: true });
        }
    }

    private async updateSize(courseId: number): Promise<void> {
        const size = await this.calculateDownloadedCourseSize(courseId).catch(() => undefined);
        // Looked up after measuring, as the list may have been replaced or the course deleted
        // meanwhile. If the measurement failed, the former size stays.
        const course = this.downloadedCourses.find(({ id }) => id === courseId);
        if (course && size !== undefined) {
            course.totalSize = size;
            this.setDownloadedCourses(this.downloadedCourses);
        }
    }
}

/** The stored status says so as well of a download that the end of the app has cut short. */
function isDownloading(courseId: number): boolean {
    return !!CoreCourseHelper.getCourseDownloadPromise(courseId);
}
