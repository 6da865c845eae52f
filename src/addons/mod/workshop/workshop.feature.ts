import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import {
    ASSESSMENTS_TABLE,
    EVALUATE_ASSESSMENTS_TABLE,
    EVALUATE_SUBMISSIONS_TABLE,
    OFFLINE_SITE_SCHEMA,
    SUBMISSIONS_TABLE,
} from './services/database/workshop';
import { AddonModWorkshopModuleHandler, AddonModWorkshopModuleHandlerService } from './services/handlers/module';
import { AddonModWorkshopPrefetchHandler } from './services/handlers/prefetch';

const { PAGE_NAME } = AddonModWorkshopModuleHandlerService;
const SUBMISSION_PATH = `${PAGE_NAME}/:courseId/:cmId/:submissionId`;

export const AddonModWorkshopModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(
        PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModWorkshopIndexComponent,
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${SUBMISSION_PATH}/edit`,
            loadComponent: async () => (await import('./pages/edit/edit')).AddonModWorkshopEditSubmissionPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${SUBMISSION_PATH}/assessment/:assessmentId`,
            loadComponent: async () => (await import('./pages/assessment/assessment')).AddonModWorkshopAssessmentPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: SUBMISSION_PATH,
            loadComponent: async () => (await import('./pages/submission/submission')).AddonModWorkshopSubmissionPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModWorkshopModuleHandler.instance,
            downloads: AddonModWorkshopPrefetchHandler.instance,
            instanceIdParam: 'w',
        });
        registerOutboxes(
            [ASSESSMENTS_TABLE, EVALUATE_ASSESSMENTS_TABLE, EVALUATE_SUBMISSIONS_TABLE, SUBMISSIONS_TABLE].map(
                table => ({ table }),
            ),
            async () => (await import('./services/workshop-sync')).AddonModWorkshopSync,
        );
    }),
]);
