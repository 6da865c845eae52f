/*
 * Shows the front page from what the site lists in its configuration, one section of the site's
 * course, and the forum with announcements. The loader reads the list of items and starts on the
 * forum; its added part reads the section, and waits for the forum only when there may be nothing
 * else to show. Each read hands back a function that puts the result into the fields, and the
 * getters work out from these what stands where. Blocks are looked up apart from this and don't
 * hold up the page.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import type { CoreSite } from '@core/classes/site/site';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreBlockSideBlocksButtonComponent } from '@core/features/block/components/side-blocks-button/side-blocks-button';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import { CoreBlockHelper } from '@core/features/block/services/block-helper';
import { CoreCourseModuleComponent } from '@core/features/course/components/module/module';
import { CoreCourseSectionComponent } from '@core/features/course/components/course-section/course-section';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { whenCourseMayHaveOpened } from '@core/features/course/services/course-helper/closed';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import type { CourseModuleRecord, CourseSectionRecord } from '@core/features/course/services/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CORE_REFRESH_CONTEXT, type RefreshContext } from '@core/utils/refresh-context';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { CoreSiteHome, type FrontPageItemName } from '../../services/sitehome';

/** What opens another page. Announcements are an activity instead. */
const ITEM_LINKS = {
    LIST_OF_COURSE: {
        title: 'core.courses.availablecourses',
        icon: 'fas-graduation-cap',
        open: 'openAvailableCourses',
    },
    LIST_OF_CATEGORIES: { title: 'core.courses.categories', icon: 'fas-folder', open: 'openCourseCategories' },
    ENROLLED_COURSES: { title: 'core.courses.mycourses', icon: 'fas-book-open', open: 'openMyCourses' },
    COURSE_SEARCH_BOX: { title: 'core.courses.searchcourses', icon: 'fas-magnifying-glass', open: 'openSearch' },
} as const;

