/*
 * Puts the sign-in page in a child with an empty path, and imports it statically, so that it loads
 * together with the routes.
 */
import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreLoginCredentialsPage } from './credentials';

export const CoreLoginCredentialsLazyModule: Routes = [
    { path: '', ...renewedPageRoute(['siteUrl'], () => CoreLoginCredentialsPage) },
];
