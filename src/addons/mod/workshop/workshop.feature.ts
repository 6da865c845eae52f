/*
 * Registers the workshop activity with the app: its features, screens, downloads, offline tables,
 * sync and routes. Screens, template parts and the sync service are imported inside functions, so
 * their code is loaded when first needed. The table definitions and the prefetch handler are
 * imported directly and load together with this registration.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { provideTemplateParts } from '@core/features/compile/template-parts';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import {
    ASSESSMENTS_TABLE,
    EVALUATE_ASSESSMENTS_TABLE,
    EVALUATE_SUBMISSIONS_TABLE,
    OFFLINE_SITE_SCHEMA,
    SUBMISSIONS_TO_SEND,
} from './services/database/workshop';
import { AddonModWorkshopPrefetchHandler } from './services/handlers/prefetch';

/**
 * The common start of all three routes, so that the editing and assessment pages lie below the
 * submission they belong to. Renaming a placeholder changes the parameter name for all three
 * pages.
 */
const SUBMISSION_PATH = 'mod_workshop/:courseId/:cmId/:submissionId';

export const AddonModWorkshopModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModWorkshop',
        modName: 'workshop',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GROUPS]: true,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_ASSESSMENT,
        },
        loadScreen: async () => (await import('./components/index/index')).AddonModWorkshopIndexComponent,
        // A function, so that the handler's instance is only fetched when somebody asks for it and
        // not while the providers are being put together.
        downloads: () => AddonModWorkshopPrefetchHandler.instance,
        instanceIdParam: 'w',
        // A link carries the group as text: `12` becomes the number 12, while 0, a missing group
        // or something that is not a number becomes undefined, which means no group is chosen.
        getLinkOptions: ({ group }) => ({ params: { group: Number(group) || undefined } }),
        schemas: [OFFLINE_SITE_SCHEMA],
        outboxes: [
            SUBMISSIONS_TO_SEND,
            ...[ASSESSMENTS_TABLE, EVALUATE_ASSESSMENTS_TABLE, EVALUATE_SUBMISSIONS_TABLE].map(table => ({ table })),
        ],
        // Hands over the singleton wrapper, not the provider class.
        loadSync: async () => (await import('./services/workshop-sync')).AddonModWorkshopSync,
    }),
    provideTemplateParts(
        'addon-mod-workshop',
        async () => (await import('./components/components.module')).AddonModWorkshopComponentsModule,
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
            // Has the same guard as the two pages below it, so the router asks `CanLeaveGuard`
            // before any of the three is left.
            loadComponent: async () => (await import('./pages/submission/submission')).AddonModWorkshopSubmissionPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
]);
