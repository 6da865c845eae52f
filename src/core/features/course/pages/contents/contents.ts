import { ChangeDetectorRef, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { map } from 'rxjs';
import { PageLoadWatcher } from '@core/classes/page-load-watcher';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreContentDirective } from '@core/directives/content';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { CORE_REFRESH_CONTEXT, type RefreshContext } from '@core/utils/refresh-context';
import { debounce } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { COURSE_CONTENTS_PAGE, type CourseContentsPage } from '../../classes/contents-page';
import { getCourseOfRoute } from '../../classes/route-records';
import { CoreCourseFormatComponent } from '../../components/course-format/course-format';
import { type ActivityCompletionStatus, CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseFormatDelegate } from '../../services/format-delegate';
import { CoreCourseModulePrefetchDelegate } from '../../services/module-prefetch-delegate';
import { CoreCourseSync, CoreCourseSyncProvider } from '../../services/sync';
import type { CourseAnyRecord, CourseSectionRecord } from '../../services/types';

/** Time for the user to tick off more activities before the course is read again, in milliseconds. */
const COMPLETION_UPDATE_DELAY = 30_000;

/** A course's sections and activities: the first tab of the course. */
@Component({
    selector: 'core-course-contents-page',
    imports: [
        CoreContentDirective,
        CoreCourseFormatComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './contents.html',
    providers: [
        { provide: CORE_REFRESH_CONTEXT, useExisting: CoreCourseContentsPage },
        { provide: COURSE_CONTENTS_PAGE, useExisting: CoreCourseContentsPage },
    ],
})
export class CoreCourseContentsPage implements CourseContentsPage, OnInit, OnDestroy, RefreshContext {
    @ViewChild(CoreCourseFormatComponent) formatComponent?: CoreCourseFormatComponent;

    course?: CourseAnyRecord;
    sectionId?: number;
    sectionNumber?: number;
    moduleId?: number;
    isGuest?: boolean;
    sections: CourseSectionRecord[] = [];

    /** By name; only for courses that follow what the user has completed. */
    formatOptions?: Record<string, unknown>;
    displayRefresher = false;
    dataLoaded = false;

    /** An empty list then doesn't mean an empty course. */
    loadFailed = false;
    updatingData = false;

    /** Whether the site gives the completion with the sections. */
    protected modulesHaveCompletion = false;
    protected readonly listeners: ListenerHandle[] = [];
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly siteId = CoreSites.getCurrentSiteId();

    private readonly updateCompletionLater = debounce(
        (courseId: number) => void ignoreErrors(this.updateCompletion(courseId)),
        COMPLETION_UPDATE_DELAY,
    );
    private readonly route = inject(ActivatedRoute);
    private isDestroyed = false;

    /** The newest load of the sections, and the one whose sections are shown. */
    private lastLoad = 0;
    private shownLoad = 0;

    async ngOnInit(): Promise<void> {
        this.sectionId = CoreNavigator.getRouteNumberParam('sectionId');
        this.sectionNumber = CoreNavigator.getRouteNumberParam('sectionNumber');
        this.moduleId = CoreNavigator.getRouteNumberParam('moduleId');
        this.isGuest = CoreNavigator.getRouteBooleanParam('isGuest');

        await this.load();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
    }

    ionViewDidEnter(): void {
        this.formatComponent?.ionViewDidEnter();
    }

    ionViewDidLeave(): void {
        this.formatComponent?.ionViewDidLeave();
    }

    async load(): Promise<void> {
        this.dataLoaded = false;
        try {
            if (!this.course) {
                this.course = await getCourseOfRoute({ route: this.route });
                void this.initListeners(this.course);
            }
        } catch {
            // The page around tells it.
            this.loadFailed = true;
        }
        await this.loadData(false, true);
        this.dataLoaded = true;

        const modules = CoreCourse.getSectionsModules(this.sections);
        void ignoreErrors(CoreCourseModulePrefetchDelegate.resumeDownloads(modules));
    }

    async loadData(refresh = false, sync = false): Promise<void> {
        const newCourse = this.loadCourse();
        if (refresh || this.course?.enablecompletion === undefined) {
            await newCourse;
        }

        const { course } = this;
        if (!course) {
            return;
        }

        if (sync) {
            // What takes long is sent later, and announced by an event.
            await ignoreErrors(waitBriefly(CoreCourseSync.syncCourse(course.id), CoreSites.getCurrentSite()));
        }
        void ignoreErrors(CoreCourseSync.tellWarnings(course.id));

        try {
            await Promise.all([this.loadSections(refresh), this.loadCourseFormatOptions()]);
            this.loadFailed = false;
        } catch (error) {
            this.loadFailed = true;
            if (isRefusedBySite(error) && !(await promiseWorks(CoreCourses.getUserCourse(course.id, true)))) {
                // There the user learns how to get in.
                await CoreNavigator.navigateToSitePath(`course/${course.id}/summary`, {
                    params: { course },
                    replace: true,
                });
            } else if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.course.couldnotloadsectioncontent', true);
            }
        }
    }

    /** Also called by the activity of a course that has no other. */
    async doRefresh(refresher?: EventTarget | null): Promise<void> {
        await ignoreErrors(this.invalidateData());

        try {
            await this.loadData(true, true);
        } finally {
            // Without this page's own gesture, it was the format's that brought us here.
            if (this.displayRefresher && this.formatComponent) {
                await ignoreErrors(this.formatComponent.doRefresh(refresher));
            }

            void (refresher as HTMLIonRefresherElement | null | undefined)?.complete();
        }
    }

    refreshContext(): Promise<void> {
        return this.showLoadingAndRefresh(true, true);
    }

    async showLoadingAndRefresh(sync = false, invalidateData = true): Promise<void> {
        this.setUpdating(true);

        try {
            if (invalidateData) {
                await ignoreErrors(this.invalidateData());
            }

            await this.loadData(true, sync);
            await this.formatComponent?.doRefresh(undefined, undefined, true);
        } finally {
            this.setUpdating(false);
        }
    }

    protected async loadSections(refresh = false): Promise<void> {
        const { course } = this;
        if (!course) {
            return;
        }

        const load = ++this.lastLoad;
        // What is on the device comes at once. The site's answer may be another one.
        const watcher = new PageLoadWatcher(!refresh, () => void this.loadNewSections(load));
        const { sections } = await watcher.watchRequest(
            CoreCourse.getSectionsObservable(course.id, {
                excludeContents: true,
                readingStrategy: watcher.getReadingStrategy(),
            }).pipe(map(sections => ({ sections, json: JSON.stringify(sections) }))),
            (previous, next) => previous.json !== next.json,
        );
        if (refresh) {
            await CoreCourseModulePrefetchDelegate.invalidateModules(
                CoreCourse.getSectionsModules(sections),
                course.id,
            );
        }

        const completionStatus = await this.loadCompletion(course, sections);
        const { sections: prepared } = await CoreCourseHelper.addHandlerDataForModules(
            sections,
            course.id,
            completionStatus,
            course.fullname,
            true,
        );
        if (load < this.shownLoad) {
            return;
        }

        this.shownLoad = load;
        this.sections = CoreCourseFormatDelegate.canViewAllSections(course)
            ? [CoreCourseHelper.createAllSectionsSection(), ...prepared]
            : prepared;
        this.displayRefresher = CoreCourseFormatDelegate.displayRefresher(course, this.sections);
    }

    protected async loadCourseFormatOptions(): Promise<void> {
        const { course } = this;
        if (!course?.enablecompletion) {
            return;
        }

        if (!course.courseformatoptions) {
            // The site leaves the options out of the list of the user's courses. That list shares this record, and would show
            // the category of this course only.
            const { categoryname } = course as CourseAnyRecord & { categoryname?: string };
            const details = await ignoreErrors(CoreCourses.getCourseByField('id', course.id));
            Object.assign(course, details, { categoryname });
        }
        if (course.courseformatoptions) {
            this.formatOptions = Object.fromEntries(course.courseformatoptions.map(({ name, value }) => [name, value]));
        }
    }

    protected async invalidateData(): Promise<void> {
        const { course, sections } = this;
        if (!course) {
            return;
        }

        await Promise.all([
            CoreCourse.invalidateSections(course.id),
            CoreCourses.invalidateUserCourses(),
            CoreCourseFormatDelegate.invalidateData(course, sections),
            sections.length ? CoreCourseModulePrefetchDelegate.invalidateCourseUpdates(course.id) : undefined,
        ]);
    }

    protected async onCompletionChange(
        completion: CoreEventsData['manual_completion_changed']['completion'],
    ): Promise<void> {
        // Something else in the course may open or close with it.
        if (completion.valueused !== false) {
            await ignoreErrors(this.invalidateData());
            await this.showLoadingAndRefresh(true, false);

            return;
        }

        // Sections that are drawn later begin with it.
        const module = CoreCourse.getSectionsModules(this.sections).find(({ id }) => id === completion.cmid);
        if (module?.completiondata) {
            module.completiondata.state = completion.state ?? module.completiondata.state;
            module.completiondata.offline = completion.offline;
        }

        if (this.course) {
            await ignoreErrors(CoreCourse.invalidateSections(this.course.id));
            this.updateCompletionLater(this.course.id);
        }
    }

    /** Formats that show no completion have no use for what happens to it. */
    protected async initListeners(course: CourseAnyRecord): Promise<void> {
        if (!(await CoreCourseFormatDelegate.shouldRefreshWhenCompletionChanges(course)) || this.isDestroyed) {
            return;
        }

        this.listeners.push(
            CoreEvents.on(CoreEvents.COMPLETION_MODULE_VIEWED, ({ courseId }) => {
                if (courseId === course.id) {
                    void this.showLoadingAndRefresh(true, false);
                }
            }),
            CoreEvents.on(CoreEvents.MANUAL_COMPLETION_CHANGED, ({ completion }) => {
                void this.onCompletionChange(completion);
            }),
            CoreEvents.on(
                CoreCourseSyncProvider.AUTO_SYNCED,
                ({ courseId }) => {
                    if (courseId === course.id) {
                        void this.showLoadingAndRefresh(false, false);
                    }
                },
                this.siteId,
            ),
        );
    }

    private async loadNewSections(load: number): Promise<void> {
        if (load === this.lastLoad && !this.isDestroyed) {
            await ignoreErrors(this.loadSections());
        }
    }

    private async loadCourse(): Promise<void> {
        const previous = this.course;
        const found = previous && (await ignoreErrors(CoreCourseHelper.getCourse(previous.id)));
        if (!found) {
            return;
        }

        this.course = found.course;
        if (previous.id === this.course.id && previous.displayname) {
            this.course.displayname ??= previous.displayname;
        }
    }

    /** Older sites tell the completion apart from the sections. */
    private async loadCompletion(
        course: CourseAnyRecord,
        sections: CourseSectionRecord[],
    ): Promise<Record<number, ActivityCompletionStatus>> {
        if (course.enablecompletion === false) {
            return {};
        }

        const section = sections.find(({ modules }) => modules.length);
        if (section && 'completion' in section.modules[0]) {
            this.modulesHaveCompletion = true;
            await ignoreErrors(CoreCourseHelper.loadOfflineCompletion(course.id, sections));

            return {};
        }

        return ignoreErrors(CoreCourse.getActivitiesCompletionStatus(course.id), {});
    }

    private setUpdating(updating: boolean): void {
        this.updatingData = updating;
        if (!this.isDestroyed) {
            this.changeDetector.detectChanges();
        }
    }

    /** Has what was expired on the device again before the user loses the connection. */
    private async updateCompletion(courseId: number): Promise<void> {
        await Promise.all([
            CoreCourses.getUserCourses(false, this.siteId),
            this.modulesHaveCompletion
                ? CoreCourse.getSections(courseId, false, true, undefined, this.siteId)
                : CoreCourse.getActivitiesCompletionStatus(courseId, this.siteId, undefined, false, false, false),
        ]);
    }
}
