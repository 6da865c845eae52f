import { makeEnvironmentProviders } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { forgetRatedThings } from '@core/features/rating/services/forget-rated';
import { CoreTagFeedAreaHandler } from '@core/features/tag/classes/feed-area-handler';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { DATA_RATINGS } from '@core/site-protocol/data';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA, DATA_ENTRY_TABLE } from './services/database/data';
import { DATA_LINK_HANDLERS } from './services/handlers/links';
import { AddonModDataModuleHandler, AddonModDataModuleHandlerService } from './services/handlers/module';
import { AddonModDataPrefetchHandler } from './services/handlers/prefetch';

const { PAGE_NAME } = AddonModDataModuleHandlerService;
const PATH = `${PAGE_NAME}/:courseId/:cmId`;
const EDIT_PAGE = {
    loadComponent: async () => (await import('./pages/edit/edit')).AddonModDataEditPage,
    canDeactivate: [CanLeaveGuard],
};

export const AddonModDataModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(PAGE_NAME, async () => (await import('./components/index/index')).AddonModDataIndexComponent),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: `${PATH}/edit`, ...EDIT_PAGE, data: { isForm: true } },
        { path: `${PATH}/edit/:entryId`, ...EDIT_PAGE },
        {
            path: `${PATH}/:entryId`,
            loadComponent: async () => (await import('./pages/entry/entry')).AddonModDataEntryPage,
        },
    ]),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModDataModuleHandler.instance,
            downloads: AddonModDataPrefetchHandler.instance,
            instanceIdParam: 'd',
        });
        DATA_LINK_HANDLERS.forEach(handler => CoreContentLinksDelegate.registerHandler(handler));
        CoreTagAreaDelegate.registerHandler(
            new CoreTagFeedAreaHandler('AddonModDataTagAreaHandler', 'mod_data/data_records'),
        );
        registerOutboxes(
            [{ table: DATA_ENTRY_TABLE }],
            async () => (await import('./services/data-sync')).AddonModDataSync,
        );
        forgetRatedThings(DATA_RATINGS.COMPONENT, async ({ courseId, instanceId, siteId }) => {
            const { AddonModData } = await import('./services/data');
            const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
            const { id } = await AddonModData.getDatabase(courseId, instanceId, options);
            await AddonModData.invalidateDatabaseWSData(id, siteId);
        });
    }),
]);
