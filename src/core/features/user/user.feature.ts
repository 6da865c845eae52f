import { makeEnvironmentProviders } from '@angular/core';
import { type Route, ROUTES } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { registerOutboxes } from '@core/services/outbox-job';
import { CoreScreen } from '@core/services/screen';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { onAppStart } from '@core/utils/feature';
import { conditionalRoutes, COURSE_INDEX_ROUTES, MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { CHANGED_PREFERENCES, OFFLINE_SITE_SCHEMA, SITE_SCHEMA } from './services/database/user';
import { CoreUserCourseOptionHandler, CoreUserCourseOptionHandlerService } from './services/handlers/course-option';
import { CoreUserParticipantsLinkHandler } from './services/handlers/participants-link';
import { CoreUserProfileLinkHandler } from './services/handlers/profile-link';
import { CoreUserProfileMailHandler } from './services/handlers/profile-mail';
import { CoreUserTagAreaHandler } from './services/handlers/tag-area';
import { CoreUserDelegate } from './services/user-delegate';
import { CoreUserHelper } from './services/user-helper';

const participantsPath = CoreUserCourseOptionHandlerService.PAGE_NAME;

const getParticipantRoute = (path: string): Route => ({
    path,
    data: { swipeManagerSource: 'participants' },
    loadComponent: async () => (await import('./pages/profile/profile')).CoreUserProfilePage,
});

export const CoreUserModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: 'user', loadChildren: async () => (await import('./user.routes')).CoreUserLazyModule },
    ]),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        children: [
            {
                path: participantsPath,
                loadComponent: async () => (await import('./pages/participants/participants')).CoreUserParticipantsPage,
                children: conditionalRoutes([getParticipantRoute(':userId')], () => CoreScreen.isTablet),
            },
        ],
        siblings: conditionalRoutes([getParticipantRoute(`${participantsPath}/:userId`)], () => CoreScreen.isMobile),
    }),
    {
        provide: ROUTES,
        multi: true,
        useValue: [
            {
                path: 'user/completeprofile',
                ...renewedPageRoute(
                    ['siteId'],
                    async () => (await import('./pages/complete-profile/complete-profile')).CoreUserCompleteProfilePage,
                ),
            },
        ],
    },
    onAppStart(() => {
        CoreUserDelegate.registerHandler(CoreUserProfileMailHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreUserProfileLinkHandler.instance);
        CoreContentLinksDelegate.registerHandler(CoreUserParticipantsLinkHandler.instance);
        registerOutboxes([CHANGED_PREFERENCES], async () => (await import('./services/user-sync')).CoreUserSync);
        CoreTagAreaDelegate.registerHandler(CoreUserTagAreaHandler.instance);
        CoreCourseOptionsDelegate.registerHandler(CoreUserCourseOptionHandler.instance);
        CoreEvents.on(CoreEvents.USER_NOT_FULLY_SETUP, ({ siteId }) => CoreUserHelper.openCompleteProfile(siteId));
    }),
]);
