import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCourses, CoreCoursesProvider } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CourseDownloadSwitch } from '../../services/courses/download-switch';
import type { ListedCourseRecord } from '../../services/types';

/** The user's courses, all courses of the site, or those that a search finds. */
@Component({
    selector: 'page-core-courses-list',
    imports: [
        CoreCoursesCourseListItemComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreSearchBoxComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './list.html',
    styleUrl: '../course-lists.scss',
})
export class CoreCoursesListPage implements OnInit, OnDestroy {
    searchMode = false;
    showOnlyEnrolled = false;
    searchEnabled = false;
    readonly downloads = new CourseDownloadSwitch();
    courses: ListedCourseRecord[] = [];
    loaded = false;
    canLoadMore = false;
    loadMoreError = false;
    searchText = '';
    searchTotal = 0;
    isSearching = false;

    protected isDestroyed = false;
    protected readonly loadCoursesPerPage = 20;
    protected loadedCourses: ListedCourseRecord[] = [];
    protected coursesLoaded = 0;
    protected courseIds = '';
    protected frontpageCourseId?: number;
    protected searchPage = 0;
    protected logSearch?: () => void;
    private readonly siteId = CoreSites.getCurrentSiteId();

    /** Of the newest question: answers to older ones are not shown. */
    private question = 0;
    private readonly listeners: ListenerHandle[] = [
        CoreEvents.on(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            ({ action, courseId, state, value }) => {
                const course = this.courses.find(({ id }) => id === courseId);

                if (action === CoreCoursesProvider.ACTION_ENROL) {
                    void this.fetchCourses();
                } else if (course && action === CoreCoursesProvider.ACTION_STATE_CHANGED) {
                    course[state === CoreCoursesProvider.STATE_HIDDEN ? 'hidden' : 'isfavourite'] = !!value;
                }
            },
            this.siteId,
        ),
        CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => (this.searchEnabled = CoreCourses.canSearchCoursesInSite()),
            this.siteId,
        ),
    ];

    private readonly logView = CoreTime.once(() => {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: this.showOnlyEnrolled ? 'core_enrol_get_users_courses' : 'core_course_get_courses_by_field',
            name: Translate.instant(this.title),
            data: { category: 'course' },
            url: this.showOnlyEnrolled ? '/my/courses.php' : '/course/index.php',
        });
    });

    /** Language key. */
    protected get title(): string {
        if (this.searchMode) {
            return 'core.courses.searchcourses';
        }

        return this.showOnlyEnrolled ? 'core.courses.mycourses' : 'core.courses.availablecourses';
    }

    ngOnInit(): void {
        const mode = CoreNavigator.getRouteParam('mode') || 'my';

        this.searchEnabled = CoreCourses.canSearchCoursesInSite();
        this.searchMode = mode === 'search' && this.searchEnabled;
        this.searchText = CoreNavigator.getRouteParam('search') ?? '';
        this.showOnlyEnrolled = mode === 'my';
        this.frontpageCourseId = CoreSites.getRequiredCurrentSite().getSiteHomeId();
        void this.fetchCourses();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.downloads.destroy();
        this.listeners.forEach(listener => listener.off());
    }

    async fetchCourses(): Promise<void> {
        const question = ++this.question;

        if (!this.searchMode) {
            await this.loadCourses(true);
        } else if (this.searchText) {
            this.searchPage = 0;
            await this.searchCourses();
        }

        if (question === this.question) {
            this.loaded = true;
        }
    }

    /** Adds the next courses of the list. */
    async loadCourses(clearTheList = false): Promise<void> {
        const { question } = this;
        this.loadMoreError = false;

        try {
            if (clearTheList) {
                const courses = await this.readList();
                if (question !== this.question) {
                    return;
                }

                this.loadedCourses = courses;
                this.coursesLoaded = 0;
                this.courses = [];
            }

            const courses = this.loadedCourses.slice(this.coursesLoaded, this.coursesLoaded + this.loadCoursesPerPage);
            await CoreCoursesHelper.loadCoursesExtraInfo(courses, true);
            await CoreCoursesHelper.loadEnrolments(courses);
            if (question !== this.question) {
                return;
            }

            this.courses = [...this.courses, ...courses];
            this.courseIds = this.courses.map(({ id }) => id).join(',');
            this.coursesLoaded = this.courses.length;
            this.canLoadMore = this.loadedCourses.length > this.coursesLoaded;
            this.logView();
        } catch (error) {
            if (question === this.question) {
                this.loadFailed(error, 'core.courses.errorloadcourses');
            }
        }
    }

    async refreshCourses(refresher?: HTMLIonRefresherElement): Promise<void> {
        if (!this.searchMode) {
            await ignoreErrors(
                Promise.all([
                    this.showOnlyEnrolled
                        ? CoreCourses.invalidateUserCourses()
                        : CoreCourses.invalidateCoursesByField(),
                    this.courseIds ? CoreCourses.invalidateCoursesByField('ids', this.courseIds) : undefined,
                ]),
            );
        }

        try {
            await this.fetchCourses();
        } finally {
            void refresher?.complete();
        }
    }

    async search(text: string): Promise<void> {
        this.question++;
        this.searchMode = true;
        this.searchText = text;
        this.courses = [];
        this.searchPage = 0;
        this.searchTotal = 0;
        this.canLoadMore = false;
        this.logSearch = CoreTime.once(() => this.performLogSearch());

        this.isSearching = true;

        const modal = await CoreDomUtils.showModalLoading('core.searching', true);
        try {
            await this.searchCourses();
        } finally {
            this.loaded = true;
            this.isSearching = false;
            void modal.dismiss();
        }
    }

    clearSearch(): void {
        this.searchText = '';
        this.courses = [];
        this.searchPage = 0;
        this.searchTotal = 0;
        this.searchMode = false;
        this.loaded = false;
        void this.fetchCourses();
    }

    async loadMoreCourses(infiniteComplete?: () => void): Promise<void> {
        try {
            await (this.searchMode ? this.searchCourses() : this.loadCourses());
        } finally {
            infiniteComplete?.();
        }
    }

    toggleEnrolled(): void {
        this.loaded = false;
        void this.fetchCourses();
    }

    protected async searchCourses(): Promise<void> {
        const { question, searchPage } = this;
        this.loadMoreError = false;

        try {
            const { total, courses } = await CoreCourses.search(
                this.searchText,
                searchPage,
                undefined,
                this.showOnlyEnrolled,
            );
            await CoreCoursesHelper.loadEnrolments(courses);
            if (question !== this.question) {
                return;
            }

            this.courses = searchPage === 0 ? courses : [...this.courses, ...courses];
            this.searchTotal = total;
            this.searchPage++;
            // Sites also count courses that they don't show to this user.
            this.canLoadMore = courses.length > 0 && this.courses.length < total;
            this.logSearch?.();
        } catch (error) {
            if (question === this.question) {
                this.loadFailed(error, 'core.courses.errorsearching');
            }
        }
    }

    protected performLogSearch(): void {
        if (!this.searchMode) {
            return;
        }

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_course_search_courses',
            name: Translate.instant('core.courses.availablecourses'),
            data: { search: this.searchText, category: 'course' },
            url: `/course/search.php?search=${this.searchText}`,
        });
    }

    private async readList(): Promise<ListedCourseRecord[]> {
        if (this.showOnlyEnrolled) {
            return CoreCourses.getUserCourses();
        }

        return (await CoreCourses.getCoursesByField()).filter(({ id }) => id !== this.frontpageCourseId);
    }

    private loadFailed(error: unknown, defaultText: string): void {
        this.loadMoreError = true;
        if (!this.isDestroyed) {
            void CoreDomUtils.showErrorModalDefault(error, defaultText, true);
        }
    }
}
