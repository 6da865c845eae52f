import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { CoreFramedPages } from '@core/services/framed-pages';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import type { ScoTracks } from './classes/data-model-12';
import { SITE_SCHEMA, UNSENT_TABLE_NAME } from './services/database/offline';
import { AddonModScormGradeLinkHandler, AddonModScormPlayerLinkHandler } from './services/handlers/links';
import { AddonModScormModuleHandler, AddonModScormModuleHandlerService } from './services/handlers/module';
import { AddonModScormPrefetchHandler } from './services/handlers/prefetch';
import type { AboutTracks } from './services/keep-tracks';

const { PAGE_NAME } = AddonModScormModuleHandlerService;

export const AddonModScormModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModScormIndexComponent),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: `${PAGE_NAME}/:courseId/:cmId/player`,
            loadComponent: async () => (await import('./pages/player/player')).AddonModScormPlayerPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModScormModuleHandler.instance,
            downloads: AddonModScormPrefetchHandler.instance,
            instanceIdParam: 'a',
            hasContentFiles: true,
        });
        CoreContentLinksDelegate.registerHandler(AddonModScormGradeLinkHandler);
        CoreContentLinksDelegate.registerHandler(AddonModScormPlayerLinkHandler);

        registerOutboxes(
            [{ table: UNSENT_TABLE_NAME }],
            async () => (await import('./services/scorm-sync')).AddonModScormSync,
        );
        CoreFramedPages.registerProgram<ScoTracks, AboutTracks>('scorm', async result =>
            (await import('./services/keep-tracks')).keepTracks(result),
        );
    }),
]);
