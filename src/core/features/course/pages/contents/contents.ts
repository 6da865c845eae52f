/*
 * Shows the sections and activities of a course and keeps them up to date while the page is open.
 * Reading goes through the loader: `readContents` finds the course, gives a sync a short while,
 * reads the sections with their completion, and hands back a function that puts the sections in
 * place. Events about enrolment, completion and syncing lead to `showLoadingAndRefresh`, which
 * runs the same reading again and then refreshes the format. What the user ticks meanwhile is kept
 * in `newTicks` and laid over sections that arrive later, until a refresh starts. Listeners are
 * added in `ngOnInit` and, once the course is known, in `initListeners`; `ngOnDestroy` turns them
 * off.
 */
import { ChangeDetectorRef, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { map } from 'rxjs';
import { CoreLoader, type Load, type ShowContent } from '@core/classes/loader/loader';
import { CoreSilentError } from '@core/classes/errors/silenterror';
import { PageLoadWatcher } from '@core/classes/page-load-watcher';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreContentDirective } from '@core/directives/content';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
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
import { whenCourseMayHaveOpened } from '../../services/course-helper/closed';
import { CoreCourseFormatDelegate } from '../../services/format-delegate';
import { CoreCourseModulePrefetchDelegate } from '../../services/module-prefetch-delegate';
import { CoreCourseSync, CoreCourseSyncProvider } from '../../services/sync';
import type { CourseAnyRecord, CourseSectionRecord } from '../../services/types';
import { CoreCourseIndexPage } from '../index/index';

/** Time for the user to tick off more activities before the course is read again, in milliseconds. */
const COMPLETION_UPDATE_DELAY = 30_000;

type CompletionChange = CoreEventsData['manual_completion_changed']['completion'];

