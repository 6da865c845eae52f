import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';

/** Opens, from the first page of a tab, what the user wanted when the main menu had not started yet. */
export class CoreMainMenuDeepLinkManager {
    private url = CoreNavigator.getRouteParam('urlToOpen');
    private path = CoreNavigator.getRouteParam('redirectPath');
    private readonly options = CoreNavigator.getRouteObjectParam<NavigationOptions>('redirectOptions');

    /** Does nothing from the second time on. */
    treatLink(): void {
        const { url, path } = this;

        this.url = undefined;
        this.path = undefined;
        if (path || url) {
            // Whoever reloads the page later doesn't want to be taken there again.
            history.replaceState(history.state, '', location.pathname);
        }

        if (path) {
            void CoreNavigator.navigateToSitePath(path, {
                ...this.options,
                // The page stays inside of this tab, with the way back to it.
                reset: false,
                replace: false,
                preferCurrentTab: this.options?.preferCurrentTab ?? true,
            });
        } else if (url) {
            void this.openUrl(url);
        }
    }

    private async openUrl(url: string): Promise<void> {
        const site = CoreSites.getCurrentSite();

        if (!(await CoreContentLinksHelper.handleLink(url, undefined, true)) && site?.containsUrl(url)) {
            await site.openInBrowserWithAutoLogin(url);
        }
    }
}
