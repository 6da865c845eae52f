/*
 * Registers the table of past searches with the site schemas; `multi` adds it to those of other
 * features instead of replacing them.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { SITE_SCHEMA } from './services/database/search-history';
import { CoreSearchHistoryProvider } from './services/search-history';

export const CORE_SEARCH_SERVICES = [CoreSearchHistoryProvider];

export const CoreSearchModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
]);
