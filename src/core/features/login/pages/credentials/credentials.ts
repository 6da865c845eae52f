/*
 * Shows the form for name and password of one site, after learning from the site's public
 * configuration how people sign in there. That configuration comes with the address or from
 * checkSite(), and treatSiteConfig() turns it into what the page shows. login() signs in only
 * after a successful check and only where no browser is needed; otherwise it checks again first. A
 * sign-in fetches a token, creates the site from it and goes to the site's home with the redirect
 * data. Leaving the page reports whether a sign-in succeeded, which siteId records.
 */
import { AsyncPipe } from '@angular/common';
import { Component, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { IonInput } from '@ionic/angular/ion-input';
import type { Subscription } from 'rxjs';
import type { CoreLoginError } from '@core/classes/errors/loginerror';
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreUserGuestSupportConfig } from '@core/classes/support/guest-support-config';
import type { CoreUserSupportConfig } from '@core/classes/support/support-config';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreShowPasswordComponent } from '@core/components/show-password/show-password';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreUserSupport } from '@core/features/user/services/support';
import { CoreApp } from '@core/services/app';
import { CoreLang } from '@core/services/lang';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { followParams } from '@core/utils/routes';
import { CoreLoginSignInPage } from '../../classes/sign-in-page';
import { CoreLoginExceededAttemptsComponent } from '../../components/exceeded-attempts/exceeded-attempts';
import { CoreLoginOtherWaysComponent } from '../../components/other-ways/other-ways';
import { CoreLoginSiteHeaderComponent } from '../../components/site-header/site-header';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';
import { getRouteSiteUrl } from '../../services/login-helper/site-url';

/** Holds the username while the page loads anew, as it does for a new version of the app. */
const USERNAME_KEY = 'typed-username';

/** Where people sign in to a site with name and password, or find its other ways in. */
@Component({
    selector: 'page-core-login-credentials',
    imports: [
        AsyncPipe,
        CoreAutoFocusDirective,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreLoginExceededAttemptsComponent,
        CoreLoginOtherWaysComponent,
        CoreLoginSiteHeaderComponent,
        CoreShowPasswordComponent,
        IonInput,
        PAGE_PARTS,
        ReactiveFormsModule,
    ],
    templateUrl: './credentials.html',
    styleUrl: '../../login.scss',
    host: { '(window:pagehide)': 'keepUsername()' },
})
export class CoreLoginCredentialsPage extends CoreLoginSignInPage implements OnInit, OnDestroy {
    @ViewChild('credentialsForm') formElement?: ElementRef<HTMLFormElement>;
    @ViewChild('passwordField') protected passwordField?: IonInput;

    /**
     * With nonNullable, reset() gives empty strings, so the values can be used as strings without
     * a test for null.
     */
    readonly credForm = new FormGroup({
        username: new FormControl('', { nonNullable: true }),
        password: new FormControl('', { nonNullable: true }),
    });

    siteName?: string;
    authInstructions?: string;
    canSignup = false;
    /** How often the site refused name and password. */
    loginAttempts = 0;
    /**
     * Stays false after a failed check, which makes the next login() check again. Once true, it is
     * not set back.
     */
    siteChecked = false;
    /**
     * Says that the check is over, not that it went well.
     */
    pageLoaded = false;
    supportConfig?: CoreUserSupportConfig;

    protected readonly backPath = CoreLoginHelper.getBackPath();
    private readonly route = inject(ActivatedRoute);
    private links?: Subscription;
    /**
     * Set once the new site exists. Until then, leaving the page counts as leaving without a
     * sign-in.
     */
    private siteId?: string;
    /** Another name deserves another try. */
    private readonly nameChanges = this.credForm.controls.username.valueChanges.subscribe(() =>
        this.credForm.controls.password.updateValueAndValidity(),
    );

