import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreCourseActivityPrefetchHandlerBase } from '../../classes/activity-prefetch-handler';
import { type TestAccounts, useAccounts } from '../../../../../testing/unit/account';
import { CoreCourse } from '../course';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import { SITE_SCHEMA as COURSE_SITE_SCHEMA } from '../database/course';
import { OFFLINE_SITE_SCHEMA } from '../database/course-offline';
import { SITE_SCHEMA as LOG_SITE_SCHEMA } from '../database/log';
import { PREFETCH_SITE_SCHEMA } from '../database/module-prefetch';
import type { CourseModuleRecord, CourseSectionRecord } from '../types';

export const COURSE_ID = 7;

/** Downloads "notes", an activity type of tests: what a download does is up to each test. */
export class NotesDownloads extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'Notes';
    override modName = 'notes';
    override component = 'Notes';

    /** Ids of the modules whose downloads have started. */
    readonly started: number[] = [];
    run: (module: CourseModuleRecord) => Promise<unknown> = async () => undefined;

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, () => {
            this.started.push(module.id);

            return this.run(module);
        });
    }
}

/** A site with one course, of which a test sets the modules, and an app that can download them. */
export function useCourse(): TestAccounts & {
    notes: NotesDownloads;

    /** Registers what the course feature does at the app's start; needed again after a restart. */
    start(): void;

    /** Puts modules into the course and opens it. */
    setModules(...ids: number[]): Promise<CourseModuleRecord[]>;
    /** Signs in, with the types of activities ready. */
    enter(username?: 'ana' | 'bo'): Promise<string>;
} {
    const accounts = useAccounts([
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [COURSE_SITE_SCHEMA, OFFLINE_SITE_SCHEMA, LOG_SITE_SCHEMA, PREFETCH_SITE_SCHEMA],
            multi: true,
        },
    ]);
    const notes = new NotesDownloads();
    let sections: CourseSectionRecord[] = [];

    const start = (): void => {
        CoreCourseModulePrefetchDelegate.initialize();
        CoreCourseModulePrefetchDelegate.registerHandler(notes);
    };

    beforeAll(() => {
        Object.assign(accounts.server.functions, {
            core_course_get_contents: () => sections,
            core_course_get_course_module: ({ cmid }: Record<string, string>) => ({
                cm: { id: Number(cmid), course: COURSE_ID, modname: 'notes', section: 1, instance: Number(cmid) },
                warnings: [],
            }),
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_course_check_updates: () => ({ instances: [], warnings: [] }),
        });
        start();
    });

    return {
        ...accounts,
        notes,
        start,
        async setModules(...ids) {
            const modules = ids.map(id => ({ id, name: `Notes ${id}`, modname: 'notes' })) as CourseModuleRecord[];
            sections = [{ id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules }];

            await CoreCourse.invalidateSections(COURSE_ID);

            return CoreCourse.getSectionsModules(await CoreCourse.getSections(COURSE_ID, false, true));
        },
        async enter(username) {
            const site = await accounts.signIn(username);
            await Promise.all([CoreCourseModulePrefetchDelegate.updateHandlers(), CoreFilterDelegate.updateHandlers()]);

            return site.getId();
        },
    };
}
