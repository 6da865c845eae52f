/*
 * Takes a site that somebody picks, searches, types or scans, and leads on to signing in there.
 * The form is made after the configured sites have been asked for, because the first of them fills
 * it. A typed text or a choice ends in connect, which first deals with empty text, a missing
 * network, the example address and demo accounts, then has the site checked and hands the result
 * to login. A scanned address takes the same way, while custom URLs go to their own service.
 * Searches are debounced, and latestSearch decides whose answer counts.
 */
import { AsyncPipe, NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, type OnInit, ViewChild } from '@angular/core';
import {
    type AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    type ValidationErrors,
    type ValidatorFn,
} from '@angular/forms';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { CoreError } from '@core/classes/errors/error';
import type { CoreLoginError } from '@core/classes/errors/loginerror';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants, type DemoAccount, type SiteFinderSettings } from '@core/constants';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { agreeToSite } from '@core/services/site-gate';
import { CoreSites } from '@core/services/sites';
import type { SiteCheckResult, SiteFinderEntry } from '@core/services/sites/types';
import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';
import { EXAMPLE_HOST, isExampleSite } from '../../services/example-site';
import { CoreLoginHelper, CoreLoginHelperProvider } from '../../services/login-helper';
import { getRedirectData } from '../../services/login-helper/redirect';
import { showConnectionProblem } from './connection-problem';
import { type SiteEntry, withDisplayFields } from './site-entries';

/** Shortest text that is searched for, and that can be an address. */
const MIN_LENGTH = 3;
/**
 * Milliseconds without further typing before a search begins.
 */
const SEARCH_DELAY = 1000;

/** Where people name the site that they want to sign in to. */
@Component({
    selector: 'page-core-login-site',
    imports: [
        AsyncPipe,
        CoreAutoFocusDirective,
        FORM_PARTS,
        IonThumbnail,
        LIST_PARTS,
        NgTemplateOutlet,
        PAGE_PARTS,
        ReactiveFormsModule,
    ],
    templateUrl: './site.html',
    styleUrls: ['../../login.scss', './site.scss'],
})
export class CoreLoginSitePage implements OnInit {
    /**
     * Undefined until the form has been rendered, so the submitted event has to cope with a
     * missing element.
     */
    @ViewChild('siteFormElement') formElement?: ElementRef<HTMLFormElement>;

    /** "list" for the sites of the configuration, "sitefinder" for a search; any other asks for an address. */
    siteSelector = 'sitefinder';
    /**
     * Defaults that ngOnInit overwrites with the configuration's; a setting left out there stays
     * true.
     */
    siteFinderSettings: SiteFinderSettings = {
        displaysitename: true,
        displayimage: true,
        displayalias: true,
        displaycity: true,
        displaycountry: true,
        displayurl: true,
    };

    /**
     * Stays undefined when the configuration lists no sites, and login relies on that to tell a
     * finder's entry from a fixed one.
     */
    fixedSites?: SiteEntry[];
    filteredSites?: SiteEntry[];
    filter = '';

    // What the site finder has found.
    sites: SiteEntry[] = [];
    /**
     * Kept apart from the length of sites, so that the list can be hidden while its entries are
     * still there.
     */
    hasSites = false;
    loadingSites = false;
    /** Stands for the typed text itself. */
    enteredSiteUrl?: SiteEntry;

    /**
     * Missing until ngOnInit has waited for the sites, which is why the other methods reach it
     * with a question mark.
     */
    siteForm?: FormGroup<{ siteUrl: FormControl<string> }>;
    showScanQR = false;
    showKeyboard = false;

    protected readonly backPath = CoreLoginHelper.getBackPath();
    protected readonly exampleHost = EXAMPLE_HOST;
    /**
     * One debounced function for the life of the page: every keystroke restarts the same timer. A
     * new one for each call would delay the searches but drop none.
     */
    protected readonly searchFunction = CoreUtils.debounce((text: string) => this.findSites(text), SEARCH_DELAY);
    /**
     * Trimmed text of the search that began last; findSites compares its own text with it after
     * waiting.
     */
    private latestSearch = '';

