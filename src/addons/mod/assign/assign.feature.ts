/*
 * Registers the assignment activity with the app through one list of environment providers. The
 * activity type brings its screen, downloads, offline tables and sync; after it come the template
 * parts, the page routes and a click handler for push notifications. Pages, components and the
 * sync class are imported when their loaders run, whereas the prefetch and click handlers are
 * imported along with this list. The routes share one path prefix, and the page for a single
 * submission has its place chosen by screen size.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Route } from '@angular/router';
import { CoreConstants } from '@core/constants';
import { provideTemplateParts } from '@core/features/compile/template-parts';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { CoreScreen } from '@core/services/screen';
import { onAppStart } from '@core/utils/feature';
import { conditionalRoutes, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { OFFLINE_SITE_SCHEMA, SUBMISSIONS_GRADES_TABLE, SUBMISSIONS_TABLE } from './services/database/assign';
import { AddonModAssignPrefetchHandler } from './services/handlers/prefetch';
import { AddonModAssignPushClickHandler } from './services/handlers/push-click';

const PATH = 'mod_assign/:courseId/:cmId';

/**
 * Builds the route twice from one definition: with ':submitId' as a child of the submission list
 * on tablets, and with the full path as a route of its own on phones. Both lead to the same URL,
 * such as mod_assign/5/12/submission/7, and both keep CanLeaveGuard.
 */
const getReviewRoute = (path: string): Route => ({
    path,
    loadComponent: async () =>
        (await import('./pages/submission-review/submission-review')).AddonModAssignSubmissionReviewPage,
    canDeactivate: [CanLeaveGuard],
});

export const AddonModAssignModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModAssign',
        modName: 'assign',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_ASSESSMENT,
        },
        loadScreen: async () => (await import('./components/index/index')).AddonModAssignIndexComponent,
        // Wrapped in a function, so the instance is asked for when this is called and not while
        // the list is being built.
        downloads: () => AddonModAssignPrefetchHandler.instance,
        schemas: [OFFLINE_SITE_SCHEMA],
        outboxes: [{ table: SUBMISSIONS_TABLE }, { table: SUBMISSIONS_GRADES_TABLE }],
        loadSync: async () => (await import('./services/assign-sync')).AddonModAssignSync,
    }),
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
            ...renewedPageRoute(
                ['status', 'groupId'],
                async () => (await import('./pages/submission-list/submission-list')).AddonModAssignSubmissionListPage,
            ),
            children: conditionalRoutes([getReviewRoute(':submitId')], () => CoreScreen.isTablet),
        },
        ...conditionalRoutes([getReviewRoute(`${PATH}/submission/:submitId`)], () => CoreScreen.isMobile),
    ]),
    onAppStart(() => {
        // The instance is first read inside this callback, not when the module is evaluated.
        CorePushNotificationsDelegate.registerClickHandler(AddonModAssignPushClickHandler.instance);
    }),
]);
