/*
 * Lets a person create an account on a site before having any login there, through web service
 * calls addressed by the site's URL. The loader runs `fetchData`, which reads the public
 * configuration, leaves the page if signup isn't possible, then gets the signup settings and adds
 * the fields they name to `signupForm`. While `ageDigitalConsentVerification` is true the age step
 * comes first, and `verifyAge` clears it for people who are old enough. `create` hands the form's
 * values to `sendSignup`; a `SignupRefusal` comes back as a `site` error on the controls, which
 * `getError` puts into words.
 */
import { Component, ElementRef, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, type ValidatorFn, Validators } from '@angular/forms';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader } from '@core/classes/loader/loader';
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreRecaptchaComponent } from '@core/components/recaptcha/recaptcha';
import { CoreShowPasswordComponent } from '@core/components/show-password/show-password';
import { CoreUserProfileFieldComponent } from '@core/features/user/components/user-profile-field/user-profile-field';
import {
    CoreUserProfileFieldDelegate,
    type UserProfileField,
} from '@core/features/user/services/user-profile-field-delegate';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreLang } from '@core/services/lang';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreUtils } from '@core/services/utils/utils';
import type { Country } from '@core/services/utils/utils/countries';
import { CoreWS } from '@core/services/ws';
import { CoreForms } from '@core/singletons/forms';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { CoreFeatures } from '@core/utils/feature';
import { promiseWorks } from '@core/utils/promises';
import { CoreLoginSiteHeaderComponent } from '../../components/site-header/site-header';
import { CoreLoginHelper } from '../../services/login-helper';
import { getRouteSiteUrl } from '../../services/login-helper/site-url';
import type { FieldErrorMessages, SignupFieldCategory } from '../../services/login-helper/types';
import { type AuthEmailSignupSettings, sendSignup, type SignupFormValues, SignupRefusal } from './signup';

/** Where people get an account on a site that lets them sign up by themselves. */
@Component({
    selector: 'page-core-login-email-signup',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoadedComponent,
        CoreLoginSiteHeaderComponent,
        CoreMarkRequiredComponent,
        CoreRecaptchaComponent,
        CoreShowPasswordComponent,
        CoreUserProfileFieldComponent,
        FORM_PARTS,
        PAGE_PARTS,
        ReactiveFormsModule,
    ],
    templateUrl: './email-signup.html',
    styleUrls: ['../../login.scss', './email-signup.scss'],
})
export class CoreLoginEmailSignupPage implements CanLeave, OnInit, OnDestroy {
    @ViewChild('ageForm') ageFormElement?: ElementRef<HTMLFormElement>;
    @ViewChild('signupFormElement') signupFormElement?: ElementRef<HTMLFormElement>;
    /**
     * Undefined while no captcha is rendered, so `create` resets it with `?.`.
     */
    @ViewChild(CoreRecaptchaComponent) protected recaptcha?: CoreRecaptchaComponent;

    siteUrl = '';
    siteConfig?: SitePublicConfig;
    /** The site's own page for it. */
    signupUrl = '';
    siteName = '';
    authInstructions = '';

    /** Whether the person's age comes first. */
    ageDigitalConsentVerification?: boolean;
    /**
     * Set by `verifyAge` when the site answers that the person is a minor. Nothing in this class
     * sets it back.
     */
    isMinor = false;
    supportName?: string;
    supportEmail?: string;

    /**
     * Stays undefined until everything else has loaded, and for good when a required field is
     * unsupported. `create` refuses to send without it.
     */
    settings?: AuthEmailSignupSettings;
    categories: SignupFieldCategory<UserProfileField>[] = [];
    countries: Country[] = [];
    /** The app can show every field that the site needs. */
    allRequiredSupported = true;
    /**
     * Kept outside `signupForm`, so the form's validity says nothing of it and `create` has to
     * check it separately. Only the property changes, not the object.
     */
    readonly captcha = { recaptcharesponse: '' };

    /**
     * `fetchData` needs `siteUrl`, which `ngOnInit` sets.
     */
    protected readonly loader = new CoreLoader({ read: () => this.fetchData() });

    /**
     * The country is filled in from the site's configuration or, failing that, from its signup
     * settings. The age is kept as text, and `verifyAge` turns it into a number.
     */
    readonly ageVerificationForm = new FormGroup({
        age: new FormControl('', { nonNullable: true, validators: Validators.required }),
        country: new FormControl('', { nonNullable: true, validators: Validators.required }),
    });

