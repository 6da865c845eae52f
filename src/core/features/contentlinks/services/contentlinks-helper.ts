import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import type { CoreSite } from '@core/classes/site/site';
import { CoreNavigator } from '@core/services/navigator';
import { enterAccount } from '@core/services/site-gate';
import { CoreSites } from '@core/services/sites';
import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { type ContentLinkAction, CoreContentLinksDelegate } from './contentlinks-delegate';

/** Opens addresses inside the app where it can. */
@Injectable({ providedIn: 'root' })
export class CoreContentLinksHelperProvider {
    /** Whether `handleLink` would find something to do. */
    async canHandleLink(url: string, _courseId?: number, username?: string, checkRoot?: boolean): Promise<boolean> {
        try {
            if (checkRoot && (await CoreSites.isStoredRootURL(url, username)).site) {
                return true;
            }

            return !!(await this.getFirstValidActionFor(url, undefined, username));
        } catch {
            return false;
        }
    }

    async getFirstValidActionFor(
        url: string,
        courseId?: number,
        username?: string,
        data?: unknown,
    ): Promise<ContentLinkAction | undefined> {
        return this.getFirstValidAction(await CoreContentLinksDelegate.getActionsFor(url, courseId, username, data));
    }

    getFirstValidAction(actions?: ContentLinkAction[]): ContentLinkAction | undefined {
        return actions?.find(action => action?.sites?.length);
    }

    /** Lets the user choose the account that opens the link. */
    async goToChooseSite(url: string): Promise<void> {
        const { CoreContentLinksChooseSiteModalComponent } = await import('../components/choose-site/choose-site');

        await CoreDomUtils.openModal({
            component: CoreContentLinksChooseSiteModalComponent,
            componentProps: { url },
            cssClass: 'core-modal-fullscreen',
        });
    }

    /** @deprecated Use `CoreNavigator.navigateToSitePath`. */
    async goInSite(_navCtrl: unknown, pageName: string, pageParams?: Params, siteId?: string): Promise<void> {
        await CoreNavigator.navigateToSitePath(pageName, { params: pageParams, siteId });
    }

    /** Opens an address in the app if it can show what is there, else in the browser. */
    async openLink(url: string, checkRoot = false): Promise<void> {
        await CoreDomUtils.whileLoading(async () => {
            if (!(await this.handleLink(url, undefined, checkRoot, checkRoot))) {
                await ignoreErrors(CoreSites.getCurrentSite()?.openInBrowserWithAutoLogin(url));
            }
        });
    }

    /**
     * Opens an address, with the user's consent when it belongs to another account.
     *
     * @param checkRoot Takes a site's own address to that site.
     * @param openBrowserRoot Opens the current site's own address in the browser.
     * @returns Whether the address needs nothing more.
     */
    async handleLink(url: string, username?: string, checkRoot?: boolean, openBrowserRoot?: boolean): Promise<boolean> {
        if (CoreCustomURLSchemes.isCustomURL(url)) {
            try {
                await CoreCustomURLSchemes.handleCustomURL(url);
            } catch (error) {
                // Nobody else can do anything with it: whoever tried would ask the user a second time.
                CoreCustomURLSchemes.treatHandleCustomURLError(error as CoreCustomURLSchemesHandleError);
            }

            return true;
        }

        let action: ContentLinkAction | undefined;

        try {
            if (checkRoot) {
                const { site } = await CoreSites.isStoredRootURL(url, username);
                if (site) {
                    void ignoreErrors(this.handleRootURL(site, openBrowserRoot));

                    return true;
                }
            }

            action = await this.getFirstValidActionFor(url, undefined, username);
        } catch {
            return false;
        }

        if (!action?.sites) {
            return false;
        }

        const { question, sites } = action;
        const [siteId] = sites;
        // Most actions ask the site where the link leads, which answers only after signing in.
        const mustSignIn = sites.length === 1 && (await CoreSites.getSite(siteId)).isLoggedOut();

        try {
            await this.confirm(sites, mustSignIn ? undefined : question);
        } catch {
            return true;
        }

        if (mustSignIn) {
            void CoreNavigator.navigateToSiteHome({ siteId, params: { urlToOpen: url } });
        } else if (sites.length === 1) {
            void action.action(siteId);
        } else {
            void this.goToChooseSite(url);
        }

        return true;
    }

    /** Rejects when the user wants the link to do nothing. Of several accounts they choose one anyway. */
    private async confirm(siteIds: string[], question?: string): Promise<void> {
        if (siteIds.length === 1) {
            await enterAccount(siteIds[0]);
        }
        if (question) {
            await CoreDomUtils.showConfirm(question);
        }
    }

    async handleRootURL(site: CoreSite, openBrowserRoot?: boolean, checkToken?: boolean): Promise<void> {
        const currentSite = CoreSites.getCurrentSite();
        const isThere =
            currentSite?.getURL() === site.getURL() && (!checkToken || currentSite.getToken() === site.getToken());

        if (!isThere) {
            await enterAccount(site.getId());
            await CoreNavigator.navigateToSiteHome({ siteId: site.getId() });
        } else if (openBrowserRoot) {
            await site.openInBrowserWithAutoLogin(site.getURL());
        }
    }
}

export const CoreContentLinksHelper = makeSingleton(CoreContentLinksHelperProvider);
