/*
 * Finds the course overview block among the blocks that the site gives and keeps it for display,
 * with the side blocks of the same page. The loader drives this: it reads the blocks, falls back
 * to a plain overview block, and invalidates or logs through the callbacks given to it. Reading
 * returns a function that sets the fields, so they change when the loader runs it and not during
 * the requests. Which page the blocks come from depends on the site's version, and reading and
 * invalidating have to agree on it.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { PageLoadsManager } from '@core/classes/page-loads-manager';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreBlockComponent } from '@core/features/block/components/block/block';
import { CoreBlockSideBlocksButtonComponent } from '@core/features/block/components/side-blocks-button/side-blocks-button';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesDashboard, CoreCoursesDashboardProvider } from '../../services/dashboard';

/** The user's courses, as the site's overview block shows them: a tab of the main menu. */
@Component({
    selector: 'page-core-courses-my',
    imports: [
        CoreBlockComponent,
        CoreBlockSideBlocksButtonComponent,
        CoreLoadedComponent,
        CoreLoginSiteNameComponent,
        CoreMainMenuUserButtonComponent,
        PAGE_PARTS,
    ],
    templateUrl: './my.html',
    providers: [PageLoadsManager],
})
export class CoreCoursesMyPage implements OnInit, OnDestroy {
    @ViewChild(CoreBlockComponent) block?: CoreBlockComponent;

    siteName = '';
    readonly myPageCourses = CoreCoursesDashboardProvider.MY_PAGE_COURSES;
    readonly userId = CoreSites.getCurrentSiteUserId();
    loadedBlock?: Partial<CourseBlock>;

    private sideBlocks: CourseBlock[] = [];

    protected readonly loader = new CoreLoader({
        read: () => this.readBlocks(),
        fallBack: () => this.showFallbackBlock(),
        // allSettled lets either part fail without stopping the other or the refresh; the block is
        // undefined until the view has one.
        forget: () =>
            Promise.allSettled([
                CoreCoursesDashboard.invalidateDashboardBlocks(this.getPageOfBlocks()),
                this.block?.invalidate(),
            ]),
        logView: () => this.logView(),
    });

    /**
     * Has to stay above refreshes, whose initializer already uses it.
     */
    private readonly loadsManager = inject(PageLoadsManager);
    private readonly refreshes = this.loadsManager.onRefreshPage.subscribe(() => void this.loader.load());
    private readonly updateSiteObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.SITE_UPDATED,
        () => void this.loadSiteName(),
        CoreSites.getCurrentSiteId(),
    );

    /** Plug-ins of the site bring their types some time after the user has signed in. */
    protected get hasSideBlocks(): boolean {
        // Worked out at each access instead of once after loading, as the answer can change while
        // sideBlocks stays the same.
        return CoreBlockDelegate.hasSupportedBlock(this.sideBlocks);
    }

    ngOnInit(): void {
        new CoreMainMenuDeepLinkManager().treatLink();
        void this.loadSiteName();
    }

    ngOnDestroy(): void {
        this.updateSiteObserver.off();
        this.refreshes.unsubscribe();
    }

    /** Resolves once the first load is over. */
    async ready(): Promise<void> {
        await this.loader.begin();
    }

    private async loadSiteName(): Promise<void> {
        // Without a current site the name becomes empty.
        this.siteName = (await CoreSites.getCurrentSite()?.getSiteName()) ?? '';
    }

    private async readBlocks(): Promise<ShowContent> {
        const watcher = this.loadsManager.startPageLoad(this, !this.loader.isLoaded);
        // Comes first: without a dashboard a plain block is shown, and whether the courses are
        // disabled isn't asked.
        if (!(await CoreCoursesDashboard.isAvailable())) {
            return () => this.showFallbackBlock();
        }
        if (await CoreCourses.isMyCoursesDisabled()) {
            // Clears the block instead of falling back, since the site has turned these courses
            // off.
            return () => (this.loadedBlock = undefined);
        }

        const myPage = this.getPageOfBlocks();
        const { mainBlocks, sideBlocks } = await watcher.watchRequest(
            CoreCoursesDashboard.getDashboardBlocksObservable({
                myPage,
                readingStrategy: watcher.getReadingStrategy(),
            }),
        );

        return () => {
            // Main blocks come first, so one of them wins if the side has an overview block too.
            this.loadedBlock = [...mainBlocks, ...sideBlocks].find(({ name }) => name === 'myoverview');
            this.sideBlocks = myPage ? sideBlocks : [];
            // On older sites the dashboard may lack the block, and a plain one takes its place;
            // from 4.0 on it stays undefined.
            if (!this.loadedBlock && !myPage) {
                this.showFallbackBlock();
            }
        };
    }

    private showFallbackBlock(): void {
        this.loadedBlock = { name: 'myoverview', visible: true };
    }

    /** Older sites have the block on the dashboard. */
    private getPageOfBlocks(): string | undefined {
        // Undefined stands for the dashboard: a 3.11 site gets that, a 4.0 site the page of
        // courses.
        return CoreSites.getRequiredCurrentSite().isVersionGreaterEqualThan('4.0') ? this.myPageCourses : undefined;
    }

    private async logView(): Promise<void> {
        // Waits for the site's own log first, but a failure there is ignored and the analytics
        // event still goes out.
        await ignoreErrors(CoreCourses.logView('my'));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_my_view_page',
            name: Translate.instant('core.courses.mycourses'),
            data: { category: 'course', page: 'my' },
            url: '/my/courses.php',
        });
    }
}
