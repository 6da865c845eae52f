import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import type { CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';
import { CoreCourseProvider } from './course';
import type { CourseAnyRecord } from './types';

/** Only its type comes from the courses' service: this delegate is there from the start, the service isn't. */
const MY_COURSES_REFRESHED: typeof CoreCoursesProvider.EVENT_MY_COURSES_REFRESHED = 'courses_my_courses_refreshed';

/** How the user reaches a course: `ACCESS_DEFAULT` or `ACCESS_GUEST` of `CoreCourseProvider`. */
export interface CourseAccess {
    type: string;
}

/** What a tab shows and opens. */
export interface CourseTabDisplayData {
    /** A text or its language key. */
    title: string;
    class?: string;
    icon?: string;

    /** Path of its page below the course's. */
    page: string;
    pageParams?: Params;
}

/** An entry of the course's menu, on its summary. */
export interface CourseMenuDisplayData {
    /** A text or its language key. */
    title: string;
    class?: string;
    icon: string;

    /** Site path of its page, such as "badges". */
    page: string;
    pageParams?: Params;
}

/** A feature that courses have beside their contents: a tab, or an entry of the course's menu. */
export interface CourseTabHandler extends DelegateHandler {
    /** The highest comes first. */
    priority?: number;

    /** A function of the site without which there is nothing to show. */
    needsFunction?: string;

    /** Whether it stands in the menu instead of having a tab. */
    isMenuHandler?: boolean;

    /** Without options the handler has to find out by itself. */
    isEnabledForCourse(
        courseId: number,
        accessData: CourseAccess,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): boolean | Promise<boolean>;

    /** Tabs only. */
    getDisplayData?(course: CourseWithOptions): CourseTabDisplayData | Promise<CourseTabDisplayData>;

    /** Entries of the menu only. */
    getMenuDisplayData?(course: CourseWithOptions): CourseMenuDisplayData | Promise<CourseMenuDisplayData>;

    /** Downloads what its page needs without a connection. */
    prefetch?(course: CourseAnyRecord): Promise<void>;

    /** Expires what `isEnabledForCourse` reads. */
    invalidateEnabledForCourse?(
        courseId: number,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<void>;
}

export type CourseWithOptions = CourseAnyRecord & { navOptions?: CourseOptionFlags; admOptions?: CourseOptionFlags };

export interface CourseTabDisplayEntry<Data = CourseTabDisplayData> {
    name: string;
    priority: number;
    data: Data;
    prefetch(course: CourseAnyRecord): Promise<void>;
}

interface CourseHandlers {
    tabs: CourseTabHandler[];
    menu: CourseTabHandler[];
    /** Whether all could tell: without a connection some can't. */
    isComplete: boolean;
}

/** What is known of a course's handlers. */
interface CourseState {
    access: CourseAccess;
    navOptions?: CourseOptionFlags;
    admOptions?: CourseOptionFlags;

    /** The latest test of the handlers. */
    test: Promise<CourseHandlers>;

    /** What the last finished test found out. */
    handlers?: CourseHandlers;

    /** Whether the latest test has to be made again. */
    isMissed?: boolean;
}

/** Knows what a course has beside its contents, such as its participants and grades. */
@Injectable({ providedIn: 'root' })
export class CoreCourseOptionsDelegateService extends CoreDelegate<CourseTabHandler> {
    protected override readonly featurePrefix = 'CoreCourseOptionsDelegate_';

    /** Of this session. What an older one still finds out ends up in a map that nobody reads. */
    private courses = new Map<number, CourseState>();

    constructor() {
        super('CoreCourseOptionsDelegate');

        CoreEvents.on(CoreEvents.LOGOUT, () => (this.courses = new Map()));
    }

    /** The course's tabs, the highest priority first. */
    async getHandlersToDisplay(
        course: CourseWithOptions,
        refresh = false,
        isGuest = false,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<CourseTabDisplayEntry[]> {
        const { tabs } = await this.getCourseHandlers(course, refresh, isGuest, navOptions, admOptions);

        return this.getEntries(tabs, handler => handler.getDisplayData?.(course));
    }

    /** The entries of the course's menu, the highest priority first. */
    async getMenuHandlersToDisplay(
        course: CourseWithOptions,
        refresh = false,
        isGuest = false,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<CourseTabDisplayEntry<CourseMenuDisplayData>[]> {
        const { menu } = await this.getCourseHandlers(course, refresh, isGuest, navOptions, admOptions);

        return this.getEntries(menu, handler => handler.getMenuDisplayData?.(course));
    }

    async hasHandlersForCourse(course: CourseWithOptions, refresh = false): Promise<boolean> {
        return (await this.getCourseHandlers(course, refresh, false)).tabs.length > 0;
    }

    /** Whether members of the course have a tab beside its contents. */
    async hasHandlersForDefault(
        courseId: number,
        refresh = false,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        const access = { type: CoreCourseProvider.ACCESS_DEFAULT };

        return (await this.getHandlersForAccess(courseId, refresh, access, navOptions, admOptions)).length > 0;
    }

    async hasHandlersForGuest(
        courseId: number,
        refresh = false,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        const access = { type: CoreCourseProvider.ACCESS_GUEST };

        return (await this.getHandlersForAccess(courseId, refresh, access, navOptions, admOptions)).length > 0;
    }

    /** The handlers of the course's tabs. Screens that ask at the same time share one test. */
    async getHandlersForAccess(
        courseId: number,
        refresh: boolean,
        accessData: CourseAccess,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<CourseTabHandler[]> {
        return (await this.testCourse(courseId, refresh, accessData, navOptions, admOptions)).tabs;
    }

    /** Gives the course the user's options in it. */
    async loadCourseOptions(course: CourseWithOptions, refresh = false): Promise<void> {
        if (course.navOptions && course.admOptions && !refresh) {
            return;
        }

        const { CoreCourses } = await import('@core/features/courses/services/courses');
        const { navOptions, admOptions } = await CoreCourses.getCoursesAdminAndNavOptions([course.id]);
        course.navOptions = navOptions[course.id];
        course.admOptions = admOptions[course.id];
    }

    /** Expires what the tests of the course's tabs read. */
    async invalidateCourseHandlers(courseId: number): Promise<void> {
        const state = this.courses.get(courseId);

        await allPromises(
            (state?.handlers?.tabs ?? []).map(handler =>
                handler.invalidateEnabledForCourse?.(courseId, state?.navOptions, state?.admOptions),
            ),
        );
    }

    /** Forgets what the tests of one course found out, or of all. Those under way go on. */
    clearCoursesHandlers(courseId?: number): void {
        for (const id of courseId === undefined ? [...this.courses.keys()] : [courseId]) {
            if (this.courses.get(id)?.handlers) {
                this.courses.delete(id);
            }
        }
    }

    /** Has the options of one course read anew, or of all. */
    async clearAndInvalidateCoursesOptions(courseId?: number): Promise<void> {
        CoreEvents.trigger(MY_COURSES_REFRESHED);

        const courseIds = courseId === undefined ? [...this.courses.keys()] : [courseId];
        const invalidations = courseIds.map(id => this.invalidateCourseHandlers(id));
        this.clearCoursesHandlers(courseId);

        const { CoreCourses } = await import('@core/features/courses/services/courses');

        await Promise.all([
            ...invalidations,
            ...(courseId === undefined
                ? [CoreCourses.invalidateUserNavigationOptions(), CoreCourses.invalidateUserAdministrationOptions()]
                : [CoreCourses.invalidateCoursesAdminAndNavOptions([courseId])]),
        ]);
    }

    /** Site plug-ins add handlers while the app runs. */
    protected override onHandlersUpdated(): void {
        this.courses = new Map();
    }

    private async getCourseHandlers(
        course: CourseWithOptions,
        refresh: boolean,
        isGuest: boolean,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<CourseHandlers> {
        const { courses } = this;
        course.navOptions = navOptions ?? course.navOptions;
        course.admOptions = admOptions ?? course.admOptions;
        await this.loadCourseOptions(course, refresh);

        const access = { type: isGuest ? CoreCourseProvider.ACCESS_GUEST : CoreCourseProvider.ACCESS_DEFAULT };

        return this.testCourse(course.id, refresh, access, course.navOptions, course.admOptions, courses);
    }

    /** Everybody gets the answer of the test that he asked for, also when a later one has taken its place. */
    private testCourse(
        courseId: number,
        refresh: boolean,
        access: CourseAccess,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
        courses = this.courses,
    ): Promise<CourseHandlers> {
        const known = courses.get(courseId);
        // The first test of a course is as new as can be.
        if (known && known.access.type === access.type && !known.isMissed && !(refresh && known.handlers)) {
            return known.test;
        }

        const test = this.findCourseHandlers(courseId, access, navOptions, admOptions);
        const state: CourseState = { access, navOptions, admOptions, test, handlers: known?.handlers };
        courses.set(courseId, state);
        void test.then(handlers => {
            state.handlers = handlers;
            state.isMissed = !handlers.isComplete;
        });

        return test;
    }

    private async findCourseHandlers(
        courseId: number,
        access: CourseAccess,
        navOptions?: CourseOptionFlags,
        admOptions?: CourseOptionFlags,
    ): Promise<CourseHandlers> {
        const handlers = Object.values(this.enabledHandlers);
        let isComplete = true;
        const results = await Promise.all(
            handlers.map(async handler => {
                if (handler.needsFunction && !CoreSites.getCurrentSite()?.wsAvailable(handler.needsFunction)) {
                    return false;
                }

                try {
                    return await handler.isEnabledForCourse(courseId, access, navOptions, admOptions);
                } catch {
                    isComplete = false;

                    return false;
                }
            }),
        );
        const found = handlers.filter((_, index) => results[index]);

        return {
            tabs: found.filter(({ isMenuHandler }) => !isMenuHandler),
            menu: found.filter(({ isMenuHandler }) => isMenuHandler),
            isComplete,
        };
    }

    private async getEntries<Data>(
        handlers: CourseTabHandler[],
        getData: (handler: CourseTabHandler) => Data | undefined | Promise<Data>,
    ): Promise<CourseTabDisplayEntry<Data>[]> {
        const entries = await Promise.all(
            handlers.map(async handler => {
                try {
                    const data = await getData(handler);

                    return (
                        data && {
                            name: handler.name,
                            priority: handler.priority ?? 0,
                            data,
                            prefetch: prefetch(handler),
                        }
                    );
                } catch (error) {
                    this.logger.error('Error getting data for handler', handler.name, error);

                    return undefined;
                }
            }),
        );

        return entries.filter(entry => !!entry).sort((a, b) => b.priority - a.priority);
    }
}

export const CoreCourseOptionsDelegate = makeSingleton(CoreCourseOptionsDelegateService);

function prefetch(handler: CourseTabHandler): CourseTabDisplayEntry['prefetch'] {
    return async course => handler.prefetch?.(course);
}
