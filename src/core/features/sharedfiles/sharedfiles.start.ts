/*
 * Provides the routes for shared files at the top level, where they work without an account, and
 * on iOS starts the search for files when the app starts. The services are imported only there, so
 * other platforms don't load them for this.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { ROUTES } from '@angular/router';
import { CorePlatform } from '@core/services/platform';
import { onAppStart } from '@core/utils/feature';
import { SHAREDFILES_PAGE_NAME } from './constants';

/** Files can come before anybody has signed in. */
export const CoreSharedFilesStartModule = makeEnvironmentProviders([
    {
        provide: ROUTES,
        multi: true,
        useValue: [
            {
                path: SHAREDFILES_PAGE_NAME,
                loadChildren: async () => (await import('./sharedfiles.routes')).CoreSharedFilesLazyModule,
            },
        ],
    },
    onAppStart(() => void (CorePlatform.isIOS() && initialize())),
]);

async function initialize(): Promise<void> {
    const [{ CoreSharedFiles }, { CoreSharedFilesHelper }] = await Promise.all([
        import('./services/sharedfiles'),
        import('./services/sharedfiles-helper'),
    ]);

    // Not waited for: the helper may start searching now, because reading a mark waits for the
    // database.
    void CoreSharedFiles.initializeDatabase();
    CoreSharedFilesHelper.initialize();
}
