/*
 * Tests the page for creating an account against a fake site whose answers are set by function
 * name. Each test changes the answers or the public configuration, opens the page, fills in its
 * forms and then looks at the arguments that were sent, at the errors of the controls or at the
 * text on the page. What isn't among the answers goes to the common fake server. Messages and the
 * way back are mocks, so that nothing covers or leaves the page.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../../testing/unit/account';
import type { FakeAnswer, SentRequest } from '../../../../../testing/unit/network';
import { render } from '../../../../../testing/unit/render';
import { CoreLoginEmailSignupPage } from './email-signup';

@Component({ template: '' })
class AnyPage {}

const SETTINGS = 'auth_email_get_signup_settings';
const IS_MINOR = 'core_auth_is_minor';
const IS_AGE_ASKED = 'core_auth_is_age_digital_consent_verification_enabled';
const SIGN_UP = 'auth_email_signup_user';

describe('The page to create an account', () => {
    const { app, network, server } = useAccounts([provideRouter([{ path: '**', component: AnyPage }])]);
    const showError = vi.fn(async () => null);
    const showAlert = vi.fn();
    const back = vi.fn();
    /** What the site answers without a sign-in, by function. An error stands for a refusal. */
    let answers: Record<string, unknown>;
    let ref: ComponentRef<CoreLoginEmailSignupPage>;

    // Tells the functions apart by the info parameter of the address. The test is for the key and
    // not for its value, so a function listed as undefined is still answered here and not by the
    // server.
    const answer = (request: SentRequest): FakeAnswer | undefined => {
        const name = new URL(request.url).searchParams.get('info') ?? '';

        if (!(name in answers)) {
            return server.answer(request);
        }

        const data = answers[name];

        // The body is an array with one entry, as the request is one too: getCalls() reads the
        // arguments from its first entry.
        return {
            body: [
                data instanceof Error ? { error: true, exception: { message: data.message } } : { error: false, data },
            ],
        };
    };
    const getCalls = (name: string): Record<string, unknown>[] =>
        network.requests
            .filter(({ url }) => url.includes(`info=${name}`))
            .map(({ body }) => (body as unknown as { args: Record<string, unknown> }[])[0].args);
    // Returns without waiting for the form, for tests in which it doesn't come at once or at all.
    // openForm() waits.
    const open = async (siteUrl = server.url): Promise<CoreLoginEmailSignupPage> => {
        await Router.navigateByUrl(`/login/emailsignup?siteUrl=${siteUrl}`);
        ref = render(app, CoreLoginEmailSignupPage);

        return ref.instance;
    };
    const openForm = async (): Promise<CoreLoginEmailSignupPage> => {
        const page = await open();
        // The brackets get at a member that TypeScript keeps from outside code.
        await vi.waitFor(() => expect(page['loader'].isLoaded).toBe(true));

        return page;
    };
    // The defaults make a valid form, and values is spread last to spoil or change single fields.
    // The spaces and the capital in the username are there to be cleaned up by the page.
    const fillIn = (page: CoreLoginEmailSignupPage, values: Record<string, unknown> = {}): void =>
        page.signupForm.patchValue({
            username: ' Iris ',
            password: 'secret',
            email: 'iris+app@b.example',
            email2: 'iris+app@b.example',
            firstname: 'Iris',
            lastname: 'Berg',
            policyagreed: true,
            ...values,
        });

    beforeEach(() => {
        vi.clearAllMocks();
        vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockImplementation(showError);
        vi.spyOn(CoreDomUtils.instance, 'showAlert').mockImplementation(showAlert);
        vi.spyOn(CoreNavigator.instance, 'back').mockImplementation(back);
        network.answer = answer;
        network.requests = [];
        // The country is empty here, so that the one from the settings, 'NO', can show up in the
        // form.
        server.publicConfig = { registerauth: 'email', agedigitalconsentverification: false, country: '' };
        // Built anew for each test, since tests add answers to it and replace some.
        answers = {
            [SETTINGS]: {
                namefields: ['firstname', 'lastname'],
                country: 'NO',
                sitepolicy: 'https://b.example/policy',
            },
        };
    });
    afterEach(() => ref.destroy());

    it('sends what people fill in, and tells them to confirm their address', async () => {
        answers[SIGN_UP] = { success: true, warnings: [] };
        const page = await openForm();
        fillIn(page);
        await page.create(new Event('submit'));

        // ' Iris ' has become 'iris', and the country comes from the settings. The second address
        // and the consent to the policy serve the form only and aren't sent.
        expect(getCalls(SIGN_UP)).toEqual([
            {
                username: 'iris',
                password: 'secret',
                email: 'iris+app@b.example',
                city: '',
                country: 'NO',
                firstname: 'Iris',
                lastname: 'Berg',
                customprofilefields: [],
            },
        ]);
        expect(back).toHaveBeenCalledOnce();
        expect(showAlert).toHaveBeenCalledWith(expect.anything(), expect.stringContaining('iris+app@b.example'));
    });

    // In the first row, an address used as a pattern without escaping would let the plus repeat
    // the s before it, so 'iris+app' would match 'irissapp'. The second row changes the first
    // address after the second was filled in, which must make the second invalid.
    it.each([
        ['an address that differs by a character of patterns', { email2: 'irissapp@b.example' }, 'email2', 'pattern'],
        ['an address that was changed afterwards', { email: 'iris@b.example' }, 'email2', 'pattern'],
        ['a policy that is not agreed to', { policyagreed: false }, 'policyagreed', 'required'],
        ['a name that is missing', { lastname: '' }, 'lastname', 'required'],
    ])('sends nothing with %s', async (_, values, field, error) => {
        const page = await openForm();
        fillIn(page);
        // Shows that the form was valid before, so the error below comes from the change of the
        // one field.
        expect(page.signupForm.valid).toBe(true);
        page.signupForm.patchValue(values);
        await page.create(new Event('submit'));

        expect(page.signupForm.controls[field].errors).toHaveProperty(error);
        expect(getCalls(SIGN_UP)).toEqual([]);
    });

    it('shows what the site says of a field beside it, until the field changes', async () => {
        // The item names the control that the message belongs to. That is why it appears beside
        // the field and not in an error modal.
        answers[SIGN_UP] = { success: false, warnings: [{ item: 'username', message: 'This name is taken' }] };
        const page = await openForm();
        fillIn(page);
        await page.create(new Event('submit'));

        const element: HTMLElement = ref.location.nativeElement;
        await vi.waitFor(() => expect(element.textContent).toContain('This name is taken'));
        expect(showError).not.toHaveBeenCalled();
        expect(back).not.toHaveBeenCalled();

        // The new username must take the site's message away. If it stayed as an error, the form
        // could never be sent again.
        fillIn(page, { username: 'iris2' });
        expect(page.signupForm.valid).toBe(true);
    });

    // The last column counts the requests for the age setting. When the public configuration has
    // the answer, true or false, none is sent; when it lacks it, the site is asked once, and a
    // refusal counts as no.
    it.each([
        ['no age', { agedigitalconsentverification: false }, undefined, false, 0],
        ['an age', { agedigitalconsentverification: true }, undefined, true, 0],
        ['an age, and tells it late', {}, { status: true }, true, 1],
        ['nobody knows what', {}, new Error('No such function'), false, 1],
    ])('asks for the age where the site wants that: %s', async (_, config, status, expected, calls) => {
        server.publicConfig = { registerauth: 'email', ...config };
        answers[IS_AGE_ASKED] = status;

        expect((await openForm()).ageDigitalConsentVerification).toBe(expected);
        expect(getCalls(IS_AGE_ASKED)).toHaveLength(calls);
    });

    it('lets nobody go on who is too young', async () => {
        server.publicConfig.agedigitalconsentverification = true;
        answers[IS_MINOR] = { status: true };
        const page = await openForm();
        // The country from the settings is filled in here too.
        expect(page.ageVerificationForm.value.country).toBe('NO');
        page.ageVerificationForm.setValue({ age: '12.9', country: 'SE' });
        await page.verifyAge(new Event('submit'));

        // The age is cut to whole years and not rounded: '12.9' is sent as '12', since 13 would
        // make the person older than they are.
        expect(getCalls(IS_MINOR)).toEqual([{ age: '12', country: 'SE' }]);
        expect(page.isMinor).toBe(true);

        answers[IS_MINOR] = { status: false };
        await page.verifyAge(new Event('submit'));
        expect(page.ageDigitalConsentVerification).toBe(false);
        // The country chosen for the age check goes over to the sign-up form, replacing 'NO'.
        expect(page.signupForm.value.country).toBe('SE');
    });

    it('sends people to the site when it needs a field that the app can’t show', async () => {
        // A required field of a type that the app has no way to show. The page then offers the
        // site's own address for signing up, and no error message.
        answers[SETTINGS] = { namefields: [], profilefields: [{ shortname: 'a', datatype: 'star', required: 1 }] };
        const page = await openForm();

        expect(page.allRequiredSupported).toBe(false);
        expect(page.signupUrl).toBe(`${server.url}/login/signup.php`);
        expect(showError).not.toHaveBeenCalled();
    });

    it('lets people try again when the site says nothing', async () => {
        // Kept aside, so that the second try can get the real settings after the first was
        // refused.
        const { [SETTINGS]: settings } = answers;
        answers[SETTINGS] = new Error('The site rests.');
        // Not openForm(), which would wait for a form that doesn't come before the second try.
        await open();
        const element: HTMLElement = ref.location.nativeElement;
        await vi.waitFor(() => expect(element.innerText).toContain('The site rests.'));

        answers[SETTINGS] = settings;
        [...element.querySelectorAll('ion-button')].find(({ innerText }) => innerText === 'Try again')?.click();
        await vi.waitFor(() => expect(element.innerText).toContain('First name'));
        expect(showError).not.toHaveBeenCalled();
    });

    // With undefined, open() falls back on its default, the address of the server, while the empty
    // string is passed on and leaves the page without a site.
    it.each([
        ['a site that lets nobody sign up', () => (server.publicConfig = { registerauth: '' }), undefined],
        ['no site', () => undefined, ''],
    ])('leads back from %s', async (_, prepare, siteUrl) => {
        // Must run before the page opens, which reads the public configuration as it starts.
        prepare();
        await open(siteUrl);

        await vi.waitFor(() => expect(back).toHaveBeenCalledOnce());
        expect(showError).toHaveBeenCalledOnce();
        // Both cases end before the settings are asked for.
        expect(getCalls(SETTINGS)).toEqual([]);
    });
});
