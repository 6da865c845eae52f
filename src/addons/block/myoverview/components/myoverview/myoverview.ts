import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { invalidateListedCourses } from '@addons/block/recentlyaccessedcourses/classes/invalidate-courses';
import type { PageLoadWatcher } from '@core/classes/page-load-watcher';
import { PageLoadsManager } from '@core/classes/page-loads-manager';
import type { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreSearchFieldNameDirective } from '@core/directives/search-field-name';
import { CoreUpdateNonReactiveAttributesDirective } from '@core/directives/update-non-reactive-attributes';
import { CoreConstants } from '@core/constants';
import { CoreBlockBaseComponent } from '@core/features/block/classes/base-block-component';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import type { CoursePrefetchInfo } from '@core/features/course/services/course-helper/course-downloads';
import { CoreCoursesCourseListItemComponent } from '@core/features/courses/components/course-list-item/course-list-item';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import type { EnrolledCourseRecord, MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { compareTexts, customFilterCoursesHaveMeaningfulChanges, coursesHaveMeaningfulChanges } from './changes';
import {
    type BlockConfig,
    type CustomFilter,
    getCustomFilters,
    getOfferedGroups,
    getOfferedLayouts,
    type Group,
    GROUPS,
} from './options';

const SORT_SETTING = 'AddonBlockMyOverviewSort';
const LAYOUT_SETTING = 'AddonBlockMyOverviewLayout';
const FILTER_SETTING = 'AddonBlockMyOverviewFilter';
const CUSTOM_GROUP = /^custom-(\d+)$/;

type Sort = 'fullname' | 'shortname' | 'lastaccess';

/** The courses that the user is in, by groups, as a list or as cards. */
@Component({
    selector: 'addon-block-myoverview',
    imports: [
        BASIC_PARTS,
        CoreComboboxComponent,
        CoreCoursesCourseListItemComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreUpdateNonReactiveAttributesDirective,
        CoreSearchFieldNameDirective,
        FormsModule,
        IonSearchbar,
        IonSelectOption,
        LIST_PARTS,
    ],
    templateUrl: './myoverview.html',
    styleUrl: './myoverview.scss',
})
export class AddonBlockMyOverviewComponent extends CoreBlockBaseComponent implements OnInit, OnDestroy {
    allCourses: EnrolledCourseRecord[] = [];
    filteredCourses: EnrolledCourseRecord[] = [];
    hasCourses = false;
    filters = {
        enabled: false,
        show: Object.fromEntries(GROUPS.map(group => [group, group !== 'custom'])) as Record<Group, boolean>,
        timeFilterSelected: 'inprogress',
        customFilters: [] as CustomFilter[],
    };
    sort = { selected: 'fullname' as Sort, enabled: false, shortnameEnabled: false };
    layout = 'list';
    isLayoutSwitcherAvailable = false;
    textFilter = '';
    searchEnabled = false;
    downloadCourseEnabled = false;
    downloadCoursesEnabled = false;
    prefetchCoursesData: CoursePrefetchInfo = {
        icon: '',
        statusTranslatable: 'core.loading',
        status: '',
        loading: true,
    };
    isDirty = false;

    protected readonly groups = GROUPS.filter(group => group !== 'custom');
    protected override fetchContentDefaultError = 'Error getting my overview data.';
    protected prefetchIconsInitialized = false;
    protected gradePeriodAfter = 0;
    protected gradePeriodBefore = 0;
    protected currentSite!: CoreSite;
    protected firstLoadWatcher?: PageLoadWatcher;

    private readonly pageLoadsManager = inject(PageLoadsManager, { optional: true });
    private readonly loadsManager = this.pageLoadsManager ?? new PageLoadsManager();
    private readonly listeners: ListenerHandle[] = [];
    private isDestroyed = false;

    /** The words that people read of each name, to search in and sort by. */
    private readonly plainNames = new Map<string, string>();

    /** Counts loads and selections, so that a late answer doesn't undo what came after its question. */
    private lastLoad = 0;
    private lastFilter = 0;

    constructor() {
        super('AddonBlockMyOverviewComponent');
    }

    /** Language key. */
    protected get downloadText(): string {
        const { status, statusTranslatable } = this.prefetchCoursesData;

        return status === CoreConstants.DOWNLOADED && statusTranslatable
            ? statusTranslatable
            : 'addon.block_myoverview.downloadcourses';
    }

    override async ngOnInit(): Promise<void> {
        this.firstLoadWatcher = this.loadsManager.startComponentLoad(this);
        this.currentSite = CoreSites.getRequiredCurrentSite();
        this.updateSwitches();

        const siteId = this.currentSite.getId();
        this.listeners.push(
            CoreEvents.on(CoreEvents.SITE_UPDATED, () => this.updateSwitches(), siteId),
            CoreEvents.on(
                CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
                data => void ignoreErrors(this.refreshCourseList(data)),
                siteId,
            ),
        );

        if (!this.pageLoadsManager) {
            const refreshes = this.loadsManager.onRefreshPage.subscribe(() => {
                this.loader.isWaiting = true;
                void this.loadContent();
            });

            this.listeners.push({ off: () => refreshes.unsubscribe() });
        }

        await Promise.allSettled([
            this.readSetting(SORT_SETTING, value => (this.sort.selected = value as Sort)),
            this.readSetting(LAYOUT_SETTING, value => (this.layout = value)),
            this.readSetting(FILTER_SETTING, value => (this.filters.timeFilterSelected = value)),
        ]);
        await super.ngOnInit();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
    }

    /** Forgets the stored courses. The next load asks the site. */
    override async invalidateContent(): Promise<void> {
        this.isDirty = true;
        await this.invalidateCourses(this.allCourses.map(({ id }) => id));
    }

    async saveFilters(group: string): Promise<void> {
        this.filters.timeFilterSelected = group;
        await this.currentSite.setLocalSiteConfig(FILTER_SETTING, group);
    }

    async selectGroup(group: string): Promise<void> {
        void this.saveFilters(group);
        await this.filterCourses();
    }

    async saveSort(sort: Sort): Promise<void> {
        this.sort.selected = sort;
        await this.currentSite.setLocalSiteConfig(SORT_SETTING, sort);
    }

    async toggleLayout(): Promise<void> {
        this.layout = this.layout === 'card' ? 'list' : 'card';
        await this.currentSite.setLocalSiteConfig(LAYOUT_SETTING, this.layout);
    }

    sortCourses(sort: Sort): void {
        if (!this.sort.enabled) {
            return;
        }
        if (sort !== this.sort.selected) {
            void this.saveSort(sort);
        }

        if (this.sort.selected === 'lastaccess') {
            this.filteredCourses.sort((a, b) => (b.lastaccess ?? 0) - (a.lastaccess ?? 0));
        } else if (this.sort.selected === 'fullname' || this.sort.selected === 'shortname') {
            const { selected } = this.sort;
            const getName = (course: EnrolledCourseRecord): string =>
                this.plainNames.get(course[selected]) ?? course[selected];

            this.filteredCourses.sort((a, b) => compareTexts(getName(a), getName(b)));
        }
    }

    /** Shows the courses of the selected group that match the search. */
    async filterCourses(watcher?: PageLoadWatcher): Promise<void> {
        const filter = ++this.lastFilter;
        const courses = await this.getCoursesOfGroup(watcher);
        await Promise.all(
            courses.flatMap(getNames).map(async name => void this.plainNames.set(name, await getPlainName(name))),
        );
        if (filter !== this.lastFilter) {
            return;
        }

        const words = this.textFilter.trim().toLowerCase().split(/\s+/).filter(Boolean);

        this.filteredCourses = courses.filter(course => {
            const names = getNames(course)
                .map(name => this.plainNames.get(name))
                .join(' ')
                .toLowerCase();

            return words.every(word => names.includes(word));
        });
        this.sortCourses(this.sort.selected);
        this.prefetchIconsInitialized = false;
        // The courses don't wait for their button.
        void ignoreErrors(this.initPrefetchCoursesIcons());
    }

    async prefetchCourses(): Promise<void> {
        const { icon } = this.prefetchCoursesData;

        try {
            await CoreCourseHelper.prefetchCourses(this.filteredCourses as never[], this.prefetchCoursesData);
        } catch (error) {
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.course.errordownloadingcourse', true);
                this.prefetchCoursesData.icon = icon;
            }
        }
    }

    async doRefresh(refresher?: HTMLIonRefresherElement, done?: () => void): Promise<void> {
        if (this.loaded) {
            await ignoreErrors(this.refreshContent());
            await refresher?.complete();
            done?.();
        }
    }

    async browseCourses(): Promise<void> {
        await CoreNavigator.navigateToSitePath('courses/list', { params: { mode: 'all' } });
    }

    protected override async fetchContent(): Promise<void> {
        const watcher = this.firstLoadWatcher ?? this.loadsManager.startComponentLoad(this);
        const config = this.block.configsRecord;

        this.firstLoadWatcher = undefined;
        await Promise.all([this.loadAllCourses(watcher), this.loadGracePeriod(watcher)]);
        this.loadSort();
        this.loadLayouts(config?.['layouts'] && String(config['layouts'].value).split(','));
        await this.loadFilters(config, watcher);
        this.isDirty = false;
    }

    protected async loadAllCourses(watcher: PageLoadWatcher): Promise<void> {
        const load = ++this.lastLoad;
        const courses = await watcher.watchRequest(
            CoreCoursesHelper.getUserCoursesWithOptionsObservable({
                sort: this.sort.selected,
                loadCategoryNames: this.block.configsRecord?.['displaycategories']?.value === '1',
                readingStrategy: this.getReadingStrategy(watcher),
            }),
            coursesHaveMeaningfulChanges,
        );

        if (load === this.lastLoad) {
            this.allCourses = courses;
        }
        this.hasCourses = this.allCourses.length > 0;
    }

    /** For how long before its start and after its end a course counts as under way. */
    protected async loadGracePeriod(watcher: PageLoadWatcher): Promise<void> {
        const config = await ignoreErrors(
            watcher.watchRequest(
                this.currentSite.getConfigObservable(undefined, this.getReadingStrategy(watcher)),
                () => false,
            ),
        );

        this.gradePeriodAfter = parseInt(config?.['coursegraceperiodafter'] ?? '', 10) || 0;
        this.gradePeriodBefore = parseInt(config?.['coursegraceperiodbefore'] ?? '', 10) || 0;
    }

    protected loadSort(): void {
        const course: EnrolledCourseRecord | undefined = this.allCourses[0];

        this.sort.shortnameEnabled =
            !!course?.displayname && !!course.shortname && course.fullname !== course.displayname;
        if (!this.sort.shortnameEnabled && this.sort.selected === 'shortname') {
            void this.saveSort('fullname');
        }
        this.sort.enabled = course?.lastaccess !== undefined;
    }

    protected loadLayouts(layouts?: string[]): void {
        if (!layouts) {
            this.isLayoutSwitcherAvailable = true;

            return;
        }

        const offered = getOfferedLayouts(layouts);
        if (!offered.includes(this.layout)) {
            this.layout = offered[0];
        }
        this.isLayoutSwitcherAvailable = offered.length > 1;
    }

    protected async loadFilters(config: BlockConfig | undefined, watcher: PageLoadWatcher): Promise<void> {
        if (!this.hasCourses) {
            this.filteredCourses = [];

            return;
        }

        const { filters } = this;

        this.textFilter = '';
        filters.show = getOfferedGroups(config, this.allCourses);
        filters.customFilters = filters.show.custom
            ? await Promise.all(
                  getCustomFilters(config).map(async filter => ({ ...filter, name: await getPlainName(filter.name) })),
              )
            : [];
        filters.enabled = GROUPS.some(group => filters.show[group]);
        if (!filters.enabled) {
            filters.show.all = true;
        }
        if (!this.isOffered(filters.timeFilterSelected)) {
            const group = (['all', ...this.groups] as const).find(group => filters.show[group]);

            void this.saveFilters(group ?? 'custom-0');
        }

        await this.filterCourses(watcher);
    }

    protected async refreshCourseList({ action, courseId, state, value }: MyCoursesUpdatedData): Promise<void> {
        const { ACTION_ENROL, ACTION_STATE_CHANGED, ACTION_VIEW } = CoreCoursesProvider;
        const isView = action === ACTION_VIEW && courseId !== CoreSites.getCurrentSiteHomeId();

        if (action !== ACTION_ENROL && action !== ACTION_STATE_CHANGED && !isView) {
            return;
        }

        const course = this.allCourses.find(({ id }) => id === courseId);
        if (action === ACTION_ENROL || !course) {
            await this.refreshContent(true);

            return;
        }

        if (isView) {
            course.lastaccess = CoreTimeUtils.timestamp();
        } else if (state === CoreCoursesProvider.STATE_FAVOURITE) {
            course.isfavourite = !!value;
        } else if (state === CoreCoursesProvider.STATE_HIDDEN) {
            course.hidden = !!value;
        }

        await ignoreErrors(this.invalidateCourseList());
        await this.filterCourses();
    }

    protected invalidateCourseList(): Promise<void> {
        return CoreCourses.invalidateUserCourses();
    }

    protected async invalidateCourses(courseIds: number[]): Promise<void> {
        try {
            await invalidateListedCourses(courseIds, this.invalidateCourseList());
        } finally {
            this.prefetchIconsInitialized = false;
        }
    }

    protected async initPrefetchCoursesIcons(): Promise<void> {
        if (!this.downloadCoursesEnabled || this.prefetchIconsInitialized) {
            return;
        }

        this.prefetchIconsInitialized = true;
        const courses = this.filteredCourses;
        const data = await CoreCourseHelper.initPrefetchCoursesIcons(courses, this.prefetchCoursesData);
        if (courses === this.filteredCourses) {
            this.prefetchCoursesData = data;
        }
    }

    private async getCoursesOfGroup(watcher?: PageLoadWatcher): Promise<EnrolledCourseRecord[]> {
        const group = this.filters.timeFilterSelected;
        const customFilter = this.filters.customFilters[Number(CUSTOM_GROUP.exec(group)?.[1])];

        if (customFilter) {
            const fieldName = String(this.block.configsRecord?.['customfiltergrouping']?.value ?? '');
            const usedWatcher = watcher ?? this.loadsManager.startComponentLoad(this);
            const courses = await usedWatcher.watchRequest(
                CoreCourses.getEnrolledCoursesByCustomFieldObservable(fieldName, customFilter.value, {
                    readingStrategy: this.getReadingStrategy(usedWatcher),
                }),
                customFilterCoursesHaveMeaningfulChanges,
            );
            const ids = new Set(courses.map(({ id }) => id));

            return this.allCourses.filter(({ id }) => ids.has(id));
        }

        return this.allCourses.filter(course => {
            const isPast = () => CoreCoursesHelper.isPastCourse(course, this.gradePeriodAfter);
            const isFuture = () =>
                CoreCoursesHelper.isFutureCourse(course, this.gradePeriodAfter, this.gradePeriodBefore);

            switch (group) {
                case 'allincludinghidden':
                    return true;
                case 'hidden':
                    return !!course.hidden;
                case 'favourite':
                    return !course.hidden && !!course.isfavourite;
                case 'past':
                    return !course.hidden && isPast();
                case 'future':
                    return !course.hidden && isFuture();
                case 'inprogress':
                    return !course.hidden && !isPast() && !isFuture();
                default:
                    return !course.hidden;
            }
        });
    }

    private isOffered(group: string): boolean {
        const position = CUSTOM_GROUP.exec(group)?.[1];

        return position ? Number(position) < this.filters.customFilters.length : !!this.filters.show[group as Group];
    }

    private getReadingStrategy(watcher: PageLoadWatcher): ReadingStrategy | undefined {
        return this.isDirty ? ReadingStrategy.PREFER_NETWORK : watcher.getReadingStrategy();
    }

    private async readSetting(name: string, apply: (value: string) => void): Promise<void> {
        const value = await this.currentSite.getLocalSiteConfig<string>(name, '');
        if (value) {
            apply(value);
        }
    }

    private updateSwitches(): void {
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
        this.downloadCoursesEnabled = !CoreCourses.isDownloadCoursesDisabledInSite();
        this.searchEnabled = !CoreCourses.isSearchCoursesDisabledInSite();
    }
}

function getNames({ fullname, displayname, shortname }: EnrolledCourseRecord): string[] {
    return [fullname, displayname, shortname].filter(name => name !== undefined);
}
