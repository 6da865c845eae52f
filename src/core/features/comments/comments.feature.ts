/*
 * Hooks comments into the app: the site tables for unsent comments and deletions, the "comments"
 * route in the main menu tabs, and the outboxes for both tables.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { registerOutboxes } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { COMMENTS_DELETED_TABLE, COMMENTS_OFFLINE_SITE_SCHEMA, COMMENTS_TABLE } from './services/database/comments';

/**
 * The routes and the sync service are imported inside functions, so their code loads when first
 * needed. multi adds the schema to those of other features.
 */
export const CoreCommentsModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [COMMENTS_OFFLINE_SITE_SCHEMA], multi: true },
    provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        { path: 'comments', loadChildren: async () => (await import('./comments.routes')).CoreCommentsLazyModule },
    ]),
    onAppStart(() =>
        registerOutboxes(
            [{ table: COMMENTS_TABLE }, { table: COMMENTS_DELETED_TABLE }],
            async () => (await import('./services/comments-sync')).CoreCommentsSync,
        ),
    ),
]);
