/*
 * Fills the side menu of the account in use and carries out its entries. On start it copies what
 * the site object already knows, then loads the logo on the side, and the name, the user's profile
 * and the entries of other features one after the other. Entries that lead away close the menu
 * first and act afterwards; those that leave the account first make sure that no page below may
 * hold unsaved input. Switching accounts is different: the list opens above the menu, which closes
 * only if the user has really left.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import { ReadingStrategy, type SiteInfo } from '@core/classes/site/types';
import { CoreUserAuthenticatedSupportConfig } from '@core/classes/support/authenticated-support-config';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreLoginHelper } from '@core/features/login/services/login-helper';
import { confirmBeingLockedOut } from '@core/features/login/services/login-helper/session';
import { CoreUserSupport } from '@core/features/user/services/support';
import { CoreUser } from '@core/features/user/services/user';
import {
    CoreUserDelegate,
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandlerData,
    type ProfileUser,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { ModalController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';

const LOGIN_LOGO = 'assets/img/login_logo.png';

/** The account in use: its profile and preferences, and the ways to another one. */
@Component({
    selector: 'core-main-menu-user-menu',
    imports: [CoreFormatTextDirective, CoreLinkDirective, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './user-menu.html',
    styleUrl: './user-menu.scss',
})
export class CoreMainMenuUserMenuComponent implements OnInit, OnDestroy {
    siteId = '';
    siteInfo?: SiteInfo;
    siteName = '';
    siteUrl = '';
    siteLogo?: string;
    /**
     * Says that the search is over, not that a logo was found: siteLogo may still be undefined.
     */
    siteLogoLoaded = false;
    /**
     * Set before the handlers are asked for, as their actions get it as an argument.
     */
    user?: ProfileUser;
    handlers: ProfileHandlerData[] = [];
    handlersLoaded = false;
    displaySwitchAccount = true;
    displayContactSupport = false;
    removeAccountOnLogout = false;

    private subscription?: Subscription;
    /**
     * Needed beside the subscription, which doesn't exist yet while the profile is loading.
     */
    private isDestroyed = false;

    async ngOnInit(): Promise<void> {
        const site = CoreSites.getRequiredCurrentSite();

        this.siteId = site.getId();
        this.siteInfo = site.getInfo();
        this.siteUrl = site.getURL();
        this.displaySwitchAccount = !site.isFeatureDisabled('NoDelegate_SwitchAccount');
        this.displayContactSupport = new CoreUserAuthenticatedSupportConfig(site).canContactSupport();
        this.removeAccountOnLogout = !!CoreConstants.CONFIG.removeaccountonlogout;
        // Not awaited, so a slow answer about the logo doesn't hold up the name and the entries.
        void this.loadSiteLogo();
        this.siteName = await site.getSiteName();

        if (this.siteInfo) {
            await this.loadUser(this.siteInfo);
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.subscription?.unsubscribe();
    }

    async openUserProfile(event: Event): Promise<void> {
        if (this.siteInfo) {
            // The modal has to be gone before the page changes underneath it. The other entries
            // keep the same order.
            await this.close(event);
            await CoreNavigator.navigateToSitePath('user/about', { params: { userId: this.siteInfo.userid } });
        }
    }

    async openPreferences(event: Event): Promise<void> {
        await this.close(event);
        await CoreNavigator.navigateToSitePath('preferences');
    }

    async handlerClicked(event: Event, handler: ProfileHandlerData): Promise<void> {
        if (this.user) {
            await this.close(event);
            // The context tells the handler that it was pressed in this menu.
            await handler.action(event, this.user, CoreUserDelegateContext.USER_MENU);
        }
    }

    async contactSupport(event: Event): Promise<void> {
        await this.close(event);
        await CoreUserSupport.contact();
    }

    async logout(event: Event): Promise<void> {
        if (this.warnIfPageBlocks()) {
            return;
        }
        // One question is asked, depending on what will happen. With removeAccountOnLogout it is
        // about deleting the account, otherwise about being locked out; a "no" to either ends
        // here, with the menu still open.
        if (this.removeAccountOnLogout ? !(await this.confirmRemoval()) : !(await confirmBeingLockedOut(true))) {
            return;
        }

        await this.close(event);
        // With forceLogout the account has to sign in again later. It stays on the device unless
        // removeAccount is true.
        await CoreSites.logout({ forceLogout: true, removeAccount: this.removeAccountOnLogout });
    }

    async switchAccounts(event: Event): Promise<void> {
        if (this.warnIfPageBlocks()) {
            return;
        }

        // The menu stays open for now, so close() isn't there to stop the event.
        event.preventDefault();
        event.stopPropagation();

        // The menu must be taken hold of before the list opens, because from then on the list is
        // the top modal.
        const menu = await ModalController.getTop();
        const { CoreLoginSitesComponent } = await import('@core/features/login/components/sites/sites');
        const hasLeft = await CoreDomUtils.openSideModal<boolean>({
            component: CoreLoginSitesComponent,
            cssClass: 'core-modal-lateral core-modal-lateral-sm',
        });

        // Somebody who closes the list without leaving comes back to the menu.
        if (hasLeft) {
            await menu?.dismiss();
        }
    }

    async addAccount(event: Event): Promise<void> {
        // The page is checked first, so nobody is asked about being locked out when leaving isn't
        // possible anyway.
        if (!this.warnIfPageBlocks() && (await confirmBeingLockedOut())) {
            await this.close(event);
            await CoreLoginHelper.goToAddSite(true, true);
        }
    }

    async close(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        // Without an id this closes the top modal. Callers wait for it, so what they do next
        // begins without the menu.
        await ModalController.dismiss();
    }

    private async loadSiteLogo(): Promise<void> {
        if (CoreConstants.CONFIG.forceLoginLogo) {
            this.siteLogo = LOGIN_LOGO;
        } else {
            // A logo that comes later than the menu would push the entries from under the finger.
            const readingStrategy = ReadingStrategy.STALE_WHILE_REVALIDATE;
            const site = CoreSites.getRequiredCurrentSite();
            // If the request fails, config is undefined and so is the logo, and the code still
            // goes on to set siteLogoLoaded.
            const config = await ignoreErrors(site.getPublicConfig({ readingStrategy }));

            this.siteLogo = config && CoreLoginHelper.getLogoUrl(config);
        }
        this.siteLogoLoaded = true;
    }

    private async loadUser({ userid, fullname }: SiteInfo): Promise<void> {
        // Without a profile, for example when the request fails, the id and name from the site's
        // info are enough to ask for the entries.
        this.user = (await ignoreErrors(CoreUser.getProfile(userid))) ?? { id: userid, fullname };
        // The menu may have been closed during the wait. ngOnDestroy has run by then and would
        // never end a subscription that starts now.
        if (this.isDestroyed) {
            return;
        }

        const { USER_MENU } = CoreUserDelegateContext;
        // The list can come several times while features are still being checked. Only entries
        // that open a page of their own are kept; those for communication, for instance, are left
        // out.
        this.subscription = CoreUserDelegate.getProfileHandlersFor(this.user, USER_MENU).subscribe(entries => {
            const handlers = entries
                .filter(({ type }) => type === CoreUserDelegateService.TYPE_NEW_PAGE)
                .map(({ data }) => data);

            // The list must not blink.
            if (JSON.stringify(handlers) !== JSON.stringify(this.handlers)) {
                // The comparison uses JSON, which leaves out functions: entries that differ in
                // nothing but their action count as the same, and the earlier ones stay.
                this.handlers = handlers;
            }
            // Set each time, even if the list hasn't changed. A user without entries gets an empty
            // list that equals the first one, and this is what ends the waiting.
            this.handlersLoaded = CoreUserDelegate.areHandlersLoaded(userid, USER_MENU);
        });
    }

    /** Somebody who leaves the account would lose what the page below hasn't stored. Returns whether there is any. */
    private warnIfPageBlocks(): boolean {
        const isBlocking = CoreNavigator.currentRouteCanBlockLeave();
        if (isBlocking) {
            // Not awaited: the caller gets its answer at once and stops while the alert is still
            // open.
            void CoreDomUtils.showAlert(undefined, Translate.instant('core.cannotlogoutpageblocks'));
        }

        return isBlocking;
    }

    private async confirmRemoval(): Promise<boolean> {
        const sitename = await getPlainName(this.siteName);

        // The confirmation rejects when the user cancels, and promiseWorks makes false of that, so
        // logout needs no try block.
        return promiseWorks(CoreDomUtils.showDeleteConfirm('core.login.confirmdeletesite', { sitename }));
    }
}
