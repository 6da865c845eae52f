/*
 * Shows the user's courses by group, searched and sorted, and can download those shown. The stored
 * sorting, layout and group are read first; fetchContent then gathers courses, grace period,
 * filters and group, and returns a function that shows them together. filterCourses derives the
 * visible list from this state, so it has to run after each change to it. Stars, hiding and visits
 * alter the loaded courses in place, and the first two are repeated on a list that arrives later.
 * Refreshing sets isDirty, which sends readings to the network until a load has been shown.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { invalidateListedCourses } from '@addons/block/recentlyaccessedcourses/classes/invalidate-courses';
import type { ShowContent } from '@core/classes/loader/loader';
import type { PageLoadWatcher } from '@core/classes/page-load-watcher';
import { PageLoadsManager } from '@core/classes/page-loads-manager';
import type { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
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
    getCoursesOfGroup,
    getCustomFilters,
    getOfferedGroups,
    getOfferedLayouts,
    type GracePeriod,
    type Group,
    GROUPS,
} from './options';

/**
 * Names under which the choices are kept in the site's local settings. Under a new name the
 * earlier choices would not be found.
 */
const SORT_SETTING = 'AddonBlockMyOverviewSort';
const LAYOUT_SETTING = 'AddonBlockMyOverviewLayout';
const FILTER_SETTING = 'AddonBlockMyOverviewFilter';
/**
 * The number is a position in customFilters: custom-0 is the first.
 */
const CUSTOM_GROUP = /^custom-(\d+)$/;

type Sort = 'fullname' | 'shortname' | 'lastaccess';

interface Choice {
    group: string;
}

interface CourseGroup {
    name: string;
    /**
     * Missing for the app's own groups, whose members are worked out from the courses themselves.
     */
    ids?: Set<number>;
}

interface Filters {
    /**
     * Whether at least one group is offered. If not, show.all is still true, so that there is
     * something to show.
     */
    enabled: boolean;
    show: Record<Group, boolean>;
    customFilters: CustomFilter[];
}