/** The site's front page: a tab of the home page, and a page of its own inside the other tabs of the main menu. */
@Component({
    selector: 'page-core-sitehome-index',
    imports: [
        CoreBlockSideBlocksButtonComponent,
        CoreCourseModuleComponent,
        CoreCourseSectionComponent,
        CoreLoadedComponent,
        CoreNavBarButtonsComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './index.html',
    providers: [{ provide: CORE_REFRESH_CONTEXT, useExisting: CoreSiteHomeIndexPage }],
})
export class CoreSiteHomeIndexPage implements OnInit, OnDestroy, RefreshContext {
    hasBlocks = false;
    items: FrontPageItemName[] = [];
    /**
     * A starting value, replaced by the site's own in ngOnInit.
     */
    siteHomeId = 1;
    searchEnabled = false;
    /**
     * Undefined until it is read, and also when the site doesn't show the section.
     */
    section?: CourseSectionRecord & { hasContent?: boolean };
    newsForumModule?: CourseModuleRecord;
    /**
     * Set in ngOnInit. The loader's functions rely on it, so they must not run earlier.
     */
    currentSite!: CoreSite;

    /** The home page has a header already. */
    protected readonly hasOwnHeader = !!inject(ActivatedRoute).snapshot.data['hasOwnHeader'];
    /**
     * Typed for all item names, so that NEWS_ITEMS can be looked up as well and gives undefined.
     */
    protected readonly itemLinks: Partial<Record<FrontPageItemName, (typeof ITEM_LINKS)[keyof typeof ITEM_LINKS]>> =
        ITEM_LINKS;
    /**
     * Tied to the account that is current when the page is created.
     */
    protected readonly updateSiteObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.SITE_UPDATED,
        () => (this.searchEnabled = CoreCourses.canSearchCoursesInSite()),
        CoreSites.getCurrentSiteId(),
    );

    // Plug-ins of the site bring theirs some time after the start.
    private readonly blockTypes = CoreBlockDelegate.blocksUpdateObservable.subscribe(() => void this.loadHasBlocks());

    protected readonly loader = new CoreLoader({
        read: async () => {
            const items = await CoreSiteHome.getFrontPageItems(
                this.currentSite.getStoredConfig()?.['frontpageloggedin'],
            );

            // They are behind a button of their own.
            void this.loadHasBlocks();
            // Starts the forum without waiting, so that it can load beside the section. The
            // promise is kept for readSection, which can then wait for this load and needn't ask
            // the site twice.
            this.newsLoad = items.includes('NEWS_ITEMS') ? this.loadNewsForum() : undefined;
            // Takes the error if nobody else waits for the forum. The kept promise still rejects
            // for readSection.
            void ignoreErrors(this.newsLoad);

            return () => (this.items = items);
        },
        forget: () => this.forgetContent(),
    });
    /**
     * Relies on the items and the news load that the loader's own read has left in the fields.
     */
    protected readonly sectionLoader = this.loader.addPart({
        read: () => this.readSection(),
        logView: () => this.logView(),
    });

    /**
     * Set by the loader and emptied by readSection once it has waited for it.
     */
    private newsLoad?: Promise<void>;

    /** The forum with the announcements, unless the section has it already. */
    protected get news(): CourseModuleRecord | undefined {
        const { items, newsForumModule, section } = this;
        // Compared by id, as the section and the forum are read separately and hold different
        // objects. Without content the section's activities don't count.
        const isInSection = !!section?.hasContent && section.modules?.some(({ id }) => id === newsForumModule?.id);

        return items.includes('NEWS_ITEMS') && !isInSection ? newsForumModule : undefined;
    }

    /** What stands above and below the announcements, in the site's order. */
    protected get linksAroundNews(): FrontPageItemName[][] {
        const { items, news } = this;
        // With LIST_OF_COURSE, NEWS_ITEMS and COURSE_SEARCH_BOX the index is 1, which gives the
        // course list above and the search below. If no announcements are shown, the index is 3:
        // both links land in the first list, the second is empty, and the filter drops NEWS_ITEMS
        // because it has no link.
        const index = news ? items.indexOf('NEWS_ITEMS') : items.length;

        return [items.slice(0, index), items.slice(index + 1)].map(part => part.filter(item => this.itemLinks[item]));
    }

    /** Sites list their news also when they have no forum for it. */
    protected get hasContent(): boolean {
        // Any link is content in itself, while NEWS_ITEMS counts only once the forum has been
        // found.
        return !!this.section?.hasContent || this.items.some(item => item !== 'NEWS_ITEMS' || !!this.newsForumModule);
    }

    ngOnInit(): void {
        // Passed as a function, because there is no section yet and each load puts a new object in
        // its place.
        this.loader.followTime(whenCourseMayHaveOpened(() => (this.section ? [this.section] : [])));
        this.searchEnabled = CoreCourses.canSearchCoursesInSite();
        this.currentSite = CoreSites.getRequiredCurrentSite();
        this.siteHomeId = this.currentSite.getSiteHomeId();

        // The page can be opened with an activity to go on to. The page's own data doesn't have to
        // be there for that, only siteHomeId, which is set above.
        const module = CoreNavigator.getRouteObjectParam<CourseModuleRecord>('module');
        if (module) {
            const modParams = CoreNavigator.getRouteObjectParam<Params>('modParams');
            // Complete options win. Bare parameters are wrapped, so that { a: 1 } becomes {
            // params: { a: 1 } }, and with neither it stays undefined.
            const modNavOptions =
                CoreNavigator.getRouteObjectParam<NavigationOptions>('modNavOptions') ??
                (modParams && { params: modParams });

            void CoreCourseHelper.openModule(module, this.siteHomeId, { modNavOptions });
        }
    }

    /**
     * Both listeners would otherwise go on changing a page that is gone.
     */
    ngOnDestroy(): void {
        this.updateSiteObserver.off();
        this.blockTypes.unsubscribe();
    }

    /**
     * Parts inside the page reach this through CORE_REFRESH_CONTEXT, which the decorator ties to
     * this same instance.
     */
    async refreshContext(): Promise<void> {
        await this.loader.refresh(undefined, true);
    }

    /**
     * The names of this method and the three below stand as text in ITEM_LINKS, so a new name has
     * to be changed there too.
     */
    async openSearch(): Promise<void> {
        await CoreNavigator.navigateToSitePath('courses/list', { params: { mode: 'search' } });
    }

    openAvailableCourses(): void {
        void CoreNavigator.navigateToSitePath('courses/list', { params: { mode: 'all' } });
    }

    openMyCourses(): void {
        void CoreNavigator.navigateToSitePath('courses/list', { params: { mode: 'my' } });
    }

    openCourseCategories(): void {
        void CoreNavigator.navigateToSitePath('courses/categories');
    }

    /**
     * Runs with each read by the loader, and again when the known types of blocks change, as that
     * can alter the answer.
     */
    private async loadHasBlocks(): Promise<void> {
        this.hasBlocks = await CoreBlockHelper.hasCourseBlocks(this.siteHomeId);
    }

    private async readSection(): Promise<ShowContent> {
        const config = this.currentSite.getStoredConfig();
        const sections = await CoreCourse.getSections(this.siteHomeId, false, true);
        // A site that told nothing about itself is taken to have the section.
        const isShown = !config || CoreCourse.isSiteHomeSectionShown(this.currentSite);
        // Only the section with number 1 belongs to the front page. Inside the callback, section
        // is that number and not the record.
        const section = isShown ? sections.find(({ section }) => section === 1) : undefined;
        // Prepares the activities for display and tells whether there is anything to show. Without
        // a section the answer is false.
        const { hasContent = false } = section
            ? await CoreCourseHelper.addHandlerDataForModules([section], this.siteHomeId, undefined, undefined, true)
            : {};
        // True only if announcements are all the site lists and the section is empty, so the forum
        // decides whether the page has content. The length is checked because every() also holds
        // for an empty list.
        if (!hasContent && this.items.length && this.items.every(item => item === 'NEWS_ITEMS')) {
            // Only the site can say that there is nothing at all. Another try asks it again.
            const newsLoad = this.newsLoad ?? this.loadNewsForum();
            this.newsLoad = undefined;
            // Trouble that may pass fails this read, so the page doesn't claim to be empty by
            // mistake. Any other error is taken as an answer: there is no forum to show.
            await newsLoad.catch(error => {
                if (isPassingTrouble(error)) {
                    throw error;
                }
            });
        }

        // A new object carries hasContent, and the record from getSections stays as it was. If
        // there is no section, the field is emptied.
        return () => (this.section = section && { ...section, hasContent });
    }

    private async forgetContent(): Promise<void> {
        const { currentSite, siteHomeId } = this;
        // Before the first read there is no section, and then no activities have to be forgotten.
        const modules = this.section?.modules ?? [];

        // The steps run side by side, except for the configuration, where order counts: it is
        // invalidated, fetched and then stored. The reads use getStoredConfig, so without the last
        // step a refresh would show the old items.
        await Promise.all([
            CoreCourse.invalidateSections(siteHomeId),
            currentSite
                .invalidateConfig()
                .then(() => currentSite.getConfig())
                .then(config => currentSite.setConfig(config)),
            CoreCourse.invalidateCourseBlocks(siteHomeId),
            modules.length ? CoreCourseModulePrefetchDelegate.invalidateModules(modules, siteHomeId) : undefined,
        ]);
    }

    private async logView(): Promise<void> {
        // The site may refuse or be out of reach; the event for analytics is sent all the same.
        await ignoreErrors(CoreCourse.logView(this.siteHomeId));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_course_view_course',
            name: this.currentSite.getInfo()?.sitename ?? '',
            data: { id: this.siteHomeId, category: 'course' },
            url: '/?redirect=0',
        });
    }

    /**
     * Rejects if one of its steps fails, and newsForumModule then keeps what it had. Both callers
     * deal with the error in their own way: the loader passes over it, and readSection sorts it by
     * kind.
     */
    private async loadNewsForum(): Promise<void> {
        const forum = await CoreSiteHome.getNewsForum(this.siteHomeId);
        const module = await CoreCourse.getModule(forum.cmid, forum.course);

        // Filled in before the module goes into the field, so that the page doesn't get a forum
        // without its display data.
        module.handlerData = await CoreCourseModuleDelegate.getModuleDataFor(
            module.modname,
            module,
            this.siteHomeId,
            undefined,
            true,
        );
        this.newsForumModule = module;
    }
}
