import { Component, type OnDestroy, type OnInit, type QueryList, ViewChildren } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreBlockComponent } from '@core/features/block/components/block/block';
import { CoreBlockSideBlocksButtonComponent } from '@core/features/block/components/side-blocks-button/side-blocks-button';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesDashboard } from '../../services/dashboard';

/** The blocks that the site has put on the user's dashboard: a tab of the home page. */
@Component({
    selector: 'page-core-courses-dashboard',
    imports: [
        CoreBlockComponent,
        CoreBlockSideBlocksButtonComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreNavBarButtonsComponent,
        PAGE_PARTS,
    ],
    templateUrl: './dashboard.html',
})
export class CoreCoursesDashboardPage implements OnInit, OnDestroy {
    @ViewChildren(CoreBlockComponent) blocksComponents?: QueryList<CoreBlockComponent>;

    blocks: Partial<CourseBlock>[] = [];
    hasMainBlocks = false;
    hasSideBlocks = false;
    searchEnabled = false;
    downloadCourseEnabled = false;
    downloadCoursesEnabled = false;
    loaded = false;
    userId = CoreSites.getCurrentSiteUserId();

    protected sideBlocks: CourseBlock[] = [];
    protected readonly updateSiteObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.SITE_UPDATED,
        () => this.readSiteSwitches(),
        CoreSites.getCurrentSiteId(),
    );
    private blockTypes?: Subscription;
    private isDestroyed = false;

    private readonly logView = CoreTime.once(async () => {
        await ignoreErrors(CoreCourses.logView('dashboard'));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_my_view_page',
            name: Translate.instant('core.courses.myorvela'),
            data: { category: 'course', page: 'dashboard' },
            url: '/my/',
        });
    });

    ngOnInit(): void {
        this.readSiteSwitches();
        // Site plug-ins bring their types of blocks some time after the user has signed in.
        this.blockTypes = CoreBlockDelegate.blocksUpdateObservable.subscribe(() => this.findSupportedBlocks());
        void this.loadContent();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.updateSiteObserver.off();
        this.blockTypes?.unsubscribe();
    }

    async refreshDashboard(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(
            Promise.all([
                CoreCoursesDashboard.invalidateDashboardBlocks(),
                ...(this.blocksComponents?.map(block => ignoreErrors(block.invalidate())) ?? []),
            ]),
        );

        try {
            await this.loadContent();
        } finally {
            void refresher?.complete();
        }
    }

    async openSearch(): Promise<void> {
        await CoreNavigator.navigateToSitePath('/courses/list', { params: { mode: 'search' } });
    }

    protected async loadContent(): Promise<void> {
        const isAvailable = await CoreCoursesDashboard.isAvailable();

        if (!isAvailable) {
            this.loadFallbackBlocks();
        } else if (await CoreCoursesDashboard.isDisabled()) {
            this.blocks = [];
        } else {
            this.userId = CoreSites.getCurrentSiteUserId();

            try {
                const { mainBlocks, sideBlocks } = await CoreCoursesDashboard.getDashboardBlocks();
                this.blocks = mainBlocks;
                this.sideBlocks = sideBlocks;
                this.findSupportedBlocks();
            } catch (error) {
                if (!this.isDestroyed) {
                    void CoreDomUtils.showErrorModal(error);
                }
                this.loadFallbackBlocks();
            }
        }

        this.loaded = true;
        this.logView();
    }

    /** What everybody needs, for sites that don't tell their blocks. */
    protected loadFallbackBlocks(): void {
        this.blocks = [
            { name: 'myoverview', visible: true },
            { name: 'timeline', visible: true },
        ];
        this.findSupportedBlocks();
    }

    private findSupportedBlocks(): void {
        this.hasMainBlocks = CoreBlockDelegate.hasSupportedBlock(this.blocks as CourseBlock[]);
        this.hasSideBlocks = CoreBlockDelegate.hasSupportedBlock(this.sideBlocks);
    }

    private readSiteSwitches(): void {
        this.searchEnabled = CoreCourses.canSearchCoursesInSite();
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
        this.downloadCoursesEnabled = !CoreCourses.isDownloadCoursesDisabledInSite();
    }
}