    async ngOnInit(): Promise<void> {
        this.siteUrl = getRouteSiteUrl();
        if (!this.siteUrl) {
            void CoreDomUtils.showErrorModal('core.login.invalidsite', true);

            return CoreNavigator.back();
        }

        this.siteName = CoreNavigator.getRouteParam('siteName');
        this.logoUrl = CoreNavigator.getRouteParam('logoUrl');
        const siteConfig = CoreNavigator.getRouteObjectParam<SitePublicConfig>('siteConfig');
        // An address can hold any text in its place.
        this.siteConfig = typeof siteConfig === 'object' ? siteConfig : undefined;
        // The kept name goes in before the subscription below, so a username in the address wins
        // over it. It is removed at once and serves a single load.
        this.credForm.patchValue({ username: sessionStorage.getItem(USERNAME_KEY) ?? '' });
        sessionStorage.removeItem(USERNAME_KEY);
        // A link can be opened while somebody signs in.
        this.links = followParams(this.route).subscribe(params => {
            // Each new link replaces the redirect data, but the typed name only when it brings one
            // itself.
            this.redirectData = getRedirectData(params);
            const username = CoreNavigator.getRouteParam('username', { params });
            if (username) {
                this.credForm.patchValue({ username });
            }
        });

        // A configuration from the address saves the request to the site. No browser opens by
        // itself on this way, even if the site needs one; that waits for login(), which goes
        // through checkSite().
        if (this.siteConfig) {
            this.siteChecked = true;
            this.isBrowserSSO = CoreLoginHelper.isSSOLoginNeeded(this.siteConfig.typeoflogin);
            await this.treatSiteConfig();
            this.pageLoaded = true;
        } else {
            await this.checkSite(this.siteUrl, true);
        }
    }

    ngOnDestroy(): void {
        this.nameChanges.unsubscribe();
        // Undefined when ngOnInit() has turned back for want of a site address.
        this.links?.unsubscribe();
        this.leave(this.siteId, !!this.siteId);
    }

    /** Learns how people sign in to the site. When that is in a browser, it opens one. */
    protected async checkSite(siteUrl: string, onInit = false): Promise<void> {
        this.pageLoaded = false;

        try {
            const protocol = siteUrl.startsWith('http://') ? 'http://' : undefined;
            const result = await CoreSites.checkSite(siteUrl, protocol);

            // From here on the address from the answer counts, which can differ from the one that
            // was asked for. It must be set before treatSiteConfig(), which uses it for the
            // support config.
            this.siteUrl = result.siteUrl;
            this.siteConfig = result.config;
            await this.treatSiteConfig();
            // Comes after treatSiteConfig(), so the page already shows the site if this throws,
            // and before siteChecked, so login() stays closed to an app that the site doesn't
            // accept.
            await CoreSites.checkApplication(result.config);
            this.siteChecked = true;
            this.isBrowserSSO = CoreLoginHelper.isSSOLoginNeeded(result.code);

            // Read after treatSiteConfig(), which sets showScanQR. Only the first check holds back
            // for the QR code, so login() can still open the browser.
            const showsQRFirst = onInit && this.showScanQR;

            // The page can be left during the requests above, hence the test of isLeft: no browser
            // should open for a page that is gone.
            if (this.isBrowserSSO && !showsQRFirst && !CoreApp.isSSOAuthenticationOngoing() && !this.isLeft) {
                void CoreLoginHelper.confirmAndOpenBrowserForSSOLogin(
                    result.siteUrl,
                    result.code,
                    result.service,
                    result.config.launchurl,
                    this.redirectData,
                );
            }
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        } finally {
            // Runs after a failure too, so that the form appears and login() can try again.
            this.pageLoaded = true;
        }
    }

    protected async treatSiteConfig(): Promise<void> {
        const { siteConfig } = this;

        // Without a configuration, nothing of an earlier one may stay on the page.
        if (!siteConfig) {
            this.authInstructions = undefined;
            this.canSignup = false;
            this.identityProviders = [];

            return;
        }

        // Read once here and handed to both the test for signing up and showWaysIn().
        const disabledFeatures = CoreLoginHelper.getDisabledFeatures(siteConfig);

        this.supportConfig = new CoreUserGuestSupportConfig(this.siteUrl, siteConfig);
        this.siteName = siteConfig.sitename;
        this.logoUrl = CoreLoginHelper.getLogoUrl(siteConfig);
        // No filter of the site runs before the user has signed in.
        this.authInstructions = siteConfig.authinstructions
            ? await CoreLang.filterMultilang(siteConfig.authinstructions)
            : Translate.instant('core.login.loginsteps');
        this.canSignup =
            siteConfig.registerauth === 'email' && !CoreLoginHelper.isEmailSignupDisabled(siteConfig, disabledFeatures);
        this.showWaysIn(siteConfig, disabledFeatures, this.supportConfig.canContactSupport());
        this.showScanQR = await CoreLoginHelper.displayQRInCredentialsScreen(siteConfig.tool_mobile_qrcodetype);
        this.announceSite(siteConfig);
    }

