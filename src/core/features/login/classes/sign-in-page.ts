import { Directive } from '@angular/core';
import type { FormControl } from '@angular/forms';
import type { CoreLoginError } from '@core/classes/errors/loginerror';
import type { SiteIdentityProvider, SitePublicConfig } from '@core/classes/site/types';
import { CorePlatform } from '@core/services/platform';
import type { SiteRedirectData } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreLoginHelper } from '../services/login-helper';
import type { Message } from '../services/login-helper/types';

/** What all pages have where somebody signs in to a known site: a password, and the site's other ways in. */
@Directive()
export abstract class CoreLoginSignInPage {
    abstract readonly credForm: { controls: { password: FormControl<string> } };

    siteUrl = '';
    siteConfig?: SitePublicConfig;
    logoUrl?: string;
    identityProviders: SiteIdentityProvider[] = [];
    showForgottenPassword = true;
    showScanQR = false;
    exceededAttemptsHTML: Message | null = null;
    /** People sign in to this site in a browser. */
    isBrowserSSO = false;

    protected redirectData?: SiteRedirectData;
    protected readonly hasKeyboard = !CorePlatform.hasTouchKeyboard();
    private eventThrown = false;
    private viewLeft = false;

    protected get isLeft(): boolean {
        return this.viewLeft;
    }

    protected abstract getUsername(): string;

    /** The site has refused the name or the password. */
    protected abstract countRefusal(): void;

    /** Goes where somebody can begin again whose account was signed out meanwhile. */
    protected abstract startOver(): Promise<unknown>;

    protected showWaysIn(config: SitePublicConfig, disabledFeatures: string, canContactSupport: boolean): void {
        this.identityProviders = CoreLoginHelper.getValidIdentityProviders(config, disabledFeatures);
        this.showForgottenPassword = !CoreLoginHelper.isForgottenPasswordDisabled(config, disabledFeatures);
        this.exceededAttemptsHTML = CoreLoginHelper.buildExceededAttemptsHTML(
            canContactSupport,
            this.showForgottenPassword,
        );
    }

    /** Others dress the app for the site, until the page is left. */
    protected announceSite(config: SitePublicConfig): void {
        if (!this.eventThrown && !this.viewLeft) {
            this.eventThrown = true;
            CoreEvents.trigger(CoreEvents.LOGIN_SITE_CHECKED, { config });
        }
    }

    protected leave(siteId: string | undefined, loginSuccessful: boolean): void {
        this.viewLeft = true;
        CoreEvents.trigger(CoreEvents.LOGIN_SITE_UNCHECKED, { config: this.siteConfig, loginSuccessful }, siteId);
    }

    protected async treatRefusal({ loggedOut, errorcode }: CoreLoginError): Promise<void> {
        const { password } = this.credForm.controls;

        if (loggedOut) {
            await this.startOver();
        } else if (errorcode === 'forcepasswordchangenotice') {
            password.reset();
        } else if (errorcode === 'invalidlogin') {
            this.countRefusal();
            // Until another one is typed.
            password.setErrors({ refused: true });
            password.markAsTouched();
        }
    }

    /** Opens the identity provider's page in a browser. */
    oauthClicked(provider: SiteIdentityProvider): void {
        const { siteUrl, siteConfig, redirectData } = this;

        if (!CoreLoginHelper.openBrowserForOAuthLogin(siteUrl, provider, siteConfig?.launchurl, redirectData)) {
            void CoreDomUtils.showErrorModal('Invalid data.');
        }
    }

    async showInstructionsAndScanQR(): Promise<void> {
        try {
            await CoreLoginHelper.showScanQRInstructions();
            await CoreLoginHelper.scanQR();
        } catch {
            // The user doesn't want to.
        }
    }

    async forgottenPassword(): Promise<void> {
        await CoreLoginHelper.forgottenPasswordClicked(this.siteUrl, this.getUsername(), this.siteConfig);
    }

    /** The message holds a link for forgotten passwords. */
    exceededAttemptsClicked(event: Event): void {
        event.preventDefault();

        if (event.target instanceof HTMLAnchorElement) {
            void this.forgottenPassword();
        }
    }
}
