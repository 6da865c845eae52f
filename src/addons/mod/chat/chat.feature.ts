/*
 * Registers chats with the app: the activity type, two pages for past sessions, and the route to
 * the chat room. The screens are imported on demand, so starting the app doesn't load them. The
 * room has a route of its own instead of an activity page, and its guard is asked before the user
 * leaves.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { provideActivityPage, provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonModChatPrefetchHandler } from './services/handlers/prefetch';

/**
 * The features are merged in order, so the two set here win over the same keys in the shared list.
 */
export const AddonModChatModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModChat',
        modName: 'chat',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
        },
        loadScreen: async () => (await import('./components/index/index')).AddonModChatIndexComponent,
        // Wrapped in a function so that the handler's instance is looked up on use, not while this
        // list is being built.
        downloads: () => AddonModChatPrefetchHandler.instance,
        instanceIdParam: 'c',
    }),
    provideActivityPage(
        'mod_chat',
        async () => (await import('./components/sessions/sessions')).AddonModChatSessionsComponent,
        { subPath: 'sessions', ownsNavigation: true },
    ),
    provideActivityPage(
        'mod_chat',
        async () =>
            (await import('./components/session-messages/session-messages')).AddonModChatSessionMessagesComponent,
        { subPath: 'sessions/:start/:end', ownsNavigation: true },
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'mod_chat/:courseId/:cmId/chat',
            loadComponent: async () => (await import('./pages/chat/chat')).AddonModChatChatPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
]);
