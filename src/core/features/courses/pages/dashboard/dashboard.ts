/*
 * Loads the blocks of the user's dashboard and splits them into main and side blocks, with a fixed
 * pair of main blocks where the site offers no dashboard or the loader falls back. The loader's
 * reading returns a function that fills the fields, and the getters then tell whether the app
 * supports a block among them. Refreshing forgets both the list of blocks and the data of each
 * block on the page. A listener for site updates keeps the search button's flag current until the
 * page is destroyed.
 */
import { Component, type OnDestroy, type QueryList, ViewChildren } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreBlockComponent } from '@core/features/block/components/block/block';
import { CoreBlockSideBlocksButtonComponent } from '@core/features/block/components/side-blocks-button/side-blocks-button';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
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
        CoreLoadedComponent,
        CoreNavBarButtonsComponent,
        PAGE_PARTS,
    ],
    templateUrl: './dashboard.html',
})
export class CoreCoursesDashboardPage implements OnDestroy {
    /**
     * Undefined until the view has been drawn, which is why the loader's forget allows for it.
     */
    @ViewChildren(CoreBlockComponent) blocksComponents?: QueryList<CoreBlockComponent>;

    blocks: Partial<CourseBlock>[] = [];
    searchEnabled = CoreCourses.canSearchCoursesInSite();
    readonly userId = CoreSites.getCurrentSiteUserId();

    protected readonly loader = new CoreLoader({
        read: async () => {
            // There are three outcomes: no dashboard on the site gives the fixed blocks, a
            // disabled one gives empty lists, and otherwise the site's own blocks are shown.
            if (!(await CoreCoursesDashboard.isAvailable())) {
                return () => this.showFallbackBlocks();
            }

            const isDisabled = await CoreCoursesDashboard.isDisabled();
            // For a disabled dashboard the blocks aren't even requested; the undefined result
            // turns into two empty lists below.
            const lists = isDisabled ? undefined : await CoreCoursesDashboard.getDashboardBlocks();

            return () => {
                this.blocks = lists?.mainBlocks ?? [];
                this.sideBlocks = lists?.sideBlocks ?? [];
            };
        },
        fallBack: () => this.showFallbackBlocks(),
        // With allSettled, one block that fails to forget its data neither stops the others nor
        // makes the whole step fail.
        forget: () =>
            Promise.allSettled([
                CoreCoursesDashboard.invalidateDashboardBlocks(),
                ...(this.blocksComponents?.map(block => block.invalidate()) ?? []),
            ]),
        logView: () => this.logView(),
    });
    protected sideBlocks: CourseBlock[] = [];
    /**
     * Whether courses can be searched may change with the site's settings, so the value read at
     * the start is renewed here.
     */
    protected readonly updateSiteObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.SITE_UPDATED,
        () => (this.searchEnabled = CoreCourses.canSearchCoursesInSite()),
        CoreSites.getCurrentSiteId(),
    );

    // Plug-ins of the site bring their types of blocks some time after the user has signed in.

    protected get hasMainBlocks(): boolean {
        // As a getter this is asked again whenever the view is checked, so a type of block that is
        // registered late still counts without a new reading.
        return CoreBlockDelegate.hasSupportedBlock(this.blocks);
    }

    protected get hasSideBlocks(): boolean {
        return CoreBlockDelegate.hasSupportedBlock(this.sideBlocks);
    }

    ngOnDestroy(): void {
        this.updateSiteObserver.off();
    }

    async openSearch(): Promise<void> {
        // The list page is opened in its search mode through a parameter, so there is no separate
        // route for searching.
        await CoreNavigator.navigateToSitePath('/courses/list', { params: { mode: 'search' } });
    }

    /** What everybody needs, for sites that don't tell their blocks. */
    private showFallbackBlocks(): void {
        // Only the main blocks are replaced here; the side blocks stay as they were.
        this.blocks = [
            { name: 'myoverview', visible: true },
            { name: 'timeline', visible: true },
        ];
    }

    private async logView(): Promise<void> {
        // The site is told first, and a failure there is ignored so that the analytics event still
        // goes out.
        await ignoreErrors(CoreCourses.logView('dashboard'));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_my_view_page',
            name: Translate.instant('core.courses.myorvela'),
            data: { category: 'course', page: 'dashboard' },
            url: '/my/',
        });
    }
}
