import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import type { Routes } from '@angular/router';
import { catchError, defer, firstValueFrom, map, type Observable, of, switchMap } from 'rxjs';
import { chainRequests } from '@core/classes/site/chain-requests';
import { CoreSites } from '@core/services/sites';
import { compareNames } from '@core/services/utils/text/plain-name';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { defaultTextFormat } from '@core/site-protocol/text-format';
import { ignoreErrors } from '@core/utils/promises';
import { zipIncludingComplete } from '@core/utils/rxjs';
import { CoreCourses } from './courses';
import type { CourseDetailsRecord, CourseReadOptions, EnrolledCourseRecord, ListedCourseRecord } from './types';

const COLORS = 10;

/** Stands for all courses where the user picks one. */
export const ALL_COURSES_ID = -1;

export interface UserCoursesListOptions extends CourseReadOptions {
    /** "fullname" unless given; the site's own order for a name that is unknown. */
    sort?: string;

    /** How many courses at most; 0 for all. */
    slice?: number;

    /** "isfavourite" for the starred ones. */
    filter?: string;
    loadCategoryNames?: boolean;
}

/** Prepares courses for screens. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesHelperProvider {
    /** By site. */
    private readonly siteColors: Record<string, (string | undefined)[]> = {};

    /**
     * Gives the courses to choose from, "all courses" first.
     *
     * @param courseId Its category is looked up.
     */
    async getCoursesForPopover(courseId?: number): Promise<{ courses: EnrolledCourseRecord[]; categoryId?: number }> {
        const courses = await CoreCourses.getUserCourses();
        const name = Translate.instant('core.fulllistofcourses');

        return {
            courses: [
                {
                    id: ALL_COURSES_ID,
                    fullname: name,
                    shortname: name,
                    categoryid: -1,
                    summary: '',
                    summaryformat: defaultTextFormat,
                },
                ...courses,
            ],
            categoryId: courseId ? courses.find(({ id }) => id === Number(courseId))?.categoryid : undefined,
        };
    }

    /** Adds what the list of the user's courses lacks. */
    loadCourseExtraInfo(course: ListedCourseRecord, details?: CourseDetailsRecord, addCategoryName = false): void {
        if (!details) {
            delete course.displayname;

            return;
        }

        course.displayname = details.displayname;
        course.categoryname = addCategoryName ? details.categoryname : undefined;
        course.overviewfiles ??= details.overviewfiles;
    }

    /** Fills the courses in place, again when the site has something newer. */
    loadCoursesExtraInfoObservable<T extends ListedCourseRecord>(
        courses: T[],
        loadCategoryNames = false,
        options: CourseReadOptions = {},
    ): Observable<T[]> {
        const [first] = courses;
        if (!first || (!loadCategoryNames && (first.overviewfiles !== undefined || first.displayname !== undefined))) {
            return of(courses);
        }

        return CoreCourses.getCoursesByFieldObservable('ids', courses.map(({ id }) => id).join(','), options).pipe(
            map(allDetails => {
                const detailsById = new Map(allDetails.map(details => [details.id, details]));
                courses.forEach(course =>
                    this.loadCourseExtraInfo(course, detailsById.get(course.id), loadCategoryNames),
                );

                return courses;
            }),
        );
    }

    async loadCoursesExtraInfo(courses: ListedCourseRecord[], loadCategoryNames = false): Promise<void> {
        await firstValueFrom(this.loadCoursesExtraInfoObservable(courses, loadCategoryNames));
    }

    /** Tells the user's own courses from the others, and adds what the site tells of those alone. */
    async loadEnrolments(courses: ListedCourseRecord[]): Promise<void> {
        const ownCourses = await ignoreErrors(CoreCourses.getUserCourses());
        if (!ownCourses) {
            return;
        }

        const ownById = new Map(ownCourses.map(course => [course.id, course]));
        courses.forEach(course =>
            Object.assign(course, ownById.get(course.id), { isEnrolled: ownById.has(course.id) }),
        );
    }

    /** The site's own colours for courses without a picture. */
    async loadCourseSiteColors(): Promise<(string | undefined)[]> {
        const site = CoreSites.getRequiredCurrentSite();
        const siteId = site.getId();
        if (this.siteColors[siteId]) {
            return this.siteColors[siteId];
        }

        if (!site.isVersionGreaterEqualThan('3.8')) {
            return (this.siteColors[siteId] = []);
        }

        try {
            const config = await site.getConfig();

            return (this.siteColors[siteId] = Array.from(
                { length: COLORS },
                (_, index) => config[`core_admin_coursecolor${index + 1}`] || undefined,
            ));
        } catch {
            return [];
        }
    }

    /** Gives the course its picture, or its colour. */
    async loadCourseColorAndImage(course: ListedCourseRecord): Promise<void> {
        // Older sites send pictures as data in some answers only.
        if (course.courseimage?.startsWith('data')) {
            course.courseimage = undefined;
        }

        course.courseimage ??= course.overviewfiles?.[0]?.fileurl;
        if (course.courseimage !== undefined) {
            course.courseImage = course.courseimage;

            return;
        }

        const colors = await this.loadCourseSiteColors();
        course.colorNumber = course.id % COLORS;
        course.color = colors[course.colorNumber];
    }

    async loadCoursesColorAndImage(courses: ListedCourseRecord[]): Promise<void> {
        await Promise.all(courses.map(course => this.loadCourseColorAndImage(course)));
    }

    async getUserCoursesWithOptions(
        sort = 'fullname',
        slice = 0,
        filter?: string,
        loadCategoryNames = false,
        options: UserCoursesListOptions = {},
    ): Promise<EnrolledCourseRecord[]> {
        return firstValueFrom(
            this.getUserCoursesWithOptionsObservable({ sort, slice, filter, loadCategoryNames, ...options }),
        );
    }

    /** The user's courses with all that lists show of them. Gives a list again when the site has something newer. */
    getUserCoursesWithOptionsObservable(options: UserCoursesListOptions = {}): Observable<EnrolledCourseRecord[]> {
        return CoreCourses.getUserCoursesObservable(options).pipe(
            chainRequests(options.readingStrategy, (allCourses, readingStrategy) => {
                if (!allCourses.length) {
                    return of(allCourses);
                }

                // One answer about all courses serves every list of the site.
                const allIds = allCourses.map(({ id }) => id);
                const courses = this.filterAndSortCoursesWithOptions(allCourses, options);
                const readOptions: CourseReadOptions = { siteId: options.siteId, readingStrategy };

                return zipIncludingComplete(
                    this.loadCoursesExtraInfoObservable(courses, options.loadCategoryNames, readOptions),
                    CoreCourses.getCoursesAdminAndNavOptionsObservable(allIds, readOptions).pipe(
                        map(({ navOptions, admOptions }) =>
                            courses.forEach(course => {
                                course.navOptions = navOptions[course.id];
                                course.admOptions = admOptions[course.id];
                            }),
                        ),
                    ),
                    ...courses.map(course => this.loadCourseCompletedStatus(course, readOptions)),
                ).pipe(map(() => courses));
            }),
        );
    }

    filterAndSortCoursesWithOptions(
        courses: EnrolledCourseRecord[],
        options: UserCoursesListOptions = {},
    ): EnrolledCourseRecord[] {
        const { filter, sort = 'fullname', slice = 0 } = options;
        const filtered = filter === 'isfavourite' ? courses.filter(({ isfavourite }) => isfavourite) : courses;

        switch (sort) {
            case 'fullname':
            case 'shortname':
                filtered.sort((a, b) => compareNames(a[sort], b[sort]));
                break;
            case 'lastaccess':
            case 'timemodified':
                filtered.sort((a, b) => (b[sort] ?? 0) - (a[sort] ?? 0));
                break;
        }

        return slice > 0 ? filtered.slice(0, slice) : filtered;
    }

    /** Finds out whether the user has completed the course. */
    loadCourseCompletedStatus(
        course: EnrolledCourseRecord,
        options: CourseReadOptions = {},
    ): Observable<EnrolledCourseRecord> {
        if (course.completed !== undefined || course.enablecompletion === false) {
            return of(course);
        }

        return defer(() => import('@addons/coursecompletion/services/coursecompletion')).pipe(
            switchMap(({ AddonCourseCompletion }) => AddonCourseCompletion.getCompletionObservable(course.id, options)),
            map(({ completed }) => completed),
            catchError(() => of(false)),
            map(completed => {
                course.completed = completed;

                return course;
            }),
        );
    }

    /** @param gracePeriodAfter For how many days after its end the course counts as under way. */
    isPastCourse({ completed, enddate }: EnrolledCourseRecord, gracePeriodAfter = 0): boolean {
        return !!completed || (!!enddate && addDays(enddate, gracePeriodAfter) < CoreTimeUtils.now());
    }

    /** @param gracePeriodBefore For how many days before its start the course counts as under way. */
    isFutureCourse(course: EnrolledCourseRecord, gracePeriodAfter = 0, gracePeriodBefore = 0): boolean {
        return (
            !this.isPastCourse(course, gracePeriodAfter) &&
            !!course.startdate &&
            addDays(course.startdate, -gracePeriodBefore) > CoreTimeUtils.now()
        );
    }

    /** The routes of the tab with the user's courses. */
    async getMyRouteModule(): Promise<Routes> {
        return (await import('../courses.routes')).CoreCoursesMyLazyModule;
    }
}

export const CoreCoursesHelper = makeSingleton(CoreCoursesHelperProvider);

/** The same time of the day, so many days later. */
function addDays(seconds: number, days: number): number {
    const date = new Date(seconds * 1000);

    return date.setDate(date.getDate() + days);
}
