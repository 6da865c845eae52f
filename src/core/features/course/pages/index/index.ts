import { ChangeDetectorRef, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreTabsOutletComponent, type RoutedTabItem } from '@core/components/tabs-outlet/tabs-outlet';
import { CoreCollapsibleHeaderDirective } from '@core/directives/collapsible-header';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { CorePath } from '@core/singletons/path';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { CorePromisedValue } from '@core/utils/promised-value';
import { getCourseOfRoute, readForPage } from '../../classes/route-records';
import { CoreCourseCoverComponent } from '../../components/course-cover/course-cover';
import { CoreCourseProgressComponent } from '../../components/course-progress/course-progress';
import { CONTENTS_PAGE_NAME } from '../../constants';
import { CoreCourse } from '../../services/course';
import { CoreCourseOffline } from '../../services/course-offline';
import { CoreCourseHelper } from '../../services/course-helper';
import { getCourseProgress } from '../../services/course-helper/progress';
import { CoreCourseOptionsDelegate } from '../../services/course-options-delegate';
import { CoreCourseFormatDelegate } from '../../services/format-delegate';
import { CoreCourseSyncProvider } from '../../services/sync';
import {
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type CourseAnyRecord,
    type CourseModuleRecord,
    type CourseSectionRecord,
} from '../../services/types';

interface CourseTab extends RoutedTabItem {
    /** Of its handler; the contents have none. */
    name?: string;
    pageParams: Params;
}

