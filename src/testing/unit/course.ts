/*
 * Builds on `useAccounts` a site whose course content is one variable that the fake server reads
 * at each request, so setting it changes what the app gets next. Setup opens the file pool's
 * database, gives the server its functions and registers the handler; it counts on the hooks of
 * `useAccounts` having started the app and its databases. Tests call `enter` after that, as
 * signing in tells the app which functions exist, and then fill the course with `setModules` or
 * `setSections`.
 */
import type { Provider } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import { type TestAccounts, useAccounts } from './account';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { SITE_SCHEMA as COURSE_SITE_SCHEMA } from '@core/features/course/services/database/course';
import { OFFLINE_SITE_SCHEMA } from '@core/features/course/services/database/course-offline';
import { SITE_SCHEMA as LOG_SITE_SCHEMA } from '@core/features/course/services/database/log';
import { CoreFilepool } from '@core/services/filepool';
import { PREFETCH_SITE_SCHEMA } from '@core/features/course/services/database/module-prefetch';
import type { CourseModuleRecord, CourseSectionRecord } from '@core/features/course/services/types';

export const COURSE_ID = 7;

/** Downloads "notes", an activity type of tests: what a download does is up to each test. */
export class NotesDownloads extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'Notes';
    override modName = 'notes';
    override component = 'Notes';

    /** Ids of the modules whose downloads have started. */
    readonly started: number[] = [];
    /**
     * Looked up at each download, so a test can swap it between two of them, for example for a
     * promise that it settles later or one that rejects. Left alone, the download succeeds at
     * once.
     */
    run: (module: CourseModuleRecord) => Promise<unknown> = async () => undefined;

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        // The id is noted inside the callback: `started` grows when `prefetchPackage` really runs
        // the download, not when `prefetch` is called. A module that is downloaded twice is in the
        // list twice.
        return this.prefetchPackage(module, courseId, () => {
            this.started.push(module.id);

            return this.run(module);
        });
    }
}

/** A site with one course, of which a test sets the modules, and an app that can download them. */
export function useCourse(providers: Provider[] = []): TestAccounts & {
    notes: NotesDownloads;

    /** Registers what the course feature does at the app's start; needed again after a restart. */
    start(): void;

    /** Puts modules into the course and opens it. */
    setModules(...ids: number[]): Promise<CourseModuleRecord[]>;

    /** Like `setModules`, for courses with more than notes. */
    setSections(...sections: CourseSectionRecord[]): Promise<CourseSectionRecord[]>;
    /** Signs in, with the types of activities ready. */
    enter(username?: 'ana' | 'bo'): Promise<string>;
} {
    const accounts = useAccounts([
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [COURSE_SITE_SCHEMA, OFFLINE_SITE_SCHEMA, LOG_SITE_SCHEMA, PREFETCH_SITE_SCHEMA],
            multi: true,
        },
        ...providers,
    ]);
    // One handler serves the whole block, also over restarts: `started` and `run` keep what
    // earlier tests left in them.
    const notes = new NotesDownloads();
    let sections: CourseSectionRecord[] = [];

    // A restart creates a new injector with new services, so the delegate there doesn't know
    // `notes` until this has run again.
    const start = (): void => {
        CoreCourseModulePrefetchDelegate.initialize();
        CoreCourseModulePrefetchDelegate.registerHandler(notes);
    };

    beforeAll(async () => {
        await CoreFilepool.initializeDatabase();
        // Adds to the functions rather than replacing the object, so others that a test has put
        // there stay.
        Object.assign(accounts.server.functions, {
            core_course_get_contents: () => sections,
            // Parameters arrive as text, hence `Number`: "12" gives a module with id and instance
            // 12. It doesn't look at `sections`, so any id gets an answer, as notes in section 1.
            core_course_get_course_module: ({ cmid }: Record<string, string>) => ({
                cm: { id: Number(cmid), course: COURSE_ID, modname: 'notes', section: 1, instance: Number(cmid) },
                warnings: [],
            }),
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_course_check_updates: () => ({ instances: [], warnings: [] }),
        });
        start();
    });

    const setSections = async (...newSections: CourseSectionRecord[]): Promise<CourseSectionRecord[]> => {
        sections = newSections;
        // Must come after the new value is set and before the read: otherwise the app could answer
        // with the sections that it stored earlier.
        await CoreCourse.invalidateSections(COURSE_ID);

        return CoreCourse.getSections(COURSE_ID, false, true);
    };

    return {
        ...accounts,
        notes,
        start,
        async setModules(...ids) {
            // The cast hides that only three fields are set. Ids 4 and 5 give "Notes 4" and "Notes
            // 5", both in "Week 1"; no ids give that section without modules.
            const modules = ids.map(id => ({ id, name: `Notes ${id}`, modname: 'notes' })) as CourseModuleRecord[];

            return CoreCourse.getSectionsModules(
                await setSections({ id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules }),
            );
        },
        setSections,
        async enter(username) {
            // Without a name, `undefined` is passed on and the default of `signIn` applies: "ana".
            // The handlers are updated once her site is the current one.
            const site = await accounts.signIn(username);
            await Promise.all([
                CoreCourseModuleDelegate.updateHandlers(),
                CoreCourseModulePrefetchDelegate.updateHandlers(),
                CoreFilterDelegate.updateHandlers(),
            ]);

            return site.getId();
        },
    };
}
