/*
 * Makes the database activity known to the app: its type with screen, downloads, offline tables
 * and sync, its routes, and what is registered at start for links, tags and ratings. The screen,
 * the pages and the sync are imported inside functions, so their code is loaded when it is first
 * needed. The handlers for links and downloads are imported at the top and come with this code.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityType } from '@core/features/course/activity-type';
import { ACTIVITY_FEATURES } from '@core/features/course/classes/module-base-handler';
import { registerRatedResponse } from '@core/features/rating/services/rated-responses';
import { CoreTagFeedAreaHandler } from '@core/features/tag/classes/feed-area-handler';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { DATA_RATINGS } from '@core/site-protocol/data';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA, DATA_ENTRY_TABLE } from './services/database/data';
import { DATA_LINK_HANDLERS } from './services/handlers/links';
import { AddonModDataPrefetchHandler } from './services/handlers/prefetch';

const PATH = 'mod_data/:courseId/:cmId';
/**
 * Shared by the routes for a new and for an existing entry, so that CanLeaveGuard is asked before
 * either form is left.
 */
const EDIT_PAGE = {
    ...renewedPageRoute(['group'], async () => (await import('./pages/edit/edit')).AddonModDataEditPage),
    canDeactivate: [CanLeaveGuard],
};

export const AddonModDataModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModData',
        modName: 'data',
        supportedFeatures: {
            ...ACTIVITY_FEATURES,
            [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
            [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COLLABORATION,
        },
        loadScreen: async () => (await import('./components/index/index')).AddonModDataIndexComponent,
        downloads: () => AddonModDataPrefetchHandler.instance,
        instanceIdParam: 'd',
        // Turns the text from a link into a number: 4 is passed on as 4, while a missing group, 0
        // or letters give undefined.
        getLinkOptions: ({ group }) => ({ params: { group: Number(group) || undefined } }),
        schemas: [ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA],
        outboxes: [{ table: DATA_ENTRY_TABLE }],
        loadSync: async () => (await import('./services/data-sync')).AddonModDataSync,
    }),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: `${PATH}/edit`, ...EDIT_PAGE, data: { isForm: true } },
        { path: `${PATH}/edit/:entryId`, ...EDIT_PAGE },
        {
            path: `${PATH}/:entryId`,
            // Angular takes the first route that matches, so this one has to stand after the edit
            // route, or the word edit would be read as the id of an entry.
            loadComponent: async () => (await import('./pages/entry/entry')).AddonModDataEntryPage,
        },
    ]),
    onAppStart(() => {
        DATA_LINK_HANDLERS.forEach(handler => CoreContentLinksDelegate.registerHandler(handler));
        CoreTagAreaDelegate.registerHandler(
            new CoreTagFeedAreaHandler('AddonModDataTagAreaHandler', 'mod_data/data_records'),
        );
        // Leads from a rating to the stored answer that holds its entry. The rating knows the
        // course module, but the cache key is made with the database's own id, so the database is
        // looked up first.
        registerRatedResponse(DATA_RATINGS.COMPONENT, async ({ courseid, instanceid, itemid }, siteId) => {
            const { AddonModData } = await import('./services/data');
            // A stored answer is good enough, as just the id is taken from it. The site is passed
            // along because a rating need not belong to the current one.
            const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
            const { id } = await AddonModData.getDatabase(courseid, instanceid, options);

            return AddonModData.getEntryCacheKey(id, itemid);
        });
    }),
]);