    /**
     * Has to be declared before `signupForm`. Field initialisers run in order, and building the
     * form already runs the validator of `email2`, which reads this control.
     */
    private readonly email = new FormControl('', {
        nonNullable: true,
        validators: [Validators.required, Validators.email],
    });
    /**
     * Typed as a plain `FormGroup` because `completeFormGroup` adds controls whose names are known
     * only once the site has answered.
     */
    readonly signupForm: FormGroup = new FormGroup({
        username: new FormControl('', { nonNullable: true, validators: Validators.required }),
        password: new FormControl('', { nonNullable: true, validators: Validators.required }),
        email: this.email,
        email2: new FormControl('', {
            nonNullable: true,
            validators: [Validators.required, Validators.email, this.sameEmailValidator()],
        }),
    });

    readonly usernameErrors = CoreLoginHelper.getErrorMessages('core.login.usernamerequired');
    readonly passwordErrors = CoreLoginHelper.getErrorMessages('core.login.passwordrequired');
    readonly emailErrors = CoreLoginHelper.getErrorMessages('core.login.missingemail');
    /**
     * A mismatch is reported by `Validators.pattern`, so `getError` looks for its text under the
     * key `pattern`.
     */
    readonly email2Errors = CoreLoginHelper.getErrorMessages(
        'core.login.missingemail',
        undefined,
        'core.login.emailnotmatch',
    );
    readonly policyErrors = CoreLoginHelper.getErrorMessages('core.login.policyagree');
    /**
     * Messages by name field, filled from the settings: `firstname` gets the text of
     * `core.login.missingfirstname`.
     */
    namefieldsErrors: Record<string, FieldErrorMessages> = {};

    /**
     * Angular validates a control again when its own value changes, not when a sibling's does.
     * Without this, `email2` would stay valid after the user typed the same address twice and then
     * edited only the first.
     */
    private readonly emailChanges = this.email.valueChanges.subscribe(() =>
        this.signupForm.controls['email2'].updateValueAndValidity(),
    );

    ngOnInit(): void {
        this.siteUrl = getRouteSiteUrl();

        // Every request of this page needs the URL, so it leaves with an error when the route
        // brings none.
        if (!this.siteUrl) {
            this.loader.leave(new CoreError('Site URL not supplied.'));
        }
    }

    ngOnDestroy(): void {
        this.emailChanges.unsubscribe();
    }

    /** The form has a password: it is no draft for the device. */
    async canLeave(): Promise<boolean> {
        // An untouched form is left without a question. `create` marks the form as pristine before
        // it goes back, so a finished signup doesn't ask either.
        return (
            !this.signupForm.dirty ||
            promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit')))
        );
    }

    protected async fetchData(): Promise<void> {
        const siteConfig = await CoreSites.getSitePublicConfig(this.siteUrl);

        this.siteConfig = siteConfig;
        this.signupUrl = CorePath.concatenatePaths(siteConfig.httpswwwroot, 'login/signup.php');

        // The order matters: `treatSiteConfig` sets the age flag that the next line may complete,
        // and `completeFormGroup` reads the settings that `getSignupSettings` stores.
        if (this.treatSiteConfig(siteConfig)) {
            // Asks the site only when its configuration left the flag undefined or null. A plain
            // `false` is an answer and costs no request.
            this.ageDigitalConsentVerification ??= await this.isAgeVerificationEnabled();
            await this.getSignupSettings();
            this.completeFormGroup();
        }
    }

    /** Leaves the page when people can't sign up to this site from the app. */
    protected treatSiteConfig(config: SitePublicConfig): boolean {
        // Signup needs both: `email` as the registration method, and the feature not disabled for
        // the app. The `false` returned below stops `fetchData` from asking for settings after the
        // page has been left.
        if (config.registerauth !== 'email' || CoreLoginHelper.isEmailSignupDisabled(config)) {
            const method = Translate.instant('core.login.auth_email');

            this.loader.leave(new CoreError(Translate.instant('core.login.signupplugindisabled', { $a: method })));

            return false;
        }

        this.siteName = config.sitename;
        this.authInstructions = config.authinstructions;
        this.ageDigitalConsentVerification = config.agedigitalconsentverification;
        this.supportName = config.supportname;
        this.supportEmail = config.supportemail;
        // An empty country keeps the age form invalid, and tells `getSignupSettings` to try the
        // country of the settings.
        this.ageVerificationForm.patchValue({ country: config.country ?? '' });

        return true;
    }

