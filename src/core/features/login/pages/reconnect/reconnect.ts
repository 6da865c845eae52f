/*
 * Signs an account that the device already holds in again with its password alone. The site's id
 * comes from the route; the stored site then fills the page, and its public config, asked for in
 * the background, adds other ways in and may renew the address. A login gets a token, stores it,
 * refreshes the site's info and goes to the site's home with the redirect data that the query
 * parameters brought. Errors on opening end in the same exit as cancelling, while errors on
 * signing in keep to the handling shared with the parent class.
 */
import { Component, ElementRef, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import type { Subscription } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import type { CoreLoginError } from '@core/classes/errors/loginerror';
import type { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreUserAuthenticatedSupportConfig } from '@core/classes/support/authenticated-support-config';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreShowPasswordComponent } from '@core/components/show-password/show-password';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreUserSupport } from '@core/features/user/services/support';
import { CoreApp } from '@core/services/app';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreLoginSignInPage } from '../../classes/sign-in-page';
import { CoreLoginExceededAttemptsComponent } from '../../components/exceeded-attempts/exceeded-attempts';
import { CoreLoginOtherWaysComponent } from '../../components/other-ways/other-ways';
import { CoreLoginSiteHeaderComponent } from '../../components/site-header/site-header';
import { CoreLoginSiteNameComponent } from '../../components/site-name/site-name';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';

/** Where the user of an account on the device signs in again, and goes on to where they were going. */
@Component({
    selector: 'page-core-login-reconnect',
    imports: [
        CoreAutoFocusDirective,
        CoreLoadingComponent,
        CoreLoginExceededAttemptsComponent,
        CoreLoginOtherWaysComponent,
        CoreLoginSiteHeaderComponent,
        CoreLoginSiteNameComponent,
        CoreShowPasswordComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        PAGE_PARTS,
        ReactiveFormsModule,
    ],
    templateUrl: './reconnect.html',
    styleUrls: ['../../login.scss', './reconnect.scss'],
    host: { '(keydown)': 'keyDown($event)', '(keyup)': 'keyUp($event)' },
})
export class CoreLoginReconnectPage extends CoreLoginSignInPage implements OnInit, OnDestroy {
    @ViewChild('reconnectForm') formElement?: ElementRef<HTMLFormElement>;

    /**
     * Only the password is asked, as the username comes from the stored account. Being
     * non-nullable, the control goes back to its initial empty text on reset, not to null, so
     * login can read it as a string at any time.
     */
    readonly credForm = new FormGroup({
        password: new FormControl('', { nonNullable: true, validators: Validators.required }),
    });

    siteId = '';
    siteInfo?: SiteSummary;
    username = '';
    supportConfig?: CoreUserAuthenticatedSupportConfig;
    /**
     * Copied from the stored site. It keeps such an account from being sent to browser SSO, and
     * with at least one identity provider it makes hasOnlyProviders true.
     */
    isOAuth = false;
    /** Where the app knows its sites, the site's logo tells more. */
    showUserAvatar = false;
    /**
     * Ends once the stored account is shown, without waiting for the public config. When opening
     * fails it stays true, as the page is being left.
     */
    showLoading = true;
    /** How often the site refused the password. */
    reconnectAttempts = 0;

    /**
     * Read once, when the page is created, so cancel decides by the state at opening and not by
     * what has happened since. Having no current site counts as logged out.
     */
    private readonly isLoggedOut = CoreSites.getCurrentSite()?.isLoggedOut() ?? true;
    /**
     * Tells ngOnDestroy whether the page goes away after a login or after giving up.
     */
    private loginSuccessful = false;
    private redirections?: Subscription;
    private isEscapePressed = false;

    /** An account of an identity provider has no password on the site. */
    protected get hasOnlyProviders(): boolean {
        // An OAuth account alone isn't enough: while no provider is listed, this stays false.
        return this.isOAuth && this.identityProviders.length > 0;
    }

    async ngOnInit(): Promise<void> {
        try {
            // Inside the try, so a failure here is shown and leaves the page just as an unknown
            // site does.
            this.siteId = CoreNavigator.getRequiredRouteParam('siteId');
            // What the user was going to open can come after the page: it fails a moment after the session.
            this.redirections = Router.routerState.root.queryParams.subscribe(params => {
                // The root's query parameters belong to the whole app, so those of another site
                // are skipped. With siteId 'a' here, parameters for 'b' leave the earlier
                // redirectData as it was.
                if (params['siteId'] === this.siteId) {
                    this.redirectData = getRedirectData(params);
                }
            });

            const site = await CoreSites.getSite(this.siteId);

            // Has to finish first: checkSiteConfig reads the isOAuth and supportConfig that this
            // sets.
            await this.showAccount(site);
            // Not awaited, so a slow network doesn't keep the password form hidden.
            void this.checkSiteConfig(site);
            this.showLoading = false;
        } catch (error) {
            // The dialog isn't awaited, so leaving starts while the message is still open.
            void CoreDomUtils.showErrorModal(error);
            await this.cancel();
        }
    }

    ngOnDestroy(): void {
        // There is no subscription if reading the route has already failed.
        this.redirections?.unsubscribe();
        this.leave(this.siteId, this.loginSuccessful);
    }