    async ngOnInit(): Promise<void> {
        this.siteSelector = CoreConstants.CONFIG.multisitesdisplay;
        Object.assign(this.siteFinderSettings, CoreConstants.CONFIG.sitefindersettings);

        let siteUrl = '';

        // Configured sites win over multisitesdisplay, since initSiteSelector sets the selector to
        // "list" afterwards.
        if ((await CoreLoginHelper.getAvailableSites()).length) {
            siteUrl = await this.initSiteSelector();
        } else if (CoreConstants.CONFIG.enableonboarding && !CorePlatform.isIOS()) {
            // Not awaited, or the form below would be missing until the onboarding is dealt with.
            void this.showOnboardingOnce();
        }

        this.showScanQR = CoreLoginHelper.displayQRInSiteScreen();
        this.showKeyboard = CoreNavigator.getRouteBooleanParam('showKeyboard') ?? false;
        // Comes last because the control needs its first value: the address of the first
        // configured site, or empty text.
        this.siteForm = new FormGroup({
            siteUrl: new FormControl(siteUrl, { nonNullable: true, validators: this.orvelaUrlValidator() }),
        });
    }

    /** Accepts addresses, and the short names of demo accounts. */
    protected orvelaUrlValidator(): ValidatorFn {
        // With a minimum of 3, "ab" fails even if it passed as an address, unless it is the name
        // of a demo account. The error carries the text as typed, with its spaces.
        return ({ value }: AbstractControl<string>): ValidationErrors | null => {
            const text = value.trim();
            const isValid = (text.length >= MIN_LENGTH && CoreUrl.isValidOrvelaUrl(text)) || getDemoAccount(text);

            return isValid ? null : { siteUrl: { value } };
        };
    }

    // Sites to choose from.

    /** Resolves with the first site's address. */
    protected async initSiteSelector(): Promise<string> {
        // Needs at least one site, which ngOnInit has checked; otherwise reading the first address
        // below would throw.
        const sites = withDisplayFields(await CoreLoginHelper.getAvailableSites(), this.siteFinderSettings);

        this.siteSelector = 'list';
        // Leaves no room for images when none of the sites has one. A setting that is already off
        // stays off.
        this.siteFinderSettings.displayimage &&= sites.some(({ imageurl }) => imageurl);
        this.fixedSites = sites;
        this.filteredSites = sites;

        return sites[0].url;
    }

    filterChanged(event: Event): void {
        // A cleared field can report null, which would otherwise become the text "null" and filter
        // for that.
        this.filter = String((event.target as HTMLInputElement).value ?? '');

        const text = this.filter.trim().toLowerCase();

        // Blank text brings the whole list back. " LEARN " is looked up as "learn" in title,
        // address and location, and one match is enough.
        this.filteredSites = text
            ? this.fixedSites?.filter(({ title, noProtocolUrl, location }) =>
                  [title, noProtocolUrl, location].some(field => field.toLowerCase().includes(text)),
              )
            : this.fixedSites;
    }

    /** Asks the site finder, once the user pauses. */
    searchSite(_event: Event, typed: string): void {
        const text = typed.trim();

        // Set before the delay starts, so that the page shows at once that something is going on.
        this.loadingSites = true;
        // Offered right away, without waiting for the finder, but just for text that the form
        // accepts.
        this.enteredSiteUrl =
            this.siteForm?.valid && text.length >= MIN_LENGTH
                ? { url: text, name: 'connect', title: '', location: '', noProtocolUrl: CoreUrl.removeProtocol(text) }
                : undefined;
        this.searchFunction(text);
    }

    private async findSites(typed: string): Promise<void> {
        const text = typed.trim();
        // When "cam" is answered after "campus" has begun, latestSearch is "campus", and the late
        // answer must not replace the newer list.
        const isLatest = (): boolean => text === this.latestSearch;
        this.latestSearch = text;

        try {
            // Text that is too short has become the latest search too, so a slow answer to an
            // earlier one can't bring the list back.
            if (text.length < MIN_LENGTH) {
                // The list stays while it moves out of sight.
                this.hasSites = false;

                return;
            }

            const sites = withDisplayFields(await CoreSites.findSites(text), this.siteFinderSettings);

            if (isLatest()) {
                this.sites = sites;
                this.hasSites = sites.length > 0;
            }
        } catch {
            // The typed address works without the finder.
        } finally {
            // An outdated search leaves the sign of loading alone, because a newer one is still on
            // its way.
            this.loadingSites &&= !isLatest();
        }
    }

    // Going on to a site.

    protected async submit(event: Event): Promise<void> {
        const { value = '', invalid } = this.siteForm?.controls.siteUrl ?? {};

        // An empty field goes on to connect, which has its own message for it. Without a form, the
        // defaults above lead there too.
        if (invalid && value.trim()) {
            // The field says what is wrong.
            this.showFieldError();
        } else {
            await this.connect(event, value);
        }
    }