/** The page that a course opens in: its contents, and what features have beside them. */
@Component({
    selector: 'core-course-index-page',
    imports: [
        CoreCollapsibleHeaderDirective,
        CoreCourseCoverComponent,
        CoreCourseProgressComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreTabsOutletComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class CoreCourseIndexPage implements OnInit, OnDestroy {
    @ViewChild(CoreTabsOutletComponent) protected set tabsComponent(bar: CoreTabsOutletComponent | undefined) {
        if (this.tabsBar.isSettled()) {
            this.tabsBar = new CorePromisedValue();
        }
        if (bar) {
            this.tabsBar.resolve(bar);
        }
    }

    title = '';
    course?: CourseAnyRecord;
    tabs: CourseTab[] = [];
    loaded = false;
    progress?: number;
    fullScreenEnabled = false;

    protected currentPagePath = '';
    /** The tab that the course was opened for. */
    protected firstTabName?: string;
    protected firstTabIndex = 0;
    protected module?: CourseModuleRecord;
    protected modNavOptions?: NavigationOptions;
    protected openModule = true;
    protected isGuest?: boolean;

    protected readonly loader: CoreLoader = new CoreLoader({
        read: async () => {
            const course = await readForPage(this.loader, this.route, () => this.readCourse());
            const isGuest = this.isGuest ?? (await this.usesGuestAccess(course.id));

            return () => {
                this.course = course;
                this.isGuest = isGuest;
                Object.assign(this.contentsTab.pageParams, { course, isGuest });
                void this.showTabs(course);
            };
        },
        errorText: 'core.course.couldnotloadsectioncontent',
    });

    /** Missing until they have been read. */
    protected sections?: CourseSectionRecord[];
    protected readonly contentsTab: CourseTab = { page: CONTENTS_PAGE_NAME, title: 'core.course', pageParams: {} };
    /** On a fast device the tabs are known before there is a bar. */
    private tabsBar = new CorePromisedValue<CoreTabsOutletComponent>();
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly route = inject(ActivatedRoute);
    private handlersLoad: Promise<void> = Promise.resolve();
    private readonly depthPath = CoreNavigator.getRouteFullPath(this.route.snapshot).replace(/(\/deep)+/, '');
    private readonly listeners: ListenerHandle[] = [
        CoreEvents.on(CoreEvents.SELECT_COURSE_TAB, data => void this.selectTab(data)),
        CoreEvents.on(CoreEvents.MANUAL_COMPLETION_CHANGED, data => this.completionChanged(data)),
        CoreEvents.on(CoreEvents.COMPLETION_MODULE_VIEWED, ({ courseId }) => void this.countAnew(courseId)),
        // What was ticked off without a connection.
        CoreEvents.on(
            CoreCourseSyncProvider.AUTO_SYNCED,
            ({ courseId }) => void this.countAnew(courseId),
            CoreSites.getCurrentSiteId(),
        ),
        CoreEvents.on<string, MyCoursesUpdatedData>(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            data => this.coursesUpdated(data),
            CoreSites.getCurrentSiteId(),
        ),
        CoreEvents.on(CoreEvents.FULL_SCREEN_CHANGED, ({ enabled }) => (this.fullScreenEnabled = enabled)),
        CoreEvents.onMultiple(
            [CoreEvents.SITE_PLUGINS_LOADED, CoreEvents.SITE_PLUGINS_COURSE_RESTRICT_UPDATED],
            () => void this.updateTabs(),
        ),
    ];
    // Without a connection, some tabs couldn't tell whether the course has them.
    private readonly connectionChanges = CoreNetwork.onChange().subscribe(() =>
        NgZone.run(() => void this.updateTabs()),
    );

    async ngOnInit(): Promise<void> {
        CoreNavigator.increaseRouteDepth(this.depthPath);

        // Each can be read only once.
        const selectedTab = CoreNavigator.getRouteParam('selectedTab');
        const module = CoreNavigator.getRouteObjectParam<CourseModuleRecord>('module');
        this.isGuest = CoreNavigator.getRouteBooleanParam('isGuest');
        const modNavOptions = CoreNavigator.getRouteObjectParam<NavigationOptions>('modNavOptions');
        const modParams = CoreNavigator.getRouteObjectParam<Params>('modParams');
        const sectionId = CoreNavigator.getRouteNumberParam('sectionId');
        const sectionNumber = CoreNavigator.getRouteNumberParam('sectionNumber');
        this.openModule = CoreNavigator.getRouteBooleanParam('openModule') ?? true;

        this.firstTabName = selectedTab;
        this.module = module;
        this.modNavOptions = modNavOptions ?? (modParams && { params: modParams });
        this.currentPagePath = CoreNavigator.getRouteFullPath(this.route.snapshot);
        this.contentsTab.page = CorePath.concatenatePaths(this.currentPagePath, CONTENTS_PAGE_NAME);
        this.contentsTab.pageParams = {
            sectionId: sectionId ?? (module && !sectionNumber ? module.section : undefined),
            sectionNumber,
            moduleId: module?.id,
        };
        await this.loader.begin();
    }

    ngOnDestroy(): void {
        this.connectionChanges.unsubscribe();
        CoreNavigator.decreaseRouteDepth(this.depthPath);
        this.listeners.forEach(listener => listener.off());
    }

    /** Opens the activity that the course was opened for, once there is something behind it. */
    tabSelected(): void {
        if (!this.module || !this.course || !this.openModule) {
            return;
        }

        void CoreCourseHelper.openModule(this.module, this.course.id, {
            sectionId: this.contentsTab.pageParams['sectionId'],
            modNavOptions: this.modNavOptions,
        });
        this.module = undefined;
    }

    /** The contents have been read again, for example after pulling down. A teacher may have renamed the course. */
    contentsRead({ displayname, fullname, shortname }: CourseAnyRecord, sections: CourseSectionRecord[]): void {
        if (this.course) {
            Object.assign(this.course, { displayname, fullname, shortname });
            this.title = CoreCourseFormatDelegate.getCourseTitle(this.course, sections);
        }
    }

    openCourseSummary(): void {
        if (this.course) {
            CoreCourseHelper.openCourseSummary(this.course);
        }
    }

    /** Who has enrolled beside the course sees it as a member at once. */
    private coursesUpdated({ action, courseId }: MyCoursesUpdatedData): void {
        if (action === CoreCoursesProvider.ACTION_ENROL && courseId === this.course?.id) {
            this.isGuest = undefined;
            void this.loader.refresh();
        }
    }

    /** After an enrolment the route still holds the guest's record of the course, which has no progress. */
    private async readCourse(): Promise<CourseAnyRecord> {
        return this.course
            ? (await CoreCourseHelper.getCourse(this.course.id)).course
            : getCourseOfRoute({ route: this.route });
    }

    private async showTabs(course: CourseAnyRecord): Promise<void> {
        this.tabs = [this.contentsTab];

        void this.loadBasicInfo(course);
        if (CoreNavigator.getCurrentPath().startsWith(`${this.currentPagePath}/siteplugins/`)) {
            await untilSitePluginsLoaded();
        }
        this.handlersLoad = ignoreErrors(this.loadCourseHandlers(course));
        if (this.firstTabName || this.isInOtherTab()) {
            // The bar has to know the tab that it opens first, or that was open when the browser reloaded the page. Otherwise the
            // contents would open before it, and be one step of the way back.
            await this.handlersLoad;
        }
        this.loaded = true;
    }

    /** Plug-ins of the site can come later than the course. */
    private async updateTabs(): Promise<void> {
        await this.handlersLoad;
        if (this.course) {
            this.handlersLoad = ignoreErrors(this.loadCourseHandlers(this.course));
        }
    }

    /** Members are known from the list on the device, so that their courses open at once on any network. */
    private async usesGuestAccess(courseId: number): Promise<boolean> {
        return (
            !(await promiseWorks(CoreCourses.getUserCourse(courseId, true))) &&
            (await CoreCourseHelper.courseUsesGuestAccessInfo(courseId)).guestAccess
        );
    }

    private isInOtherTab(): boolean {
        const path = CoreNavigator.getCurrentPath();

        return path.startsWith(`${this.currentPagePath}/`) && path !== this.contentsTab.page;
    }

    private async loadCourseHandlers(course: CourseAnyRecord): Promise<void> {
        // Where the app opens with a course, it doesn't know yet what the site has.
        await CoreCourseOptionsDelegate.handlersInitPromise;
        const handlers = await CoreCourseOptionsDelegate.getHandlersToDisplay(course, false, this.isGuest);
        const tabs = handlers.map(
            ({ name, data }) =>
                this.tabs.find(tab => tab.name === name) ?? {
                    ...data,
                    name,
                    page: CorePath.concatenatePaths(this.currentPagePath, data.page),
                    pageParams: data.pageParams ?? {},
                },
        );

        this.tabs = [this.contentsTab, ...tabs];
        this.firstTabIndex = Math.max(
            0,
            this.tabs.findIndex(({ name }) => name && name === this.firstTabName),
        );
    }

    private async loadBasicInfo(course: CourseAnyRecord): Promise<void> {
        this.title = CoreCourseFormatDelegate.getCourseTitle(course);
        this.progress = getCourseProgress(course);
        void this.checkProgress(course);

        this.sections = await ignoreErrors(CoreCourse.getSections(course.id, false, true));
        this.title = CoreCourseFormatDelegate.getCourseTitle(course, this.sections ?? []);
    }

    private async selectTab({ name, sectionId, sectionNumber }: CoreEventsData['select_course_tab']): Promise<void> {
        // Each tab of the main menu can have a course open.
        if (!CoreNavigator.isRouteActive(this.route)) {
            return;
        }

        const bar = await this.tabsBar;
        // The first tab would call the user back while it is on its way. Then the bar has to know the new tabs.
        await bar.ready();
        this.changeDetector.detectChanges();
        if (name) {
            const index = this.tabs.findIndex(tab => tab.name === name);
            if (index >= 0) {
                void bar.selectByIndex(index);
            }

            return;
        }

        const { pageParams } = this.contentsTab;
        pageParams['sectionId'] = sectionId || pageParams['sectionId'];
        pageParams['sectionNumber'] = sectionNumber || pageParams['sectionNumber'];
        void bar.selectByIndex(0);
    }

    /** Only the site knows what a visit has completed, and what a tick has opened or closed. */
    private async countAnew(courseId?: number): Promise<void> {
        if (this.course && courseId === this.course.id) {
            await ignoreErrors(CoreCourses.invalidateUserCourses());
            await this.readProgress(this.course);
        }
    }

    /** Where the browser has loaded the page anew, the record is as old as the visit. */
    private async checkProgress(course: CourseAnyRecord): Promise<void> {
        // The site doesn't count what it hasn't got yet.
        const waiting = await ignoreErrors(CoreCourseOffline.getCourseManualCompletions(course.id), []);
        if (!waiting.length) {
            await this.readProgress(course);
        }
    }

    private async readProgress(course: CourseAnyRecord): Promise<void> {
        const before = course.progress;
        const read = typeof before === 'number' && (await ignoreErrors(CoreCourses.getUserCourse(course.id)));
        // The user may have ticked off something meanwhile.
        if (read && course.progress === before) {
            course.progress = read.progress;
            this.progress = getCourseProgress(course);
        }
    }

    /** The site counts anew only when the course is read again, and not what it hasn't got yet. */
    private completionChanged({ completion }: CoreEventsData['manual_completion_changed']): void {
        if (completion.valueused !== false && !completion.offline) {
            void this.countAnew(completion.courseId);

            return;
        }

        const progress = this.course?.progress;
        if (!this.course || !this.sections || completion.courseId !== this.course.id || typeof progress !== 'number') {
            return;
        }

        const tracked = CoreCourse.getSectionsModules(this.sections).filter(
            ({ completion: tracking = 0 }) => tracking > CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_NONE,
        );
        const step = 100 / (tracked.length || 1);

        this.course.progress =
            completion.state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE
                ? Math.min(100, progress + step)
                : Math.max(0, progress - step);
        this.progress = getCourseProgress(this.course);
    }
}
