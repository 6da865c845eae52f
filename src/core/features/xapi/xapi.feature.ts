/*
 * Adds the xAPI tables to the site schemas; `multi` lets other features provide theirs too.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { SITE_SCHEMA } from './services/database/xapi';

export const CoreXAPIModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
]);
