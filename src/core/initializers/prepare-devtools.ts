/*
 * Copies CoreBrowser itself and four service instances onto the global window object, where they
 * can be called by name, but only if developer tools are enabled.
 */
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreDB } from '@core/services/db';
import { CoreCustomURLSchemes } from '@core/services/urlschemes';
import { CoreBrowser } from '@core/singletons/browser';

/** Puts services within reach of the browser's console. */
export default function prepareDevtools(): void {
    // Checked once per call: enabling the tools later exposes nothing until this runs again.
    if (CoreConstants.enableDevTools()) {
        Object.assign(window, {
            browser: CoreBrowser,
            appProvider: CoreApp.instance,
            configProvider: CoreConfig.instance,
            dbProvider: CoreDB.instance,
            urlSchemes: CoreCustomURLSchemes.instance,
        });
    }
}
