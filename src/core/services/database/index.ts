/*
 * Hands the site schemas of core services to Angular's injector as one array under a single token.
 * As the provider is `multi`, others can add arrays under that token, and whoever injects it gets
 * a list of arrays, not a flat list of schemas.
 */
import type { Provider } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { SITE_SCHEMA as FILEPOOL_SITE_SCHEMA } from './filepool';
import { SITE_SCHEMA as FRAMED_PAGES_SITE_SCHEMA } from './framed-pages';
import { REFUSED_WORK_SITE_SCHEMA } from './refused-work';
import { SITE_SCHEMA as SITES_SITE_SCHEMA } from './sites';
import { SITE_SCHEMA as SYNC_SITE_SCHEMA } from './sync';

/** The tables that core services keep in the database of every account. */
export function getDatabaseProviders(): Provider[] {
    return [
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [
                FILEPOOL_SITE_SCHEMA,
                FRAMED_PAGES_SITE_SCHEMA,
                REFUSED_WORK_SITE_SCHEMA,
                SITES_SITE_SCHEMA,
                SYNC_SITE_SCHEMA,
            ],
            multi: true,
        },
    ];
}