    /** Older sites don't tell it in their configuration. */
    private async isAgeVerificationEnabled(): Promise<boolean> {
        // A site without this function rejects the call. That is read as not enabled, so the page
        // still loads.
        try {
            return (await this.call<{ status: boolean }>('core_auth_is_age_digital_consent_verification_enabled'))
                .status;
        } catch {
            return false;
        }
    }

    protected async getSignupSettings(): Promise<void> {
        // Both have to be done before the delegate is asked what it supports, and neither needs
        // the other, so they run side by side.
        const [settings] = await Promise.all([
            this.call<AuthEmailSignupSettings>('auth_email_get_signup_settings'),
            // The kinds of profile fields.
            CoreFeatures.register(),
        ]);

        // Returning here leaves `settings` undefined. `completeFormGroup` then adds just an empty
        // city and country, and `create` can't send anything.
        if (CoreUserProfileFieldDelegate.hasRequiredUnsupportedField(settings.profilefields)) {
            this.allRequiredSupported = false;

            return;
        }

        await CoreUserProfileFieldDelegate.loadFieldComponents(settings.profilefields);
        // Changes the fields of the settings in place, before they are grouped, so that the
        // categories are made from the plain names.
        for (const field of settings.profilefields ?? []) {
            field.name = await getPlainName(field.name);
            field.categoryname = await getPlainName(field.categoryname);
        }
        this.categories = CoreLoginHelper.formatProfileFieldsForSignup(settings.profilefields);

        // An answer kept from an earlier load must not count for this one.
        if (settings.recaptchapublickey) {
            this.captcha.recaptcharesponse = '';
        }
        // The configuration wins: with PT there and ES in the settings, the age form keeps PT. The
        // signup form starts with ES all the same, until `verifyAge` copies the country over.
        if (!this.ageVerificationForm.value.country) {
            this.ageVerificationForm.patchValue({ country: settings.country ?? '' });
        }

        this.namefieldsErrors = Object.fromEntries(
            settings.namefields.map(name => [name, CoreLoginHelper.getErrorMessages(`core.login.missing${name}`)]),
        );
        this.countries = await CoreUtils.getCountryListSorted();

        // Last: the form shows with it, and its fields are added next.
        this.settings = settings;
    }

    /** Adds the fields that depend on the site. */
    protected completeFormGroup(): void {
        // The defaults also cover missing settings. City and country get no validator, so they may
        // stay empty, while each name field is required.
        const { defaultcity = '', country = '', namefields = [], sitepolicy } = this.settings ?? {};
        // `addControl` keeps a control that exists under the same name, so running this again
        // doesn't overwrite what the user has typed.
        const add = (name: string, value: unknown, validator?: ValidatorFn): void =>
            this.signupForm.addControl(name, new FormControl(value, { nonNullable: true, validators: validator }));

        add('city', defaultcity);
        add('country', country);
        namefields.forEach(name => add(name, '', Validators.required));

        // `requiredTrue` accepts nothing but `true`, so the form is invalid until the policy is
        // agreed to. Without a policy there is no such control, and nothing to agree to.
        if (sitepolicy) {
            add('policyagreed', false, Validators.requiredTrue);
        }
    }

    // Age.