    private async showAccount(site: CoreSite): Promise<void> {
        const info = site.getInfo();

        // Without stored info there is neither a username nor a name to show. The error ends in
        // ngOnInit, which shows it and cancels.
        if (!info) {
            throw new CoreError('Invalid site');
        }

        // The stored address serves for signing in until checkSiteConfig has an answer.
        this.siteUrl = site.getURL();
        this.siteInfo = {
            id: this.siteId,
            siteUrl: this.siteUrl,
            siteUrlWithoutProtocol: this.siteUrl.replace(/^https?:\/\//i, '').toLowerCase(),
            fullname: info.fullname,
            firstname: info.firstname,
            lastname: info.lastname,
            siteName: await site.getSiteName(),
            userpictureurl: info.userpictureurl,
            siteHomeId: site.getSiteHomeId(),
            loggedOut: true,
        };
        this.username = info.username;
        this.supportConfig = new CoreUserAuthenticatedSupportConfig(site);
        this.isOAuth = site.isOAuth();
        this.showUserAvatar = !(await CoreLoginHelper.getAvailableSites()).length;
    }

    /** Adds the site's other ways in, once it has told them. The password works before. */
    protected async checkSiteConfig(site: CoreSite): Promise<void> {
        // A failed request isn't reported: the method ends below, and the page stays usable with
        // the password alone.
        const config = await ignoreErrors(site.getPublicConfig({ readingStrategy: ReadingStrategy.PREFER_NETWORK }));

        if (!config) {
            return;
        }

        const disabledFeatures = CoreLoginHelper.getDisabledFeatures(config);

        this.siteConfig = config;
        // At its old address, a site that has moved doesn't hear what it is sent.
        this.siteUrl = site.getURL();
        this.showWaysIn(config, disabledFeatures, !!this.supportConfig?.canContactSupport());
        this.announceSite(config);

        this.isBrowserSSO = !this.isOAuth && CoreLoginHelper.isSSOLoginNeeded(config.typeoflogin);
        // The second check is awaited only if the first says no, and then it decides by the site's
        // own QR setting.
        this.showScanQR =
            CoreLoginHelper.displayQRInSiteScreen() ||
            (await CoreLoginHelper.displayQRInCredentialsScreen(config.tool_mobile_qrcodetype));

        // When the check fails, logoUrl isn't set here, but the ways in that were added above
        // stay.
        try {
            await CoreSites.checkApplication(config);
            this.logoUrl = CoreLoginHelper.getLogoUrl(config);
        } catch {
            // The check has told the user.
        }
    }

    async login(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        CoreApp.closeKeyboard();

        // Taken before the first await, because checkSiteConfig can replace siteUrl in the
        // meantime. The token request, the storing and the error handling thus all speak of the
        // same address.
        const { siteUrl, username } = this;
        const { password } = this.credForm.getRawValue();
        // The first problem wins: an empty password while offline gives
        // 'core.login.passwordrequired', a filled one 'core.networkerrormsg', and a filled one
        // online gives false.
        const problem =
            (!password && 'core.login.passwordrequired') || (!CoreNetwork.isOnline() && 'core.networkerrormsg');

        if (problem) {
            void CoreDomUtils.showErrorModal(problem, true);

            return;
        }

        const modal = await CoreDomUtils.showModalLoading();

        try {
            const { token, privateToken } = await CoreSites.getUserToken(siteUrl, username, password);

            // The new token is stored before the site's info is refreshed. An error in any step
            // skips the rest, so the form is reset only after all three calls have worked.
            await CoreSites.updateSiteToken(siteUrl, username, token, privateToken);
            CoreForms.triggerFormSubmittedEvent(this.formElement, true);
            await CoreSites.updateSiteInfoByUrl(siteUrl, username);

            this.credForm.reset();
            // Set before navigating, since that can destroy the page and ngOnDestroy passes the
            // flag on.
            this.loginSuccessful = true;
            await CoreNavigator.navigateToSiteHome({ siteId: this.siteId, params: this.redirectData });
        } catch (error) {
            CoreLoginHelper.treatUserTokenError(siteUrl, error, username, password);
            await this.treatRefusal(error as CoreLoginError);
        } finally {
            // Runs after success and failure alike, and after a failure only once treatRefusal has
            // finished.
            void modal.dismiss();
        }
    }

    protected getUsername(): string {
        return this.username;
    }

    protected countRefusal(): void {
        this.reconnectAttempts++;
    }

    protected startOver(): Promise<void> {
        return this.cancel();
    }

    /** Leaves the account. */
    async cancel(event?: Event): Promise<void> {
        // The event is missing when ngOnInit or startOver calls.
        event?.preventDefault();
        event?.stopPropagation();

        // If the current site was not logged out when the page opened, this step is skipped and
        // only the logout below follows.
        if (this.isLoggedOut) {
            await CoreNavigator.navigate('/login/sites', { reset: true });
        }

        void CoreSites.logout();
    }

    async openBrowserSSO(): Promise<void> {
        // Until the public config has arrived there is neither a login type nor a launch address,
        // so the call does nothing.
        if (this.siteConfig) {
            await CoreLoginHelper.confirmAndOpenBrowserForSSOLogin(
                this.siteUrl,
                this.siteConfig.typeoflogin,
                undefined,
                this.siteConfig.launchurl,
                this.redirectData,
            );
        }
    }

    async showHelp(): Promise<void> {
        await CoreUserSupport.showHelp(
            Translate.instant('core.login.reconnecthelp'),
            Translate.instant('core.login.reconnectsupportsubject'),
            this.supportConfig,
        );
    }

    keyDown(event: KeyboardEvent): void {
        if (event.key === 'Escape') {
            event.preventDefault();
            event.stopPropagation();
            // A held key repeats its keydown, and the repeats turn the flag off again. A short
            // press gives true and cancels on release; a long one goes from true to false, and its
            // release does nothing.
            this.isEscapePressed = !event.repeat;
        }
    }

    keyUp(event: KeyboardEvent): void {
        // A key that was pressed in a dialog has closed that.
        if (event.key === 'Escape' && this.isEscapePressed) {
            void this.cancel(event);
        }
    }
}