/** A course's sections and activities: the first tab of the course. */
@Component({
    selector: 'core-course-contents-page',
    imports: [CoreContentDirective, CoreCourseFormatComponent, CoreLoadedComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './contents.html',
    providers: [
        { provide: CORE_REFRESH_CONTEXT, useExisting: CoreCourseContentsPage },
        { provide: COURSE_CONTENTS_PAGE, useExisting: CoreCourseContentsPage },
    ],
})
export class CoreCourseContentsPage implements CourseContentsPage, OnInit, OnDestroy, RefreshContext {
    /**
     * Undefined as long as the template draws no format, hence the optional calls.
     */
    @ViewChild(CoreCourseFormatComponent) formatComponent?: CoreCourseFormatComponent;

    /**
     * Set by the first read. `updateCourse` may put a newer record here while another step is
     * waiting, so methods that wait keep the record they began with in a constant.
     */
    course?: CourseAnyRecord;
    sectionId?: number;
    sectionNumber?: number;
    moduleId?: number;
    isGuest?: boolean;
    sections: CourseSectionRecord[] = [];

    /** By name; only for courses that follow what the user has completed. */
    formatOptions?: Record<string, unknown>;

    /** Single activities may have one of their own. */
    displayRefresher = true;
    /**
     * True from the start of `showLoadingAndRefresh` until its end, also when a step fails.
     */
    updatingData = false;

    /** Whether the site gives the completion with the sections. */
    protected modulesHaveCompletion = false;
    protected readonly loader = new CoreLoader({
        read: async (_, load) => {
            const show = await this.readContents(load);

            // `show` comes first, so the page already has the new sections when the format is told
            // to refresh.
            return () => {
                show();
                if (load.isRefresh) {
                    void ignoreErrors(this.formatComponent?.doRefresh());
                }
            };
        },
        // People who are not in the course have its name from the second one.
        forget: () => Promise.all([this.invalidateData(), CoreCourses.invalidateCoursesByField('id', this.course?.id)]),
        errorText: 'core.course.couldnotloadsectioncontent',
        // Takes the modules from `this.sections`, so it finds some only after the function that a
        // read returns has run.
        logView: () => CoreCourseModulePrefetchDelegate.resumeDownloads(CoreCourse.getSectionsModules(this.sections)),
    });
    protected readonly listeners: ListenerHandle[] = [];
    private readonly changeDetector = inject(ChangeDetectorRef);
    /**
     * Taken when the page is created, so that the delayed completion update still asks this site
     * if the user has changed to another one by then.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();

    /**
     * Ticks in quick succession share one read: with ticks at 0 and at 20 seconds, it starts at
     * about 50 seconds, not at 30.
     */
    private readonly updateCompletionLater = debounce(
        (courseId: number) => void ignoreErrors(this.updateCompletion(courseId)),
        COMPLETION_UPDATE_DELAY,
    );
    private readonly route = inject(ActivatedRoute);
    private readonly coursePage = inject(CoreCourseIndexPage, { optional: true });
    /**
     * For work that goes on after a wait and may find the page closed.
     */
    private isDestroyed = false;

    /** What the user has ticked since the course was last read anew: the answer, and what is stored, may not know of it. */
    private newTicks: CompletionChange[] = [];

    ngOnInit(): void {
        // Passed as a function because the sections are still empty here; it gives the ones of the
        // moment it is called.
        this.loader.followTime(whenCourseMayHaveOpened(() => this.sections));
        this.sectionId = CoreNavigator.getRouteNumberParam('sectionId');
        this.sectionNumber = CoreNavigator.getRouteNumberParam('sectionNumber');
        this.moduleId = CoreNavigator.getRouteNumberParam('moduleId');
        this.isGuest = CoreNavigator.getRouteBooleanParam('isGuest');
        this.listeners.push(
            CoreEvents.on<string, MyCoursesUpdatedData>(
                CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
                ({ action, courseId }) => {
                    // Guests receive the sections without completion data.
                    if (action === CoreCoursesProvider.ACTION_ENROL && courseId === this.course?.id) {
                        this.isGuest = false;
                        // No invalidation is asked for: the summary page has the stored sections
                        // invalidated before it triggers this event.
                        void this.showLoadingAndRefresh(false, false);
                    }
                },
                this.siteId,
            ),
        );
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

    /** The activity of a course that has no other has its own refresher, and reads itself again. */
    async doRefresh(): Promise<void> {
        // A failure to invalidate doesn't keep the page from reading. Unlike the loader's own
        // refresh, this one doesn't call the format's `doRefresh`.
        await ignoreErrors(this.invalidateData());
        await this.loader.run(load => this.readContents(load), { isRefresh: true });
    }

    refreshContext(): Promise<void> {
        return this.showLoadingAndRefresh(true, true);
    }

    /**
     * Callers that have just invalidated the data, or don't need it, pass false for
     * `invalidateData`; those that follow a sync pass false for `sync`, so as not to start
     * another.
     */
    async showLoadingAndRefresh(sync = false, invalidateData = true): Promise<void> {
        this.setUpdating(true);

        try {
            if (invalidateData) {
                await ignoreErrors(this.invalidateData());
            }

            // Awaited before the format is refreshed, which would otherwise begin with the old
            // sections.
            await this.loader.run(load => this.readContents(load, sync), { isRefresh: true, isQuiet: true });
            await this.formatComponent?.doRefresh(undefined, undefined, true);
        } finally {
            this.setUpdating(false);
        }
    }

    /**
     * The sections change only in the function it returns, so a read that fails leaves the ones on
     * the screen alone. `sync` is true by default, which the loader and `doRefresh` rely on.
     */
    private async readContents(load: Load, sync = true): Promise<ShowContent> {
        if (load.isRefresh) {
            // Cleared before anything is asked. A tick made while this read is under way is added
            // afterwards, and is still laid over its answer.
            this.newTicks = [];
        }
        const course = await this.readCourse(load);
        if (sync) {
            // What takes long is sent later, and announced by an event.
            await ignoreErrors(waitBriefly(CoreCourseSync.syncCourse(course.id), CoreSites.getCurrentSite()));
        }
        // Not awaited, so that warnings can't hold up the sections.
        void ignoreErrors(CoreCourseSync.tellWarnings(course.id));

        try {
            // Both need the course record, which `readCourse` has put into `this.course`, but not
            // each other. A failure of either one ends in the catch below.
            const [sections] = await Promise.all([this.readSections(course, load), this.loadCourseFormatOptions()]);

            // The order counts: `showTick` looks for the activity in `this.sections`, so the new
            // sections must be there before the ticks. The course page gets `this.course` first,
            // as `updateCourse` may have replaced the record since this read began.
            return () => {
                this.sections = sections;
                this.newTicks.forEach(completion => this.showTick(completion));
                this.displayRefresher = CoreCourseFormatDelegate.displayRefresher(course, sections);
                this.coursePage?.contentsRead(this.course ?? course, sections);
            };
        } catch (error) {
            // A refusal alone doesn't send the user away: he must also lack the course among his
            // own. Whether he is still on this page is asked last, because he may have left during
            // that look-up.
            if (
                isRefusedBySite(error) &&
                !(await promiseWorks(CoreCourses.getUserCourse(course.id, true))) &&
                CoreNavigator.isStaying(this.route)
            ) {
                // There the user learns how to get in.
                await CoreNavigator.navigateToSitePath(`course/${course.id}/summary`, {
                    params: { course },
                    replace: true,
                });

                // There are no sections to hand back, so the read has to end with an error
                // although the user has been led elsewhere.
                throw new CoreSilentError();
            }

            throw error;
        }
    }

    private async readCourse({ isRefresh }: Load): Promise<CourseAnyRecord> {
        if (!this.course) {
            this.course = await getCourseOfRoute({ route: this.route });
            // Stands in the branch for an unknown course, so later reads don't add the listeners a
            // second time.
            void this.initListeners(this.course);
        }

        const update = this.updateCourse(this.course);
        // `loadCourseFormatOptions` and `loadCompletion` decide by `enablecompletion`, so a record
        // without it has to wait for the update. With false or true there, and no refresh, the
        // page goes on at once and the update replaces the record whenever it arrives.
        if (isRefresh || this.course.enablecompletion === undefined) {
            await update;
        }

        return this.course;
    }

    private async readSections(course: CourseAnyRecord, load: Load): Promise<CourseSectionRecord[]> {
        // What is on the device comes at once. The site's answer may be another one.
        const watcher = new PageLoadWatcher(!load.isRefresh, () => {
            // A load that has been overtaken starts nothing. The new one passes false, so that a
            // changed answer doesn't lead to another sync.
            if (load.isNewest()) {
                void this.loader.run(newLoad => this.readContents(newLoad, false), { isQuiet: true });
            }
        });
        // The text for the comparison is made as the sections arrive, before later steps such as
        // `loadOfflineCompletion` are given them. So what counts is a difference between two
        // answers, not what the page has added.
        const { sections } = await watcher.watchRequest(
            CoreCourse.getSectionsObservable(course.id, {
                excludeContents: true,
                readingStrategy: watcher.getReadingStrategy(),
            }).pipe(map(sections => ({ sections, json: JSON.stringify(sections) }))),
            (previous, next) => previous.json !== next.json,
        );
        // Has to follow the reading of the sections, which tell the modules to invalidate.
        if (load.isRefresh) {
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
        await CoreCourseFormatDelegate.untilKnown(course);

        // The section that stands for all comes first: three prepared sections make a list of
        // four.
        return CoreCourseFormatDelegate.canViewAllSections(course)
            ? [CoreCourseHelper.createAllSectionsSection(), ...prepared]
            : prepared;
    }

    /**
     * Without completion in the course it returns early, and `formatOptions` stays undefined.
     */
    protected async loadCourseFormatOptions(): Promise<void> {
        const { course } = this;
        if (!course?.enablecompletion) {
            return;
        }

        if (!course.courseformatoptions) {
            // The site leaves the options out of the list of the user's courses. What that list says of the course is newer. It
            // shares this record, and would show the category of this course only.
            const { categoryname } = course;
            const details = await ignoreErrors(CoreCourses.getCourseByField('id', course.id));
            // Later entries win, so the details add just the fields that the record lacks. With
            // `fullname` A in the details and B in the record, B stays, while
            // `courseformatoptions` is added. The record is changed in place, and if the look-up
            // failed there is nothing to add.
            Object.assign(course, { ...details, ...course, categoryname });
        }
        // Asked again, since the look-up above may have added the options. An entry with the name
        // `a` and the value 4 becomes `{ a: 4 }`.
        if (course.courseformatoptions) {
            this.formatOptions = Object.fromEntries(course.courseformatoptions.map(({ name, value }) => [name, value]));
        }
    }

    /**
     * Does nothing before the first read has found the course. One failing step makes the whole
     * promise reject, so callers that want to read anyway ignore its errors.
     */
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

    protected async onCompletionChange(completion: CompletionChange): Promise<void> {
        // Something else in the course may open or close with it.
        if (completion.valueused !== false) {
            // An undefined `valueused` leads here, too; just an explicit false takes the short way
            // below.
            await ignoreErrors(this.invalidateData());
            await this.showLoadingAndRefresh(true, false);

            return;
        }

        // Sections that are drawn later begin with it.
        this.showTick(completion);
        // Kept in the order of the ticks, so that of two for the same activity the later one wins
        // when they are laid over new sections.
        this.newTicks.push(completion);

        if (this.course) {
            // Happens at once although the new read is delayed, so that whoever reads the sections
            // in between doesn't take the stored ones for current.
            await ignoreErrors(CoreCourse.invalidateSections(this.course.id));
            this.updateCompletionLater(this.course.id);
        }
    }

    /**
     * Changes the module's record in place. An activity that isn't in the sections, or has no
     * completion data, is passed over, and a change that brings no state keeps the old one.
     */
    private showTick({ cmid, state, offline }: CompletionChange): void {
        const module = CoreCourse.getSectionsModules(this.sections).find(({ id }) => id === cmid);
        if (module?.completiondata) {
            module.completiondata.state = state ?? module.completiondata.state;
            module.completiondata.offline = offline;
        }
    }

    /** Formats that show no completion have no use for what happens to it. */
    protected async initListeners(course: CourseAnyRecord): Promise<void> {
        // The page may have been closed during the wait. Listeners added after `ngOnDestroy` would
        // never be turned off.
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

    /**
     * Doesn't reject when the look-up fails: the record at hand simply stays. The new one takes
     * over the old `displayname` if it has none.
     */
    private async updateCourse({ id, displayname }: CourseAnyRecord): Promise<void> {
        const found = await ignoreErrors(CoreCourseHelper.getCourse(id));
        if (found) {
            found.course.displayname ??= displayname;
            this.course = found.course;
        }
    }

    /** Older sites tell the completion apart from the sections. */
    private async loadCompletion(
        course: CourseAnyRecord,
        sections: CourseSectionRecord[],
    ): Promise<Record<number, ActivityCompletionStatus>> {
        // Undefined doesn't count as false here: then the completion is looked for.
        if (course.enablecompletion === false) {
            return {};
        }

        // The first activity stands for all the others. What matters is that the field exists, so
        // a value of 0 counts as well. A course without activities goes on to the separate request
        // below.
        const section = sections.find(({ modules }) => modules.length);
        if (section && 'completion' in section.modules[0]) {
            this.modulesHaveCompletion = true;
            await ignoreErrors(CoreCourseHelper.loadOfflineCompletion(course.id, sections));

            return {};
        }

        // If it fails, the sections are shown without completion rather than not at all.
        return ignoreErrors(CoreCourse.getActivitiesCompletionStatus(course.id), {});
    }

    /**
     * `showLoadingAndRefresh` may get to its end after the page is closed, and Angular throws when
     * changes are detected in a destroyed view.
     */
    private setUpdating(updating: boolean): void {
        this.updatingData = updating;
        if (!this.isDestroyed) {
            this.changeDetector.detectChanges();
        }
    }

    /** Has what was expired on the device again before the user loses the connection. */
    private async updateCompletion(courseId: number): Promise<void> {
        // Runs long after the tick that caused it, so the site is named in the calls instead of
        // taking the current one. Which request brings the completion was found out by
        // `loadCompletion`.
        await Promise.all([
            CoreCourses.getUserCourses(false, this.siteId),
            this.modulesHaveCompletion
                ? CoreCourse.getSections(courseId, false, true, undefined, this.siteId)
                : CoreCourse.getActivitiesCompletionStatus(courseId, this.siteId, undefined, false, false, false),
        ]);
    }
}
