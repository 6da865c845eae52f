/*
 * Shows one of three course lists, picked by the route's mode, and keeps it up to date. New params
 * set the loader's choice and restart it; the loader then calls back to read the courses, to
 * invalidate what is stored and to log the view. Each read builds its own set of pages and hands
 * back a function that puts them on the page, so nothing half read replaces the list in view.
 * Events of the current site either mark the list as outdated or change a single course in place.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ActivatedRoute, type Params } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreLoader, type LoadOptions, type ShowContent } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesDownloadAllComponent } from '../../components/download-all/download-all';
import { CoreCourses, CoreCoursesProvider } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CourseDownloadSwitch } from '../../services/courses/download-switch';
import type { ListedCourseRecord } from '../../services/types';
import { followCourseState } from '../follow-course-state';

/**
 * Also the size of the groups that forget() invalidates, which have to hold the same ids as the
 * pages that were read.
 */
const COURSES_PER_PAGE = 20;

interface Choice {
    isOwnOnly: boolean;

    /** Nothing for the whole list; empty while somebody has still to say what to search for. */
    search?: string;
}

type CoursePages = CorePages<ListedCourseRecord, Choice>;

/** The user's courses, all courses of the site, or those that a search finds. */
@Component({
    selector: 'page-core-courses-list',
    imports: [
        CoreCoursesCourseListItemComponent,
        CoreCoursesDownloadAllComponent,
        CoreLoadedComponent,
        CoreSearchBoxComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './list.html',
    styleUrl: '../course-lists.scss',
})
export class CoreCoursesListPage implements OnInit, OnDestroy {
    readonly downloads = new CourseDownloadSwitch();
    searchEnabled = CoreCourses.canSearchCoursesInSite();
    searchTotal = 0;
    initialSearch = '';
    courses = makePages([]);

    protected readonly loader = new CoreLoader<Choice>({
        // A function, because each load that is shown replaces this.courses.
        list: () => this.courses,
        choice: { isOwnOnly: true },
        read: (choice, load) => this.readCourses(choice, load),
        forget: ({ isOwnOnly, search }) => this.forget(isOwnOnly, search !== undefined),
        logView: () => this.logView(),
    });
    private readonly route = inject(ActivatedRoute);
    private subscription?: Subscription;
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly listeners: ListenerHandle[] = [
        CoreEvents.on(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            change => {
                // Enrolling changes which courses belong in the list, so it has to be read again;
                // a new star or hidden state changes a flag of one course.
                if (change.action === CoreCoursesProvider.ACTION_ENROL) {
                    void this.loader.setOutdated();
                } else {
                    followCourseState(this.courses.items, change);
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

    /** Language keys of the page's title, and of what it says in place of an empty list. */
    protected get texts(): { title: string; empty: string } {
        const { search, isOwnOnly } = this.loader.choice;

        // Compares with undefined, since an empty text is a search that waits for input and gets
        // advice instead of a message about missing courses.
        return search === undefined
            ? {
                  title: isOwnOnly ? 'core.courses.mycourses' : 'core.courses.availablecourses',
                  empty: 'core.courses.nocourses',
              }
            : {
                  title: 'core.courses.searchcourses',
                  empty: search ? 'core.noresults' : 'core.courses.searchcoursesadvice',
              };
    }

    ngOnInit(): void {
        this.subscription = followParams(this.route).subscribe(params => this.show(params));
    }

    ngOnDestroy(): void {
        this.subscription?.unsubscribe();
        this.downloads.destroy();
        this.listeners.forEach(listener => listener.off());
    }

    async search(search?: string): Promise<void> {
        // The choice is made for an empty text too, so that clearing the box takes effect, but
        // that isn't logged.
        if ((await this.loader.choose({ search })) && search) {
            void CoreAnalytics.logEvent({
                type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
                ws: 'core_course_search_courses',
                name: Translate.instant('core.courses.availablecourses'),
                data: { search, category: 'course' },
                url: `/course/search.php?search=${search}`,
            });
        }
    }

    private show(params: Params): void {
        // An empty mode means the user's own courses. Where searching is disabled, mode 'search'
        // gives isOwnOnly false and no search, which is the list of all courses.
        const mode = CoreNavigator.getRouteParam('mode', { params }) || 'my';
        const isSearch = mode === 'search' && this.searchEnabled;

        this.initialSearch = (isSearch && CoreNavigator.getRouteParam('search', { params })) || '';
        this.loader.choice = { isOwnOnly: mode === 'my', search: isSearch ? this.initialSearch : undefined };
        void this.loader.restart();
    }

    /** Each load has a list of its own, so that its next pages go on with what it has read. */
    private async readCourses(choice: Choice, { isQuiet }: LoadOptions): Promise<ShowContent> {
        const { search, isOwnOnly } = choice;
        // Belongs to this load alone: the page reader below sets it and the returned function
        // shows it, so a search still being read doesn't touch the total in view.
        let total = 0;
        this.loader.errorText = search ? 'core.courses.errorsearching' : 'core.courses.errorloadcourses';

        // Three cases: a text is searched for page by page, undefined reads a whole list first,
        // and an empty text gives pages over an empty array without reading a list.
        const courses: CoursePages = search
            ? new CorePages<ListedCourseRecord, Choice>(async (page, _, before) => {
                  const found = await CoreCourses.search(search, page, undefined, isOwnOnly);
                  total = found.total;
                  await CoreCoursesHelper.loadEnrolments(found.courses);

                  // Sites also count courses that they don't show to this user.
                  return {
                      items: found.courses,
                      hasMoreItems: !!found.courses.length && before.length + found.courses.length < total,
                  };
              })
            : makePages(search === undefined ? await this.readList(choice) : []);
        const show = await (isQuiet ? courses.renew(choice, this.courses) : courses.reload(choice));

        // The list and its total change together, when the loader runs this.
        return () => {
            show();
            this.courses = courses;
            this.searchTotal = total;
        };
    }

    private async readList({ isOwnOnly }: Choice): Promise<ListedCourseRecord[]> {
        if (isOwnOnly) {
            return CoreCourses.getUserCourses();
        }

        // The front page has a course id too and is among the courses that the site gives.
        const frontPageId = CoreSites.getCurrentSiteHomeId();

        return (await CoreCourses.getCoursesByField()).filter(({ id }) => id !== frontPageId);
    }

    /** What a search finds isn't stored, only which courses are the user's own. */
    private async forget(isOwnOnly: boolean, isSearch: boolean): Promise<void> {
        const ids = isSearch ? [] : this.courses.items.map(({ id }) => id);
        // Cuts at every index and keeps the cuts that start a page: 45 ids leave those from 0, 20
        // and 40, with 20, 20 and 5 ids. Joined, each is the same text of ids that
        // loadCoursesExtraInfo() asked with, as long as the order is unchanged.
        const pages = ids
            .map((_, start) => ids.slice(start, start + COURSES_PER_PAGE))
            .filter((_, start) => start % COURSES_PER_PAGE === 0);

        // The user's own courses are invalidated in every case, because loadEnrolments() marks the
        // courses of each list with them.
        await Promise.all([
            CoreCourses.invalidateUserCourses(),
            isOwnOnly || isSearch ? undefined : CoreCourses.invalidateCoursesByField(),
            ...pages.map(page => CoreCourses.invalidateCoursesByField('ids', page.join())),
        ]);
    }

    private logView(): void {
        const { isOwnOnly, search } = this.loader.choice;
        // search() logs these itself, once there is a text.
        if (search !== undefined) {
            return;
        }

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: isOwnOnly ? 'core_enrol_get_users_courses' : 'core_course_get_courses_by_field',
            name: Translate.instant(this.texts.title),
            data: { category: 'course' },
            url: isOwnOnly ? '/my/courses.php' : '/course/index.php',
        });
    }
}

/** The site gives the list whole. What else is shown of its courses is read page by page. */
function makePages(all: ListedCourseRecord[]): CoursePages {
    return new CorePages(async page => {
        // Pages count from 0: page 1 ends at 40 and takes the items from 20 on.
        const end = (page + 1) * COURSES_PER_PAGE;
        const items = all.slice(end - COURSES_PER_PAGE, end);

        // Their names are known without it.
        await ignoreErrors(CoreCoursesHelper.loadCoursesExtraInfo(items, true));
        // Comes after the extra info, so that fields of the user's own record win over those of
        // the general one.
        await CoreCoursesHelper.loadEnrolments(items);

        // With 22 courses, 22 > 20 promises a second page and 22 > 40 ends there. Exactly 20 give
        // no empty second page.
        return { items, hasMoreItems: all.length > end };
    });
}
