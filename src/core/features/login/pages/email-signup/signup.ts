import { CoreError } from '@core/classes/errors/error';
import {
    CoreUserProfileFieldDelegate,
    type UserProfileField,
} from '@core/features/user/services/user-profile-field-delegate';
import { CoreWS } from '@core/services/ws';
import type { WSWarning } from '@core/services/ws/types';
import { Translate } from '@core/singletons/translate';

/** What a site asks of new users. */
export interface AuthEmailSignupSettings {
    /** Names of the fields that make up a person's name there. */
    namefields: string[];
    profilefields?: UserProfileField[];
    passwordpolicy?: string;
    sitepolicy?: string;
    recaptchapublickey?: string;
    country?: string;
    defaultcity?: string;
    warnings?: WSWarning[];
}

/** The site takes some fields differently. */
export class SignupRefusal extends CoreError {
    override name = 'SignupRefusal';

    constructor(
        message: string,
        /** What the site says of the form's fields, by their names. */
        readonly fields: Record<string, string>,
    ) {
        super(message);
    }
}

export type SignupFormValues = Record<string, unknown> & { username: string; password: string; email: string };

/** Asks the site for an account. Rejects with a `SignupRefusal` when it doesn't like the values. */
export async function sendSignup(
    siteUrl: string,
    settings: AuthEmailSignupSettings,
    values: SignupFormValues,
    recaptcharesponse?: string,
): Promise<void> {
    const { username, password, email, city, country } = values;
    const profileFields = settings.profilefields?.filter(({ signup, categoryid }) => signup && categoryid);
    const customprofilefields = await CoreUserProfileFieldDelegate.getFieldsData(profileFields, true, 'email', values);
    const { success, warnings = [] } = await CoreWS.callAjax<{ success: boolean; warnings?: WSWarning[] }>(
        'auth_email_signup_user',
        {
            // Sites know usernames in lower case only.
            username: username.trim().toLowerCase(),
            password,
            email: email.trim(),
            city,
            country,
            ...Object.fromEntries(settings.namefields.map(name => [name, String(values[name] ?? '').trim()])),
            customprofilefields,
            ...(settings.recaptchapublickey && { recaptcharesponse }),
        },
        { siteUrl },
    );

    if (!success) {
        const fields = warnings.filter(({ item }) => item).map(({ item, message }) => [item, message]);

        throw new SignupRefusal(
            warnings[0]?.message || Translate.instant('core.login.usernotaddederror'),
            Object.fromEntries(fields),
        );
    }
}
