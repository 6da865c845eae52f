/*
 * Shows the categories below one category as a tree, together with the courses of that category,
 * which can be narrowed to those the user is in. The loader reads the categories and a second part
 * of it reads the courses; both return a function that puts the result on the page, so nothing
 * shown changes while data is still being read. The route gives the category and the filter in
 * ngOnInit, before which the id is 0. Later changes to the user's courses either make the loaded
 * data outdated or are applied to the records at hand.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { TreeNode } from '@core/utils/tree';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { formatTree } from '@core/utils/tree';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesDownloadAllComponent } from '../../components/download-all/download-all';
import { CoreCourses, CoreCoursesProvider } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CourseDownloadSwitch } from '../../services/courses/download-switch';
import type { CourseCategoryRecord, ListedCourseRecord } from '../../services/types';
import { followCourseState } from '../follow-course-state';

/** One level of the site's course categories, with the courses in it. */
@Component({
    selector: 'page-core-courses-categories',
    imports: [
        CoreCoursesCourseListItemComponent,
        CoreCoursesDownloadAllComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './categories.html',
    styleUrl: '../course-lists.scss',
})
export class CoreCoursesCategoriesPage implements OnInit, OnDestroy {
    /** 0 for the categories at the top. */
    categoryId = 0;
    /**
     * This general title stays wherever no current category is found, as readCategories falls back
     * to it.
     */
    title = Translate.instant('core.courses.categories');
    currentCategory?: CourseCategoryRecord;
    categories: TreeNode<CourseCategoryRecord>[] = [];
    courses: ListedCourseRecord[] = [];
    showOnlyEnrolled = false;

    protected readonly loader = new CoreLoader({
        read: () => this.readCategories(),
        // Everything that the two readings rely on is dropped together, including the user's own
        // courses, which decide what counts as enrolled.
        forget: () =>
            Promise.all([
                CoreCourses.invalidateUserCourses(),
                CoreCourses.invalidateCategories(this.categoryId, true),
                CoreCourses.invalidateCoursesByField('category', this.categoryId),
                CoreSites.getCurrentSite()?.invalidateConfig(),
            ]),
        errorText: 'core.courses.errorloadcategories',
        logView: () => this.logView(),
    });
    protected readonly coursesLoader = this.loader.addPart({
        read: async () => {
            // The current category is set by the function that readCategories returns, so this
            // depends on that one having run. Without a current category no courses are asked for
            // and the list is empty.
            const courses: ListedCourseRecord[] = this.currentCategory
                ? await CoreCourses.getCoursesByField('category', this.categoryId)
                : [];
            // This fills in isEnrolled, which filterEnrolled and the download button go by, so it
            // must be done before the courses are shown.
            await CoreCoursesHelper.loadEnrolments(courses);

            return () => {
                this.categoryCourses = courses;
                this.filterEnrolled();
            };
        },
    });
    readonly downloads = new CourseDownloadSwitch();

    /**
     * The full list, whatever the filter says; courses holds the part that is shown.
     */
    protected categoryCourses: ListedCourseRecord[] = [];
    protected readonly currentSiteId = CoreSites.getCurrentSiteId();
    /**
     * Fields are set in the order they are written, so currentSiteId has to stay above this
     * listener.
     */
    protected readonly enrolmentListener: ListenerHandle = CoreEvents.on(
        CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
        change => {
            // A new enrolment can't be worked out from the records here, so the data is marked as
            // outdated. Other changes are applied to the full list, which also reaches courses
            // that the filter hides.
            if (change.action === CoreCoursesProvider.ACTION_ENROL) {
                void this.loader.setOutdated();
            } else {
                followCourseState(this.categoryCourses, change);
            }
        },
        this.currentSiteId,
    );

    ngOnInit(): void {
        this.categoryId = CoreNavigator.getRouteNumberParam('id') ?? 0;
        this.showOnlyEnrolled = CoreNavigator.getRouteBooleanParam('enrolled') ?? false;
    }

    ngOnDestroy(): void {
        this.downloads.destroy();
        this.enrolmentListener.off();
    }

    async openCategory(categoryId: number): Promise<void> {
        // The filter travels along as a parameter, and the next page picks it up in ngOnInit.
        await CoreNavigator.navigateToSitePath(`courses/categories/${categoryId}`, {
            params: { enrolled: this.showOnlyEnrolled },
        });
    }

    filterEnrolled(): void {
        // Without the filter both fields hold the same array, so changing one in place would
        // change the other.
        this.courses = this.showOnlyEnrolled
            ? this.categoryCourses.filter(({ isEnrolled }) => isEnrolled)
            : this.categoryCourses;
    }

    private async readCategories(): Promise<ShowContent> {
        const categories = await CoreCourses.getCategories(this.categoryId, true);
        // The answer can hold the category itself among those below it. It is taken out of the
        // tree and used for the title.
        const current = categories.find(({ id }) => id === this.categoryId);

        return () => {
            this.currentCategory = current;
            this.title = current?.name ?? this.title;
            // Shallower categories come first, and sortorder decides within a depth: depth 2 with
            // order 20, depth 3 with order 5 and depth 2 with order 10 end up as 2/10, 2/20, 3/5.
            // The filter has already made a new array, so sorting leaves the one that was read
            // alone.
            this.categories = formatTree(
                categories
                    .filter(category => category !== current)
                    .sort((a, b) => a.depth - b.depth || a.sortorder - b.sortorder),
                'parent',
                'id',
                this.categoryId,
            );
        };
    }

    private logView(): void {
        // The title and the id must be settled by now. Id 0 gives the bare address, and id 7 adds
        // "?categoryid=7".
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_course_get_categories',
            name: this.title,
            data: { categoryid: this.categoryId, category: 'course' },
            url: `/course/index.php${this.categoryId > 0 ? `?categoryid=${this.categoryId}` : ''}`,
        });
    }
}
