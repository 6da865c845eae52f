/*
 * Wires the course feature into the app as one set of environment providers. Site schemas and the
 * route below the main menu's tabs are plain providers, while everything that needs running
 * services waits in the callback given to onAppStart. That callback starts the course and prefetch
 * services, then hands outboxes, a cron handler, a tag area handler and the course formats to
 * their registries. Pages and synchronisation code come in by dynamic imports, so they are loaded
 * when first asked for.
 */
import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { registerCourseFormats } from './format/formats';
import { CoreCourse } from './services/course';
import { SITE_SCHEMA } from './services/database/course';
import { MANUAL_COMPLETION_TABLE, OFFLINE_SITE_SCHEMA } from './services/database/course-offline';
import { ACTIVITY_LOG_TABLE, SITE_SCHEMA as LOG_SITE_SCHEMA } from './services/database/log';
import { PREFETCH_SITE_SCHEMA } from './services/database/module-prefetch';
import { CoreCourseTagAreaHandler } from './services/handlers/course-tag-area';
import { CoreCourseLogCronHandler } from './services/handlers/log-cron';
import { CoreCourseModulePrefetchDelegate } from './services/module-prefetch-delegate';

/**
 * With multi the four schemas join those that other features provide under the same token. Without
 * it this provider would clash with theirs.
 */
export const CoreCourseModule = makeEnvironmentProviders([
    {
        provide: CORE_SITE_SCHEMAS,
        useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA, PREFETCH_SITE_SCHEMA, LOG_SITE_SCHEMA],
        multi: true,
    },
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'course/:courseId',
            // For "course/5/contents" this route takes "course/5", and the routes loaded here are
            // matched against "contents".
            loadChildren: async () => {
                // This has to come before the first await: inject() works only while the router's
                // call is still running synchronously, and would throw after the import.
                const injector = inject(Injector);

                return (await import('./course.routes')).getCourseRoutes(injector);
            },
        },
    ]),
    onAppStart(() => {
        CoreCourse.initialize();
        CoreCourseModulePrefetchDelegate.initialize();
        // The table is known from the start, but the service that sends its rows is imported only
        // when the function is called.
        registerOutboxes(
            [{ table: MANUAL_COMPLETION_TABLE }],
            async () => (await import('./services/sync')).CoreCourseSync,
        );
        registerOutboxes(
            [{ table: ACTIVITY_LOG_TABLE, isNote: true }],
            async () => (await import('./services/log-helper')).CoreCourseLogHelper,
        );
        CoreCronDelegate.register(CoreCourseLogCronHandler.instance);
        CoreTagAreaDelegate.registerHandler(CoreCourseTagAreaHandler.instance);
        registerCourseFormats();
    }),
]);
