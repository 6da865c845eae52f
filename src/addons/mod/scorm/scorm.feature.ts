/*
 * Registers the learning package activity with the app: its screen, downloads, tables, outbox,
 * sync, player route, link handlers and the program for framed pages. The screen, the player, the
 * sync and the keeping of tracks are imported only when they are first needed, while the link and
 * download handlers are there from the start.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { CoreFramedPages } from '@core/services/framed-pages';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import type { ScoTracks } from './classes/data-model-12';
import { SITE_SCHEMA, UNSENT_TABLE_NAME } from './services/database/offline';
import { AddonModScormGradeLinkHandler, AddonModScormPlayerLinkHandler } from './services/handlers/links';
import { AddonModScormPrefetchHandler } from './services/handlers/prefetch';
import type { AboutTracks } from './services/keep-tracks';

export const AddonModScormModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModScorm',
        modName: 'scorm',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_CONTENT,
        },
        // A function with an import inside, so that the code of the screen is loaded on demand;
        // loadSync and loadComponent below work the same way.
        loadScreen: async () => (await import('./components/index/index')).AddonModScormIndexComponent,
        downloads: () => AddonModScormPrefetchHandler.instance,
        instanceIdParam: 'a',
        hasContentFiles: true,
        schemas: [SITE_SCHEMA],
        outboxes: [{ table: UNSENT_TABLE_NAME }],
        loadSync: async () => (await import('./services/scorm-sync')).AddonModScormSync,
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: 'mod_scorm/:courseId/:cmId/player',
            loadComponent: async () => (await import('./pages/player/player')).AddonModScormPlayerPage,
            canDeactivate: [CanLeaveGuard],
        },
    ]),
    onAppStart(() => {
        CoreContentLinksDelegate.registerHandler(AddonModScormGradeLinkHandler);
        CoreContentLinksDelegate.registerHandler(AddonModScormPlayerLinkHandler);

        // Takes what a framed page has saved, under the name 'scorm', and hands it to keepTracks.
        CoreFramedPages.registerProgram<ScoTracks, AboutTracks>('scorm', async result =>
            (await import('./services/keep-tracks')).keepTracks(result),
        );
    }),
]);
