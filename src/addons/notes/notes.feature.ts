/*
 * Connects the notes to the rest of the app: their tables, their routes, the entries in courses
 * and profiles, and the sending of what waits on the device. Providers are set up at once, while
 * handlers and outboxes are registered when the app starts.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { COURSE_INDEX_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { NOTES_DELETED_TABLE, NOTES_OFFLINE_SITE_SCHEMA, NOTES_TABLE } from './services/database/notes';
import { AddonNotesCourseOptionHandler, AddonNotesCourseOptionHandlerService } from './services/handlers/course-option';
import { AddonNotesUserHandler } from './services/handlers/user';

/**
 * Both routes share this loader. The import is dynamic, so the code of the page is fetched when
 * one of them is first opened.
 */
const loadChildren = async (): Promise<Routes> => (await import('./notes.routes')).AddonNotesLazyModule;

export const AddonNotesModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [NOTES_OFFLINE_SITE_SCHEMA], multi: true },
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        children: [{ path: AddonNotesCourseOptionHandlerService.PAGE_NAME, loadChildren }],
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: 'notes/:courseId', loadChildren, data: { hasOwnHeader: true } },
    ]),
    onAppStart(() => {
        CoreCourseOptionsDelegate.registerHandler(AddonNotesCourseOptionHandler.instance);
        CoreUserDelegate.registerHandler(AddonNotesUserHandler.instance);
        // The tables are named here directly, so that the sync service itself needs to be imported
        // only when the callback runs.
        registerOutboxes(
            [{ table: NOTES_TABLE }, { table: NOTES_DELETED_TABLE }],
            async () => (await import('./services/notes-sync')).AddonNotesSync,
        );
    }),
]);
