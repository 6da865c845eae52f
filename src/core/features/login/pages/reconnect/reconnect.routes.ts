/*
 * Maps the empty path to the reconnect page, wrapped by `renewedPageRoute` with the `siteId`
 * parameter.
 */
import type { Routes } from '@angular/router';
import { renewedPageRoute } from '@core/components/renewed-page/renewed-page';
import { CoreLoginReconnectPage } from './reconnect';

export const CoreLoginReconnectLazyModule: Routes = [
    { path: '', ...renewedPageRoute(['siteId'], () => CoreLoginReconnectPage) },
];
