import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { PageLoadsManager } from '@core/classes/page-loads-manager';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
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
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { CorePromisedValue } from '@core/utils/promised-value';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesDashboard, CoreCoursesDashboardProvider } from '../../services/dashboard';

/** The user's courses, as the site's overview block shows them: a tab of the main menu. */
@Component({
    selector: 'page-core-courses-my',
    imports: [
        CoreBlockComponent,
        CoreBlockSideBlocksButtonComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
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
    downloadCoursesEnabled = false;
    loaded = false;
    readonly myPageCourses = CoreCoursesDashboardProvider.MY_PAGE_COURSES;
    hasSideBlocks = false;
    loadedBlock?: Partial<CourseBlock>;
    readonly userId = CoreSites.getCurrentSiteUserId();

    private readonly loadsManager = inject(PageLoadsManager);
    private readonly refreshes = this.loadsManager.onRefreshPage.subscribe(() => {
        this.loaded = false;
        void this.loadContent();
    });
    private isDestroyed = false;
    private readonly onReady = new CorePromisedValue<void>();
    private readonly updateSiteObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.SITE_UPDATED,
        () => {
            this.downloadCoursesEnabled = !CoreCourses.isDownloadCoursesDisabledInSite();
            void this.loadSiteName();
        },
        CoreSites.getCurrentSiteId(),
    );

    private readonly logView = CoreTime.once(async () => {
        await ignoreErrors(CoreCourses.logView('my'));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_my_view_page',
            name: Translate.instant('core.courses.mycourses'),
            data: { category: 'course', page: 'my' },
            url: '/my/courses.php',
        });
    });

    async ngOnInit(): Promise<void> {
        this.downloadCoursesEnabled = !CoreCourses.isDownloadCoursesDisabledInSite();
        new CoreMainMenuDeepLinkManager().treatLink();

        await this.loadSiteName();
        void this.loadContent(true);
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.updateSiteObserver.off();
        this.refreshes.unsubscribe();
    }

    /** Resolves once the first load is over. */
    async ready(): Promise<void> {
        await this.onReady;
    }

    async refresh(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(
            Promise.all([
                CoreCoursesDashboard.invalidateDashboardBlocks(this.getPageOfBlocks()),
                // Asked now: the block may have come some time after the page.
                this.block && ignoreErrors(this.block.invalidate()),
            ]),
        );

        void this.loadContent().finally(() => refresher?.complete());
    }

    protected async loadSiteName(): Promise<void> {
        this.siteName = (await CoreSites.getCurrentSite()?.getSiteName()) ?? '';
    }

    protected async loadContent(firstLoad = false): Promise<void> {
        const watcher = this.loadsManager.startPageLoad(this, firstLoad);

        if (!(await CoreCoursesDashboard.isAvailable())) {
            this.loadFallbackBlock();
        } else if (await CoreCourses.isMyCoursesDisabled()) {
            this.loadedBlock = undefined;
        } else {
            const myPage = this.getPageOfBlocks();

            try {
                const { mainBlocks, sideBlocks } = await watcher.watchRequest(
                    CoreCoursesDashboard.getDashboardBlocksObservable({
                        myPage,
                        readingStrategy: watcher.getReadingStrategy(),
                    }),
                );

                this.loadedBlock = [...mainBlocks, ...sideBlocks].find(({ name }) => name === 'myoverview');
                this.hasSideBlocks = !!myPage && CoreBlockDelegate.hasSupportedBlock(sideBlocks);
                if (!this.loadedBlock && !myPage) {
                    this.loadFallbackBlock();
                }
            } catch (error) {
                if (!this.isDestroyed) {
                    void CoreDomUtils.showErrorModal(error);
                }
                this.loadFallbackBlock();
            }
        }

        this.loaded = true;
        this.onReady.resolve();
        this.logView();
    }

    protected loadFallbackBlock(): void {
        this.loadedBlock = { name: 'myoverview', visible: true };
    }

    /** Older sites have the block on the dashboard. */
    private getPageOfBlocks(): string | undefined {
        return CoreSites.getRequiredCurrentSite().isVersionGreaterEqualThan('4.0') ? this.myPageCourses : undefined;
    }
}
