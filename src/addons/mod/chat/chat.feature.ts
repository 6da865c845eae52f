import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { AddonModChatModuleHandler, AddonModChatModuleHandlerService } from './services/handlers/module';
import { AddonModChatPrefetchHandler } from './services/handlers/prefetch';

const { PAGE_NAME } = AddonModChatModuleHandlerService;

export const AddonModChatModule = makeEnvironmentProviders([
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModChatIndexComponent),
    provideActivityPage(
        PAGE_NAME,
        async () => (await import('./components/sessions/sessions')).AddonModChatSessionsComponent,
        { subPath: 'sessions', ownsNavigation: true },
    ),
    provideActivityPage(
        PAGE_NAME,
        async () =>
            (await import('./components/session-messages/session-messages')).AddonModChatSessionMessagesComponent,
        { subPath: 'sessions/:start/:end', ownsNavigation: true },
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PAGE_NAME}/:courseId/:cmId/chat`,
            loadComponent: async () => (await import('./pages/chat/chat')).AddonModChatChatPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModChatModuleHandler.instance,
            downloads: AddonModChatPrefetchHandler.instance,
            instanceIdParam: 'c',
        });
    }),
]);