/** The courses that the user is in, by groups, as a list or as cards. */
@Component({
    selector: 'addon-block-myoverview',
    imports: [
        BASIC_PARTS,
        CoreComboboxComponent,
        CoreCoursesCourseListItemComponent,
        CoreEmptyBoxComponent,
        CoreLoadedComponent,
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
export class AddonBlockMyOverviewComponent extends CoreBlockBaseComponent<Choice> implements OnInit, OnDestroy {
    allCourses: EnrolledCourseRecord[] = [];
    /**
     * A new array with each filtering, sorted in place afterwards. Code that waits compares the
     * array itself to learn whether other courses are shown by now.
     */
    filteredCourses: EnrolledCourseRecord[] = [];
    filters: Filters = {
        enabled: false,
        show: Object.fromEntries(GROUPS.map(group => [group, group !== 'custom'])) as Record<Group, boolean>,
        customFilters: [],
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
    /**
     * True from the moment the stored data is dropped until a load has been shown.
     */
    isDirty = false;

    /**
     * The site's own groups are listed one by one in filters.customFilters, so 'custom' is no
     * group to choose by itself.
     */
    protected readonly groups = GROUPS.filter(group => group !== 'custom');
    /**
     * Whether the button's status has been asked for since the shown courses last changed or were
     * invalidated.
     */
    protected prefetchIconsInitialized = false;
    protected gracePeriod: GracePeriod = { before: 0, after: 0 };
    /**
     * Set in ngOnInit. The methods that read or save settings can't run before that.
     */
    protected currentSite!: CoreSite;
    /**
     * Started in ngOnInit and used up by the first fetchContent; later loads start their own.
     */
    protected firstLoadWatcher?: PageLoadWatcher;

    private readonly pageLoadsManager = inject(PageLoadsManager, { optional: true });
    /**
     * Shares the page's manager if there is one, so that its loads are handled together with those
     * of the page.
     */
    private readonly loadsManager = this.pageLoadsManager ?? new PageLoadsManager();
    private readonly listeners: ListenerHandle[] = [];
    private isDestroyed = false;

    /** The button tells how far it is, whatever is shown meanwhile. */
    private isDownloading = false;

    /** The words that people read of each name, to search in and sort by. */
    private readonly plainNames = new Map<string, string>();

    /** The group that is shown, with the ids of its courses if only the site knows them. */
    private group: CourseGroup = { name: 'inprogress' };

    /** What the user has starred or hidden since the list was last read anew: the answer, and what is stored, may not know of it. */
    private newChanges: MyCoursesUpdatedData[] = [];

    constructor() {
        super('AddonBlockMyOverviewComponent');
        // Applies if no group is stored, and has to match the initial value of group.
        this.loader.choice = { group: 'inprogress' };
    }

    get hasCourses(): boolean {
        return this.allCourses.length > 0;
    }

    /** Language key. */
    protected get downloadText(): string {
        const { status, statusTranslatable } = this.prefetchCoursesData;

        return status === CoreConstants.DOWNLOADED && statusTranslatable
            ? statusTranslatable
            : 'addon.block_myoverview.downloadcourses';
    }

    override async ngOnInit(): Promise<void> {
        // Started ahead of the settings, so that reading them already belongs to the first load.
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

        // The manager made above is known to this component alone, so its refreshes have to be
        // answered here.
        if (!this.pageLoadsManager) {
            const refreshes = this.loadsManager.onRefreshPage.subscribe(() => {
                this.loader.isWaiting = true;
                void this.loadContent();
            });

            this.listeners.push({ off: () => refreshes.unsubscribe() });
        }

        // A setting that can't be read leaves its default and doesn't stop the others. All three
        // are awaited before the base class starts, because the sorting and the group go into the
        // first requests.
        await Promise.allSettled([
            this.readSetting(SORT_SETTING, value => (this.sort.selected = value as Sort)),
            this.readSetting(LAYOUT_SETTING, value => (this.layout = value)),
            this.readSetting(FILTER_SETTING, group => (this.loader.choice = { group })),
        ]);
        await super.ngOnInit();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
    }

    /** Forgets the stored courses. The next load asks the site. */
    override async invalidateContent(): Promise<void> {
        // Set before the waiting, so that a load that starts meanwhile prefers the network as
        // well.
        this.isDirty = true;
        await this.invalidateCourses(this.allCourses.map(({ id }) => id));
    }

    async selectGroup(group: string): Promise<void> {
        // The group and the list change inside the returned function, so a choice that a later one
        // has overtaken leaves both alone.
        const isShown = await this.loader.choose({ group }, async () => {
            const read = await this.readGroup(group, this.filters, this.loadsManager.startComponentLoad(this));

            return () => {
                this.group = read;
                this.filterCourses();
            };
        });
        // A group that was never shown isn't stored either.
        if (isShown) {
            await this.currentSite.setLocalSiteConfig(FILTER_SETTING, group);
        }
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
        // Without the last access of the courses there is no sorting, and they stay in the order
        // they were read in.
        if (!this.sort.enabled) {
            return;
        }
        // Callers that only want to sort again pass the selected value, which saves nothing.
        if (sort !== this.sort.selected) {
            void this.saveSort(sort);
        }

        if (this.sort.selected === 'lastaccess') {
            // Latest visit first; a course never visited counts as 0 and goes to the end.
            this.filteredCourses.sort((a, b) => (b.lastaccess ?? 0) - (a.lastaccess ?? 0));
        } else if (this.sort.selected === 'fullname' || this.sort.selected === 'shortname') {
            const { selected } = this.sort;
            // Falls back to the raw name if no plain one has been worked out.
            const getName = (course: EnrolledCourseRecord): string =>
                this.plainNames.get(course[selected]) ?? course[selected];

            this.filteredCourses.sort((a, b) => compareTexts(getName(a), getName(b)));
        }
    }

    /** Shows the courses of the group that match the search. */
    filterCourses(): void {
        const { name, ids } = this.group;
        // Ids from the site decide if there are any. Otherwise the group's name does, together
        // with the dates and the grace period.
        const courses = ids
            ? this.allCourses.filter(({ id }) => ids.has(id))
            : getCoursesOfGroup(name, this.allCourses, this.gracePeriod);
        // " Bio  2 " becomes "bio" and "2". Blank text leaves no words, and then each course
        // matches.
        const words = this.textFilter.trim().toLowerCase().split(/\s+/).filter(Boolean);

        this.filteredCourses = courses.filter(course => {
            const names = getNames(course)
                .map(name => this.plainNames.get(name))
                .join(' ')
                .toLowerCase();

            // Each word may be found in a different name and in any order, so "2 bio" finds
            // "Biology 2" too.
            return words.every(word => names.includes(word));
        });
        this.sortCourses(this.sort.selected);
        // The status belongs to the courses shown before. Without this reset the next line would
        // ask for nothing.
        this.prefetchIconsInitialized = false;
        // The courses don't wait for their button.
        void ignoreErrors(this.initPrefetchCoursesIcons());
    }

    async prefetchCourses(): Promise<void> {
        // Kept because another group or search may replace the list while the download runs.
        const courses = this.filteredCourses;
        const { icon } = this.prefetchCoursesData;

        this.isDownloading = true;
        try {
            await CoreCourseHelper.prefetchCourses(courses as never[], this.prefetchCoursesData);
        } catch (error) {
            // After the component is gone, neither the message nor the icon has a place.
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.course.errordownloadingcourse', true);
                this.prefetchCoursesData.icon = icon;
            }
        } finally {
            // Has to come before the status is asked for, since initPrefetchCoursesIcons turns
            // back during a download.
            this.isDownloading = false;
            // While the download ran, the button kept telling of it. Now it has to tell of the
            // courses that have been shown since.
            if (courses !== this.filteredCourses) {
                void ignoreErrors(this.initPrefetchCoursesIcons());
            }
        }
    }

    async doRefresh(refresher?: HTMLIonRefresherElement, done?: () => void): Promise<void> {
        if (this.loaded) {
            // A failed refresh must not leave the refresher spinning, so its error ends here.
            await ignoreErrors(this.refreshContent());
            await refresher?.complete();
            done?.();
        }
    }

    async browseCourses(): Promise<void> {
        await CoreNavigator.navigateToSitePath('courses/list', { params: { mode: 'all' } });
    }

    protected override async fetchContent(choice: Choice): Promise<ShowContent> {
        const watcher = this.firstLoadWatcher ?? this.loadsManager.startComponentLoad(this);
        const config = this.block.configsRecord;

        this.firstLoadWatcher = undefined;
        // This load prefers the network, so earlier changes need no repeating. Those that come
        // while it is under way are collected anew.
        if (this.isDirty) {
            this.newChanges = [];
        }
        const [courses, gracePeriod] = await Promise.all([this.readCourses(watcher), this.readGracePeriod(watcher)]);
        // Worked out ahead of showing, as searching and sorting look the names up without waiting.
        await Promise.all(
            courses.flatMap(getNames).map(async name => void this.plainNames.set(name, await getPlainName(name))),
        );
        // With no courses there is nothing to judge the groups by, so the filters stay as they are
        // and the chosen group is kept.
        const filters = courses.length ? await this.readFilters(config, courses) : this.filters;
        const isKnown = !courses.length || isOffered(choice.group, filters);
        const firstGroup = getFirstGroup(filters);
        // In the first load a group that can't be read gives way to the first one offered, and the
        // courses still appear. Later the error is passed on, and what is shown stays.
        const group = await this.readGroup(isKnown ? choice.group : firstGroup, filters, watcher).catch(error => {
            if (this.loader.isLoaded) {
                throw error;
            }

            return { name: firstGroup };
        });

        return () => {
            this.allCourses = courses;
            // Needs the new allCourses in place, because showChange looks the courses up there.
            this.newChanges.forEach(change => this.showChange(change));
            this.gracePeriod = gracePeriod;
            this.filters = filters;
            this.group = group;
            // A new list starts without a search.
            this.textFilter = courses.length ? '' : this.textFilter;
            // The loader's choice has to name the group that is really shown, which may differ
            // from the one asked for.
            choice.group = group.name;
            if (!isKnown) {
                void this.currentSite.setLocalSiteConfig(FILTER_SETTING, group.name);
            }
            // Sorting and layout are corrected first, since filterCourses sorts by them at once.
            this.loadSort();
            // "card,list" becomes two layouts; without the setting, loadLayouts gets undefined.
            this.loadLayouts(config?.['layouts'] && String(config['layouts'].value).split(','));
            this.filterCourses();
            this.isDirty = false;
        };
    }

    /** What the site offers to choose from. */
    private async readFilters(config: BlockConfig | undefined, courses: EnrolledCourseRecord[]): Promise<Filters> {
        const show = getOfferedGroups(config, courses);
        const customFilters = await Promise.all(
            (show.custom ? getCustomFilters(config) : []).map(async filter => ({
                ...filter,
                name: await getPlainName(filter.name),
            })),
        );
        const enabled = GROUPS.some(group => show[group]);

        // With no group offered, all courses are shown while enabled stays false: the list isn't
        // empty, but there is nothing to choose.
        return { enabled, customFilters, show: { ...show, all: show.all || !enabled } };
    }

    private async readGroup(name: string, { customFilters }: Filters, watcher: PageLoadWatcher): Promise<CourseGroup> {
        // For the app's own groups the position is NaN, which finds no filter, and the name alone
        // is enough.
        const filter = customFilters[getCustomPosition(name)];
        if (!filter) {
            return { name };
        }

        const fieldName = String(this.block.configsRecord?.['customfiltergrouping']?.value ?? '');
        // Compared by members alone, since just the ids are used from this answer.
        const courses = await watcher.watchRequest(
            CoreCourses.getEnrolledCoursesByCustomFieldObservable(fieldName, filter.value, {
                readingStrategy: this.getReadingStrategy(watcher),
            }),
            customFilterCoursesHaveMeaningfulChanges,
        );

        return { name, ids: new Set(courses.map(({ id }) => id)) };
    }

    protected readCourses(watcher: PageLoadWatcher): Promise<EnrolledCourseRecord[]> {
        // The watcher judges by coursesHaveMeaningfulChanges whether a later answer is worth
        // telling the user about.
        return watcher.watchRequest(
            CoreCoursesHelper.getUserCoursesWithOptionsObservable({
                sort: this.sort.selected,
                loadCategoryNames: this.block.configsRecord?.['displaycategories']?.value === '1',
                readingStrategy: this.getReadingStrategy(watcher),
            }),
            coursesHaveMeaningfulChanges,
        );
    }

    protected async readGracePeriod(watcher: PageLoadWatcher): Promise<GracePeriod> {
        // The grace period is no reason to fail or to announce an update: an error gives 0 days,
        // and a later answer never counts as a change.
        const config = await ignoreErrors(
            watcher.watchRequest(
                this.currentSite.getConfigObservable(undefined, this.getReadingStrategy(watcher)),
                () => false,
            ),
        );

        // "2" gives 2, while "none" and a missing value give NaN and so 0.
        return {
            before: parseInt(config?.['coursegraceperiodbefore'] ?? '', 10) || 0,
            after: parseInt(config?.['coursegraceperiodafter'] ?? '', 10) || 0,
        };
    }

    protected loadSort(): void {
        const course: EnrolledCourseRecord | undefined = this.allCourses[0];

        // The first course stands for the rest. Its short name is worth sorting by if the site
        // shows a name other than the full one.
        this.sort.shortnameEnabled =
            !!course?.displayname && !!course.shortname && course.fullname !== course.displayname;
        // A stored sorting by short name that is no longer offered would leave the user without a
        // way to see or change it.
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
        // The stored layout may no longer be offered; the first one offered replaces it for now,
        // without being saved.
        if (!offered.includes(this.layout)) {
            this.layout = offered[0];
        }
        this.isLayoutSwitcherAvailable = offered.length > 1;
    }

    protected async refreshCourseList(change: MyCoursesUpdatedData): Promise<void> {
        const { action, courseId } = change;
        const { ACTION_ENROL, ACTION_STATE_CHANGED, ACTION_VIEW } = CoreCoursesProvider;
        // The site home isn't one of the listed courses, so a visit there changes nothing.
        const isView = action === ACTION_VIEW && courseId !== CoreSites.getCurrentSiteHomeId();

        if (action !== ACTION_ENROL && action !== ACTION_STATE_CHANGED && !isView) {
            return;
        }

        const course = this.allCourses.find(({ id }) => id === courseId);
        // An enrolment, or a course that isn't in the list, can't be shown from what is loaded, so
        // the list is read again.
        if (action === ACTION_ENROL || !course) {
            await this.refreshContent(true);

            return;
        }

        if (isView) {
            // Written to the loaded course but not kept in newChanges, unlike stars and hiding.
            course.lastaccess = CoreTimeUtils.timestamp();
        } else {
            this.showChange(change);
            // A load under way may bring an answer from before this change; fetchContent repeats
            // it then. The order matters: of two changes to one course, the last wins.
            this.newChanges.push(change);
        }

        this.filterCourses();
        // The stored list doesn't know of the change. The screen is right already, so a failure
        // here is no reason for an error.
        await ignoreErrors(this.invalidateCourseList());
    }

    private showChange({ courseId, state, value }: MyCoursesUpdatedData): void {
        const course = this.allCourses.find(({ id }) => id === courseId);

        // Does nothing for a course that isn't in the list; a missing value counts as false.
        if (course && state === CoreCoursesProvider.STATE_FAVOURITE) {
            course.isfavourite = !!value;
        } else if (course && state === CoreCoursesProvider.STATE_HIDDEN) {
            course.hidden = !!value;
        }
    }

    protected invalidateCourseList(): Promise<void> {
        return CoreCourses.invalidateUserCourses();
    }

    protected async invalidateCourses(courseIds: number[]): Promise<void> {
        try {
            // Dropping the list starts right here, as the argument is evaluated, and isn't held up
            // by the single courses.
            await invalidateListedCourses(courseIds, this.invalidateCourseList());
        } finally {
            // Even if dropping fails in part, the status may have changed and is asked for again.
            this.prefetchIconsInitialized = false;
        }
    }

    protected async initPrefetchCoursesIcons(): Promise<void> {
        if (!this.downloadCoursesEnabled || this.prefetchIconsInitialized || this.isDownloading) {
            return;
        }

        // Set before the waiting, so that a second call meanwhile doesn't ask again.
        this.prefetchIconsInitialized = true;
        const courses = this.filteredCourses;
        const data = await CoreCourseHelper.initPrefetchCoursesIcons(courses, this.prefetchCoursesData);
        // An answer about courses that are no longer shown is dropped, and so is one that would
        // overwrite the progress of a download.
        if (courses === this.filteredCourses && !this.isDownloading) {
            this.prefetchCoursesData = data;
        }
    }

    private getReadingStrategy(watcher: PageLoadWatcher): ReadingStrategy | undefined {
        // After an invalidation the network comes first, whatever the watcher would choose.
        return this.isDirty ? ReadingStrategy.PREFER_NETWORK : watcher.getReadingStrategy();
    }

    private async readSetting(name: string, apply: (value: string) => void): Promise<void> {
        const value = await this.currentSite.getLocalSiteConfig<string>(name, '');
        // Nothing stored reads as an empty text, and the default stays.
        if (value) {
            apply(value);
        }
    }

    /**
     * Runs at the start and again whenever the site is updated, as the site may turn these
     * features on or off.
     */
    private updateSwitches(): void {
        this.downloadCourseEnabled = !CoreCourses.isDownloadCourseDisabledInSite();
        this.downloadCoursesEnabled = !CoreCourses.isDownloadCoursesDisabledInSite();
        this.searchEnabled = !CoreCourses.isSearchCoursesDisabledInSite();
    }
}

/** Of a group that the site has made; NaN for those of the app. */
function getCustomPosition(group: string): number {
    // "custom-2" gives 2. "past" doesn't match, and Number(undefined) is NaN.
    return Number(CUSTOM_GROUP.exec(group)?.[1]);
}

function isOffered(group: string, { show, customFilters }: Filters): boolean {
    // A stored custom-3 is no longer offered once the site has just three filters, as their
    // positions end at 2.
    return !!customFilters[getCustomPosition(group)] || !!show[group as Group];
}

function getFirstGroup({ show }: Filters): string {
    // 'all' is preferred, then the order of GROUPS. 'custom' is skipped because it names no single
    // group; if nothing else is offered, the site's first one is taken.
    return (['all', ...GROUPS] as const).find(group => group !== 'custom' && show[group]) ?? 'custom-0';
}

function getNames({ fullname, displayname, shortname }: EnrolledCourseRecord): string[] {
    // Names that are undefined are left out, so that the callers get texts alone.
    return [fullname, displayname, shortname].filter(name => name !== undefined);
}