    /** @param foundSite What the user chose from the site finder's list. */
    async connect(event: Event, typed: string, foundSite?: SiteFinderEntry): Promise<void> {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault();
        event.stopPropagation();
        CoreApp.closeKeyboard();

        if (!typed) {
            this.showFieldError();
            void CoreDomUtils.showErrorModal('core.login.siteurlrequired', true);

            return;
        }
        if (!CoreNetwork.isOnline()) {
            void CoreDomUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }

        const siteUrl = typed.trim();

        if (isExampleSite(siteUrl)) {
            this.showLoginIssue(new CoreError(Translate.instant('core.login.errorexampleurl')));

            return;
        }

        // Has to come before the check of the site: a demo account's short name needn't be an
        // address.
        const demoAccount = getDemoAccount(siteUrl);

        if (demoAccount) {
            return this.loginDemoSite(demoAccount);
        }

        // Opened after the early exits, so that none of them has to close it. The demo sign-in
        // brings its own.
        const modal = await CoreDomUtils.showModalLoading();

        try {
            await this.login(await this.checkSite(siteUrl), foundSite);
        } catch (error) {
            // What arrives here comes from checkSite, as login catches its own errors.
            this.showLoginIssue(error);
        } finally {
            void modal.dismiss();
        }
    }

    private showFieldError(): void {
        if (this.siteForm) {
            CoreForms.showErrors(this.siteForm);
        }
    }

    /** People paste the addresses of pages: when the text is no site, the site that it is a page of is tried. */
    private async checkSite(siteUrl: string): Promise<SiteCheckResult> {
        try {
            // The await matters: without it a rejection would pass by the catch, and no guess
            // would be tried.
            return await CoreSites.checkSite(siteUrl);
        } catch (error) {
            const guess = CoreUrl.guessOrvelaDomain(siteUrl);

            // Asking again for the same text would just repeat the failure.
            if (!guess || guess === siteUrl) {
                throw error;
            }

            try {
                return await CoreSites.checkSite(guess);
            } catch (guessError) {
                // The first error wins because it is about the text that the user knows; the
                // second counts if the first is empty.
                throw error || guessError;
            }
        }
    }

    /** Leads to the page for name and password, or to a browser. */
    protected async login(
        { siteUrl, code, service, config }: SiteCheckResult,
        foundSite?: SiteFinderEntry,
    ): Promise<void> {
        try {
            // Goes first: when it rejects, neither the browser nor the credentials page opens.
            await CoreSites.checkApplication(config);
            CoreForms.triggerFormSubmittedEvent(this.formElement, true);

            const redirectData = getRedirectData();
            agreeToSite(siteUrl);

            if (CoreLoginHelper.isSSOLoginNeeded(code)) {
                // Not awaited, so that connect can take its loading dialog away while the question
                // about the browser is still open.
                void CoreLoginHelper.confirmAndOpenBrowserForSSOLogin(
                    siteUrl,
                    code,
                    service,
                    config.launchurl,
                    redirectData,
                );

                return;
            }

            // Name and image go along just for an entry of the finder. For a typed address or a
            // configured site both are undefined.
            const { name: siteName, imageurl: logoUrl } = (!this.fixedSites && foundSite) || {};

            // The redirect data is spread last, so its values replace any of the same name.
            await CoreNavigator.navigate('/login/credentials', {
                params: { siteUrl, siteConfig: config, siteName, logoUrl, ...redirectData },
            });
        } catch {
            // The check of the app has told the user.
        }
    }

    private async loginDemoSite({ url, username, password }: DemoAccount): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            const { siteUrl, token, privateToken } = await CoreSites.getUserToken(url, username, password);

