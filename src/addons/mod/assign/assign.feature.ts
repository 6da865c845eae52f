import { makeEnvironmentProviders } from '@angular/core';
import type { Route } from '@angular/router';
import { provideTemplateParts } from '@core/features/compile/template-parts';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CoreScreen } from '@core/services/screen';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { conditionalRoutes, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { OFFLINE_SITE_SCHEMA, SUBMISSIONS_GRADES_TABLE, SUBMISSIONS_TABLE } from './services/database/assign';
import { AddonModAssignModuleHandler, AddonModAssignModuleHandlerService } from './services/handlers/module';
import { AddonModAssignPrefetchHandler } from './services/handlers/prefetch';
import { AddonModAssignPushClickHandler } from './services/handlers/push-click';

const { PAGE_NAME } = AddonModAssignModuleHandlerService;
const PATH = `${PAGE_NAME}/:courseId/:cmId`;

const getReviewRoute = (path: string): Route => ({
    path,
    loadComponent: async () =>
        (await import('./pages/submission-review/submission-review')).AddonModAssignSubmissionReviewPage,
    canDeactivate: [CanLeaveGuard],
});

export const AddonModAssignModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModAssignIndexComponent),
    provideTemplateParts(
        'addon-mod-assign',
        async () => (await import('./components/components.module')).AddonModAssignComponentsModule,
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PATH}/edit`,
            loadComponent: async () => (await import('./pages/edit/edit')).AddonModAssignEditPage,
            canDeactivate: [CanLeaveGuard],
        },
        {
            path: `${PATH}/submission`,
            loadComponent: async () =>
                (await import('./pages/submission-list/submission-list')).AddonModAssignSubmissionListPage,
            children: conditionalRoutes([getReviewRoute(':submitId')], () => CoreScreen.isTablet),
        },
        ...conditionalRoutes([getReviewRoute(`${PATH}/submission/:submitId`)], () => CoreScreen.isMobile),
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModAssignModuleHandler.instance,
            downloads: AddonModAssignPrefetchHandler.instance,
        });
        registerOutboxes(
            [{ table: SUBMISSIONS_TABLE }, { table: SUBMISSIONS_GRADES_TABLE }],
            async () => (await import('./services/assign-sync')).AddonModAssignSync,
        );
        CorePushNotificationsDelegate.registerClickHandler(AddonModAssignPushClickHandler.instance);
    }),
]);
