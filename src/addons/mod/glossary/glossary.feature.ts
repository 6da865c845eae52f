/*
 * Sets up the glossary activity for dependency injection: its database schemas, its lazily loaded
 * pages and the handlers that are registered when the app starts. Two route helpers build the same
 * pages for several places in the app. The size of the screen decides where the pages of an entry
 * appear: as children beside a list on tablets, as routes of their own on phones. Registering a
 * service through a callback with a dynamic import doesn't load it yet.
 */
import { makeEnvironmentProviders } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CONTENTS_PAGE_NAME } from '@core/features/course/constants';
import { registerRatedResponse } from '@core/features/rating/services/rated-responses';
import { CoreTagFeedAreaHandler } from '@core/features/tag/classes/feed-area-handler';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { registerOutboxes } from '@core/services/outbox-job';
import { CoreScreen } from '@core/services/screen';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { GLOSSARY_RATINGS } from '@core/site-protocol/glossary';
import { onAppStart } from '@core/utils/feature';
import {
    conditionalRoutes,
    COURSE_CONTENTS_ROUTES,
    COURSE_INDEX_ROUTES,
    MAIN_MENU_TAB_ROUTES,
    provideModuleRoutes,
} from '@core/utils/routes';
import { PATH_IN_COURSE } from './component';
import { OFFLINE_ENTRIES_TABLE_NAME, OFFLINE_SITE_SCHEMA, SITE_SCHEMA } from './services/database/glossary';
import { AddonModGlossaryEditLinkHandler, AddonModGlossaryEntryLinkHandler } from './services/handlers/links';
import { AddonModGlossaryModuleHandler, AddonModGlossaryModuleHandlerService } from './services/handlers/module';
import { AddonModGlossaryPrefetchHandler } from './services/handlers/prefetch';

const { PAGE_NAME } = AddonModGlossaryModuleHandlerService;
/**
 * The edit page requires both parameters as numbers; without either it shows an error and goes
 * back.
 */
const PATH = `${PAGE_NAME}/:courseId/:cmId`;

/**
 * The guard asks the page's canLeave() before the route is left, so that typed work isn't dropped
 * without a question.
 */
const getEditRoute = (path: string): Routes[number] => ({
    path,
    loadComponent: async () => (await import('./pages/edit/edit')).AddonModGlossaryEditPage,
    canDeactivate: [CanLeaveGuard],
});

/** The pages that the list leads to: beside it on tablets, in its place on phones. */
const getEntryRoutes = (path = '', glossaryPathPrefix = ''): Routes => [
    getEditRoute(`${path}entry/:entrySlug/edit`),
    {
        path: `${path}entry/:entrySlug`,
        loadComponent: async () => (await import('./pages/entry/entry')).AddonModGlossaryEntryPage,
        data: { glossaryPathPrefix },
    },
];

/**
 * The route for a new entry stands outside conditionalRoutes(), so it exists on phones and tablets
 * alike. It has no entrySlug, which the edit page takes as an empty form. getEntryRoutes() joins
 * its prefix as it is, so a prefix has to bring its own slash at the end.
 */
export const AddonModGlossaryModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA], multi: true },
    provideActivityPage(
        PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModGlossaryIndexComponent,
        { children: conditionalRoutes(getEntryRoutes(), () => CoreScreen.isTablet) },
    ),
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        getEditRoute(`${PATH}/new`),
        ...conditionalRoutes(getEntryRoutes(`${PATH}/`), () => CoreScreen.isMobile),
    ]),
    // A course can be nothing but a glossary.
    provideModuleRoutes(COURSE_CONTENTS_ROUTES, {
        children: conditionalRoutes(getEntryRoutes(PATH_IN_COURSE, PATH_IN_COURSE), () => CoreScreen.isTablet),
    }),
    provideModuleRoutes(COURSE_INDEX_ROUTES, {
        siblings: conditionalRoutes(
            getEntryRoutes(`${CONTENTS_PAGE_NAME}/${PATH_IN_COURSE}`, PATH_IN_COURSE),
            () => CoreScreen.isMobile,
        ),
    }),
    onAppStart(() => {
        // The instances are asked for inside the start callback, so that merely importing this
        // file creates none of them.
        registerActivityType({
            handler: AddonModGlossaryModuleHandler.instance,
            downloads: AddonModGlossaryPrefetchHandler.instance,
            instanceIdParam: 'g',
        });
        CoreContentLinksDelegate.registerHandler(AddonModGlossaryEditLinkHandler);
        CoreContentLinksDelegate.registerHandler(AddonModGlossaryEntryLinkHandler);
        CoreTagAreaDelegate.registerHandler(
            new CoreTagFeedAreaHandler('AddonModGlossaryTagAreaHandler', 'mod_glossary/glossary_entries'),
        );
        // Entries that wait to be sent are in this table.
        registerOutboxes(
            [{ table: OFFLINE_ENTRIES_TABLE_NAME }],
            async () => (await import('./services/glossary-sync')).AddonModGlossarySync,
        );
        // The id of the rated item is the id of the entry here. The key has to be the one under
        // which the entry is cached, or the wrong answer would be looked up.
        registerRatedResponse(GLOSSARY_RATINGS.COMPONENT, async ({ itemid }) => {
            const { AddonModGlossary } = await import('./services/glossary');

            return AddonModGlossary.getEntryCacheKey(itemid);
        });
    }),
]);