            // The account has to be there before its home page can be opened. The address is the
            // one returned with the token, not the one of the configuration.
            await CoreSites.newSite(siteUrl, token, privateToken);
            CoreForms.triggerFormSubmittedEvent(this.formElement, true);
            await CoreNavigator.navigateToSiteHome();
        } catch (error) {
            CoreLoginHelper.treatUserTokenError(url, error, username, password);

            // With loggedOut set, staying here makes no sense, so the list of accounts takes over.
            if ((error as CoreLoginError).loggedOut) {
                await CoreNavigator.navigate('/login/sites', { reset: true });
            }
        } finally {
            void modal.dismiss();
        }
    }

    protected showLoginIssue(error: unknown): void {
        void showConnectionProblem(error, () => void this.showHelp());
    }

    // QR codes.

    async showInstructionsAndScanQR(): Promise<void> {
        try {
            await CoreLoginHelper.showScanQRInstructions();
            await this.scanQR();
        } catch {
            // The user doesn't want to.
        }
    }

    /** Takes codes that sign the user in, and such that hold a site's address. */
    protected async scanQR(): Promise<void> {
        const text = await CoreUtils.scanQR();

        if (!text) {
            return;
        }

        // Tested before the scheme below, which would turn the app's own addresses down as
        // foreign.
        if (CoreCustomURLSchemes.isCustomURL(text)) {
            try {
                await CoreCustomURLSchemes.handleCustomURL(text);
            } catch (error) {
                await this.treatErrorInCustomURL(error as CoreCustomURLSchemesHandleError);
            }

            return;
        }

        const scheme = CoreUrlUtils.getUrlProtocol(text);

        if (scheme && scheme !== 'http' && scheme !== 'https') {
            void CoreDomUtils.showErrorModal(
                Translate.instant('core.errorurlschemeinvalidscheme', { $a: CoreTextUtils.escapeHTML(text) }),
            );
        } else if (await CoreLoginHelper.isSiteUrlAllowed(text)) {
            // Puts the scanned address into the field, where it can be corrected if connecting
            // fails.
            this.siteForm?.setValue({ siteUrl: text });
            // There was no click; connect needs an event that it can cancel.
            void this.connect(new Event('click'), text);
        } else {
            void CoreDomUtils.showErrorModal('core.errorurlschemeinvalidsite', true);
        }
    }

    /** A code with a token that doesn't work still names the site. */
    protected async treatErrorInCustomURL(error: CoreCustomURLSchemesHandleError): Promise<void> {
        const { isAuthenticationURL, siteUrl } = error.data ?? {};

        // Someone who cancelled isn't sent on to the credentials. An error without data skips this
        // as well and is just reported.
        if (isAuthenticationURL && siteUrl && !CoreDomUtils.isCanceledError(error.error)) {
            // Awaited so that any change of page is over before the error appears on top.
            await this.openCredentialsOf(siteUrl);
            error.error = CoreTextUtils.addTextToError(
                error.error,
                `<br><br>${Translate.instant('core.login.youcanstillconnectwithcredentials')}`,
            );
        }

        CoreCustomURLSchemes.treatHandleCustomURLError(error);
    }

    /**
     * Swallows a failed check, so that the caller can still report the error of the code.
     */
    private async openCredentialsOf(typedUrl: string): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();
        this.siteForm?.setValue({ siteUrl: typedUrl });

        try {
            const { siteUrl, code, config: siteConfig } = await CoreSites.checkSite(typedUrl);
            await CoreSites.checkApplication(siteConfig);

            // A site that wants its sign-in in a browser leaves the user here, with the address
            // filled in.
            if (!CoreLoginHelper.isSSOLoginNeeded(code)) {
                await CoreNavigator.navigate('/login/credentials', { params: { siteUrl, siteConfig } });
            }
        } catch {
            // The error of the code tells enough.
        } finally {
            void modal.dismiss();
        }
    }

    // Help.

    async showHelp(): Promise<void> {
        // Imported on demand, so that the help's code is loaded when somebody first opens it.
        const { CoreLoginSiteHelpComponent } = await import('../../components/site-help/site-help');

        await CoreDomUtils.openModal({ component: CoreLoginSiteHelpComponent, cssClass: 'core-modal-fullscreen' });
    }

    async showOnboarding(): Promise<void> {
        const { CoreLoginSiteOnboardingComponent } = await import('../../components/site-onboarding/site-onboarding');

        await CoreDomUtils.openModal({
            component: CoreLoginSiteOnboardingComponent,
            cssClass: 'core-modal-fullscreen',
        });
    }

    private async showOnboardingOnce(): Promise<void> {
        if (!(await CoreConfig.get(CoreLoginHelperProvider.ONBOARDING_DONE, false))) {
            await this.showOnboarding();
        }
    }

    async openSettings(): Promise<void> {
        await CoreNavigator.navigate('/settings');
    }
}

/**
 * Both callers pass trimmed text, so the validator and connect agree on what counts as a demo
 * account.
 */
function getDemoAccount(text: string): DemoAccount | undefined {
    return CoreSites.getDemoSiteData(text);
}