    async verifyAge(event: Event): Promise<void> {
        // Keeps the browser from submitting the form itself, which would reload the app.
        event.preventDefault();
        event.stopPropagation();

        if (!this.ageVerificationForm.valid) {
            CoreForms.showErrors(this.ageVerificationForm);
            void CoreDomUtils.showErrorModal('core.errorinvalidform', true);

            return;
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        const { age, country } = this.ageVerificationForm.getRawValue();

        try {
            const { status } = await this.call<{ status: boolean }>('core_auth_is_minor', {
                age: parseInt(age, 10),
                country,
            });

            CoreForms.triggerFormSubmittedEvent(this.ageFormElement, true);

            // For a minor the age flag stays on, so the page doesn't go on to the signup form.
            // Otherwise the country is carried over and the flag is cleared. `patchValue` doesn't
            // make the form dirty, so `canLeave` won't ask because of it.
            if (status) {
                this.isMinor = true;
            } else {
                this.signupForm.patchValue({ country });
                this.ageDigitalConsentVerification = false;
            }
        } catch {
            // Neither flag has changed by now, so the person can send the age again.
            void CoreDomUtils.showErrorModal(
                'There was an error verifying your age, please try again using the browser.',
            );
        } finally {
            void modal.dismiss();
        }
    }

    showContactOnSite(): void {
        this.openOnSite(CorePath.concatenatePaths(this.siteUrl, 'login/verify_age_location.php'));
    }

    /** For sites whose form or captcha the app can't show. */
    openSignupOnSite(): void {
        this.openOnSite(this.signupUrl);
    }

    private openOnSite(url: string): void {
        void CoreUtils.openInBrowser(url, { showBrowserWarning: false });
    }

    // The form.

    async create(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();

        const { settings, signupForm } = this;
        // Counts only for sites that give a public key. For the others an empty answer is fine.
        const lacksCaptcha = !!settings?.recaptchapublickey && !this.captcha.recaptcharesponse;

        if (!settings || !signupForm.valid || lacksCaptcha) {
            CoreForms.showErrors(signupForm);
            void CoreDomUtils.showErrorModal('core.errorinvalidform', true);

            return;
        }
        // Checked after the form, so mistakes in the fields are shown even when offline.
        if (!CoreNetwork.isOnline()) {
            void CoreDomUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);

        try {
            // One set of values for the whole request: `sendSignup` takes the fixed fields from it
            // and also passes it on for the profile fields.
            const values = signupForm.getRawValue() as SignupFormValues;

            await sendSignup(this.siteUrl, settings, values, this.captcha.recaptcharesponse);
            CoreForms.triggerFormSubmittedEvent(this.signupFormElement, true);
            // Has to come before going back, or `canLeave` would ask whether to drop the changes.
            signupForm.markAsPristine();
            await CoreNavigator.back();
            await CoreDomUtils.showAlert(
                Translate.instant('core.success'),
                Translate.instant('core.login.emailconfirmsent', { $a: CoreTextUtils.escapeHTML(values.email) }),
            );
        } catch (error) {
            // A reCAPTCHA answer can be checked only once, so after a failure the next attempt
            // needs a new one.
            this.recaptcha?.reset();
            this.treatRefusal(error);
        } finally {
            void modal.dismiss();
        }
    }

    /** What the site says of a field stands beside it, until the user changes the field. */
    private treatRefusal(error: unknown): void {
        // Other errors, such as a failed connection, name no fields, so they end up in the dialog
        // below.
        const fields = Object.entries(error instanceof SignupRefusal ? error.fields : {});
        const known = fields.filter(([name]) => this.signupForm.contains(name));

        // `setErrors` replaces the control's errors and makes the form invalid, so the same value
        // can't be sent again. The next validation of the control, usually on a change, removes
        // the error.
        known.forEach(([name, message]) => this.signupForm.controls[name].setErrors({ site: message }));
        CoreForms.showErrors(this.signupForm);

        // The dialog shows what has no place beside a field. If the site names `username` and a
        // field without a control, then 1 < 2: `username` is marked and the dialog opens too. If
        // both have controls, the marks are enough.
        if (!known.length || known.length < fields.length) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    /** What is wrong with a field, in words. */
    protected getError(name: string, messages: FieldErrorMessages = {}): string {
        // The site's own text wins, then the text for the first failed validator, then a general
        // one. An empty required field has the errors `{ required: true }`, so `messages.required`
        // is used if there is one.
        const errors = this.signupForm.controls[name]?.errors ?? {};
        const [validator] = Object.keys(errors);

        return (
            errors['site'] ??
            messages[validator as keyof FieldErrorMessages] ??
            Translate.instant('core.login.checkfield')
        );
    }

    async showAuthInstructions(): Promise<void> {
        if (this.authInstructions) {
            // No filter of the site runs before the user has signed in.
            const text = await CoreLang.filterMultilang(this.authInstructions);

            await CoreTextUtils.viewText(Translate.instant('core.login.instructions'), text);
        }
    }

    showPolicy(): void {
        CoreUtils.openInApp(this.settings?.sitepolicy ?? '');
    }

    /** The address as a pattern that only it matches. */
    protected escapeMail(text: string): string {
        // Dots and plus signs are common in addresses but special in patterns. Unescaped, `ana.b`
        // would also match `anaxb`, and `ana+b` wouldn't match itself.
        return CoreTextUtils.escapeForRegex(text);
    }

    /**
     * Builds the pattern at each validation, because the first address changes while the user
     * types. While that address is empty, `Validators.pattern` gets an empty pattern and reports
     * nothing, so no mismatch shows.
     */
    private sameEmailValidator(): ValidatorFn {
        // As a text, a pattern has to match the whole value.
        return control => Validators.pattern(this.escapeMail(this.email.value))(control);
    }

    /**
     * Names the site by its URL, as there is no account yet to take it from.
     */
    private call<T>(name: string, parameters: object = {}): Promise<T> {
        return CoreWS.callAjax<T>(name, parameters, { siteUrl: this.siteUrl });
    }
}
