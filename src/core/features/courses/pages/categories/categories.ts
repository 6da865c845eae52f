import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { TreeNode } from '@core/utils/tree';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { formatTree } from '@core/utils/tree';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCourses, CoreCoursesProvider } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CourseDownloadSwitch } from '../../services/courses/download-switch';
import type { CourseCategoryRecord, ListedCourseRecord } from '../../services/types';

/** One level of the site's course categories, with the courses in it. */
@Component({
    selector: 'page-core-courses-categories',
    imports: [
        CoreCoursesCourseListItemComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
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
    title = Translate.instant('core.courses.categories');
    currentCategory?: CourseCategoryRecord;
    categories: TreeNode<CourseCategoryRecord>[] = [];
    courses: ListedCourseRecord[] = [];
    showOnlyEnrolled = false;
    categoriesLoaded = false;

    /** Language key; missing when all could be read. */
    problem?: string;
    readonly downloads = new CourseDownloadSwitch();

    protected isDestroyed = false;
    protected categoryCourses: ListedCourseRecord[] = [];
    protected readonly currentSiteId = CoreSites.getCurrentSiteId();
    protected readonly enrolmentListener: ListenerHandle = CoreEvents.on(
        CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
        ({ action }) => {
            if (action === CoreCoursesProvider.ACTION_ENROL) {
                void this.fetchCategories();
            }
        },
        this.currentSiteId,
    );

    private readonly logView = CoreTime.once(() => {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_course_get_categories',
            name: this.title,
            data: { categoryid: this.categoryId, category: 'course' },
            url: `/course/index.php${this.categoryId > 0 ? `?categoryid=${this.categoryId}` : ''}`,
        });
    });

    async ngOnInit(): Promise<void> {
        this.categoryId = CoreNavigator.getRouteNumberParam('id') ?? 0;
        this.showOnlyEnrolled = CoreNavigator.getRouteBooleanParam('enrolled') ?? false;

        await this.load();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.downloads.destroy();
        this.enrolmentListener.off();
    }

    async load(): Promise<void> {
        this.categoriesLoaded = false;
        await this.fetchCategories();
        this.categoriesLoaded = true;
    }

    async fetchCategories(): Promise<void> {
        this.problem = undefined;

        try {
            const categories = await CoreCourses.getCategories(this.categoryId, true);

            this.currentCategory = categories.find(({ id }) => id === this.categoryId);
            this.categories = formatTree(
                categories
                    .filter(category => category !== this.currentCategory)
                    .sort((a, b) => a.depth - b.depth || a.sortorder - b.sortorder),
                'parent',
                'id',
                this.categoryId,
            );
        } catch (error) {
            this.showError(error, 'core.courses.errorloadcategories');

            return;
        }

        if (this.currentCategory) {
            this.title = this.currentCategory.name;

            try {
                const courses: ListedCourseRecord[] = await CoreCourses.getCoursesByField('category', this.categoryId);

                await CoreCoursesHelper.loadEnrolments(courses);
                this.categoryCourses = courses;
                this.filterEnrolled();
            } catch (error) {
                this.showError(error, 'core.courses.errorloadcourses');
            }
        }

        this.logView();
    }

    async refreshCategories(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(
            Promise.all([
                CoreCourses.invalidateUserCourses(),
                CoreCourses.invalidateCategories(this.categoryId, true),
                CoreCourses.invalidateCoursesByField('category', this.categoryId),
                CoreSites.getCurrentSite()?.invalidateConfig(),
            ]),
        );

        try {
            await this.fetchCategories();
        } finally {
            void refresher?.complete();
        }
    }

    async openCategory(categoryId: number): Promise<void> {
        await CoreNavigator.navigateToSitePath(`courses/categories/${categoryId}`, {
            params: { enrolled: this.showOnlyEnrolled },
        });
    }

    filterEnrolled(): void {
        this.courses = this.showOnlyEnrolled
            ? this.categoryCourses.filter(({ isEnrolled }) => isEnrolled)
            : this.categoryCourses;
    }

    private showError(error: unknown, defaultText: string): void {
        this.problem = defaultText;
        if (!this.isDestroyed) {
            void CoreDomUtils.showErrorModalDefault(error, defaultText, true);
        }
    }
}
