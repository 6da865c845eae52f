import { inject, Injector, makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { CoreCourse } from './services/course';
import { SITE_SCHEMA } from './services/database/course';
import { OFFLINE_SITE_SCHEMA } from './services/database/course-offline';
import { PREFETCH_SITE_SCHEMA } from './services/database/module-prefetch';
import { CoreCourseModulePrefetchDelegate } from './services/module-prefetch-delegate';

export const CoreCourseModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA, PREFETCH_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'course/:courseId',
            loadChildren: async () => {
                const injector = inject(Injector);

                return (await import('./course.routes')).getCourseRoutes(injector);
            },
        },
    ]),
    onAppStart(() => {
        CoreCourse.initialize();
        CoreCourseModulePrefetchDelegate.initialize();
    }),
]);