    async login(): Promise<void> {
        CoreApp.closeKeyboard();

        if (!this.siteChecked || this.isBrowserSSO) {
            await this.checkSite(this.siteUrl);

            // Calls itself only when the check has made both conditions of this branch false. The
            // second call therefore goes past the branch, and the two can't loop.
            return this.siteChecked && !this.isBrowserSSO ? this.login() : undefined;
        }

        // Taken before the requests, because a link can change the username in the form meanwhile.
        // The error is then treated with the values that were sent.
        const { siteUrl } = this;
        const { username, password } = this.credForm.getRawValue();
        // The first problem wins: with both fields empty, people are asked for the username. When
        // nothing is wrong, the value is false.
        const problem =
            (!username && 'core.login.usernamerequired') ||
            (!password && 'core.login.passwordrequired') ||
            (!CoreNetwork.isOnline() && 'core.networkerrormsg');

        if (problem) {
            void CoreDomUtils.showErrorModal(problem, true);

            return;
        }

        const modal = await CoreDomUtils.showModalLoading();

        try {
            const data = await CoreSites.getUserToken(siteUrl, username, password);
            // Uses the address that came with the token, not the one that was asked.
            const siteId = await CoreSites.newSite(data.siteUrl, data.token, data.privateToken);

            // Empties the form before the navigation, so the password doesn't stay in a page that
            // may live on for a while.
            this.credForm.reset();
            // Must be set before navigating, since that can destroy the page, and ngOnDestroy()
            // reads it to report the success.
            this.siteId = siteId;
            await CoreNavigator.navigateToSiteHome({ params: this.redirectData });
        } catch (error) {
            // Errors of newSite() and of the navigation arrive here too, not only those of a
            // refused password.
            CoreLoginHelper.treatUserTokenError(siteUrl, error, username, password);
            await this.treatRefusal(error as CoreLoginError);
        } finally {
            void modal.dismiss();
            CoreForms.triggerFormSubmittedEvent(this.formElement, true);
        }
    }

    protected getUsername(): string {
        return this.credForm.controls.username.value;
    }

    protected countRefusal(): void {
        this.loginAttempts++;
    }

    protected startOver(): Promise<boolean> {
        return CoreNavigator.navigate('/login/sites', { reset: true });
    }

    /**
     * Runs on pagehide. The name goes to sessionStorage, which ends with the tab, and the password
     * is never stored.
     */
    protected keepUsername(): void {
        sessionStorage.setItem(USERNAME_KEY, this.getUsername());
    }

    /** The Enter key goes on to the password, as long as there is none. */
    protected goToPassword(event: Event): void {
        // With a password in the form the event is left alone, and Enter does what it does in any
        // form.
        if (!this.credForm.value.password) {
            event.preventDefault();
            void this.passwordField?.setFocus();
        }
    }

    async openEmailSignup(): Promise<void> {
        // The sign-up page is guarded as well, and both the guard and the page need the site in
        // the address.
        await CoreNavigator.navigate('/login/emailsignup', { params: { siteUrl: this.siteUrl } });
    }

    /** For those whose connection broke off before the form had come. */
    protected startAnew(): void {
        // A reload fires pagehide, so a name that was typed already comes back afterwards.
        location.reload();
    }

    async openSettings(): Promise<void> {
        await CoreNavigator.navigate('/settings');
    }

    async showHelp(): Promise<void> {
        await CoreUserSupport.showHelp(
            Translate.instant('core.login.credentialshelp'),
            Translate.instant('core.login.credentialssupportsubject'),
            this.supportConfig,
        );
    }
}
