/*
 * Ties wikis into the app, partly through providers and partly through what is registered when the
 * app starts. The providers add the table for waiting pages and the routes, whose screens are
 * loaded on demand. At the start, the activity type, the link handlers, the tag area and the
 * outbox are handed to the delegates and registries that call them later.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CoreTagFeedAreaHandler } from '@core/features/tag/classes/feed-area-handler';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { NEW_PAGES_TABLE_NAME, OFFLINE_SITE_SCHEMA } from './services/database/wiki';
import {
    AddonModWikiCreateLinkHandler,
    AddonModWikiEditLinkHandler,
    AddonModWikiPageOrMapLinkHandler,
    getLinkParams,
} from './services/handlers/links';
import { AddonModWikiModuleHandler, AddonModWikiModuleHandlerService } from './services/handlers/module';
import { AddonModWikiPrefetchHandler } from './services/handlers/prefetch';

const { PAGE_NAME } = AddonModWikiModuleHandlerService;

/**
 * Shared by both edit routes, so that neither can be left without asking the guard.
 */
const EDIT_PAGE = {
    loadComponent: async () => (await import('./pages/edit/edit')).AddonModWikiEditPage,
    canDeactivate: [CanLeaveGuard],
};
/**
 * The wiki itself and a single page of it, under page/:hash, are the same component.
 */
const loadScreen = async () => (await import('./components/index/index')).AddonModWikiIndexComponent;

/**
 * The schema is a multi provider: it joins those of other features and replaces none.
 */
export const AddonModWikiModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, loadScreen),
    provideActivityPage(PAGE_NAME, loadScreen, { subPath: 'page/:hash' }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: `${PAGE_NAME}/:courseId/:cmId/edit`, ...EDIT_PAGE, data: { isForm: true } },
        { path: `${PAGE_NAME}/:courseId/:cmId/edit/:form`, ...EDIT_PAGE },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModWikiModuleHandler.instance,
            downloads: AddonModWikiPrefetchHandler.instance,
            instanceIdParam: 'wid',
            // A missing or empty value becomes undefined, while the text '0' is kept as the number
            // 0: group=3 and uid=0 give group 3 and user 0. The title is read from the whole url
            // by getLinkParams, as the link handlers' titles are, and not from the parameters
            // handed in.
            getLinkOptions: ({ group, uid }, url) => ({
                params: {
                    groupId: group ? Number(group) : undefined,
                    userId: uid ? Number(uid) : undefined,
                    pageTitle: getLinkParams(url)['title'] || undefined,
                },
            }),
        });
        CoreContentLinksDelegate.registerHandler(AddonModWikiCreateLinkHandler);
        CoreContentLinksDelegate.registerHandler(AddonModWikiEditLinkHandler);
        CoreContentLinksDelegate.registerHandler(AddonModWikiPageOrMapLinkHandler);
        CoreTagAreaDelegate.registerHandler(
            new CoreTagFeedAreaHandler('AddonModWikiTagAreaHandler', 'mod_wiki/wiki_pages'),
        );
        // The registry gets the name of the table where new pages wait and a function that brings
        // the service to send them, which is imported when that function is called.
        registerOutboxes(
            [{ table: NEW_PAGES_TABLE_NAME }],
            async () => (await import('./services/wiki-sync')).AddonModWikiSync,
        );
    }),
]);
