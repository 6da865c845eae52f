/*
 * Tells the sign-up form what to ask for: the name fields, the password rule, the default country
 * and three additional profile fields. The answer is the same for everybody, apart from the site
 * policy, which comes from the site's configuration. profileField supplies the many columns that
 * the answer demands of each additional field.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { definePublicFunction } from '../kit/function';
import { getSiteConfig } from '../kit/site-config';
import { int, list, text, warnings } from '../kit/types';

/**
 * The recaptcha members are optional and run gives none of them, so the form gets no captcha to
 * show.
 */
export default definePublicFunction({
    parameters: {},
    answer: {
        namefields: list(text()),
        passwordpolicy: text().optional(),
        sitepolicy: text().optional(),
        sitepolicyhandler: text().optional(),
        defaultcity: text().optional(),
        country: text().optional(),
        profilefields: list({
            id: int(),
            shortname: text(),
            name: text(),
            datatype: text(),
            description: text(),
            descriptionformat: int(),
            categoryid: int(),
            categoryname: text(),
            sortorder: int(),
            required: int(),
            locked: int(),
            visible: int(),
            forceunique: int(),
            signup: int(),
            defaultdata: text(),
            defaultdataformat: int(),
            param1: text(),
            param2: text(),
            param3: text(),
            param4: text(),
            param5: text(),
        }).optional(),
        recaptchapublickey: text().optional(),
        recaptchachallengehash: text().optional(),
        recaptchachallengeimage: text().optional(),
        recaptchachallengejs: text().optional(),
        warnings: warnings(),
    },
    run(_, { site }) {
        const { sitepolicy } = getSiteConfig(site);

        // The two policy members are spread in only if the site has a policy; otherwise both keys
        // are absent. The length in the password rule is plain text and has to be kept equal to
        // PASSWORD_LENGTH in auth_email_signup_user, which does the checking.
        return {
            namefields: ['firstname', 'lastname'],
            passwordpolicy: 'The password must have at least 5 characters',
            ...(sitepolicy && { sitepolicy, sitepolicyhandler: '' }),
            defaultcity: '',
            country: 'GB',
            profilefields: [
                profileField(1, 'diet', 'Food we should know about', 'text', { param1: '30', param2: '200' }),
                profileField(2, 'newsletter', 'Send me the monthly letter', 'checkbox', { defaultdata: '0' }),
                profileField(3, 'about', 'What brings you here', 'textarea', {}),
            ],
            warnings: [],
        };
    },
});

/**
 * Builds a complete record for an optional field that is shown at sign-up. The id doubles as the
 * sort order, so the fields appear in the order of their ids.
 */
function profileField(id: number, shortname: string, name: string, datatype: string, other: Record<string, string>) {
    // The other values come last so that they replace the defaults above them. The diet field ends
    // up with param1 "30" and param2 "200", while param3 to param5 stay empty.
    return {
        id,
        shortname,
        name,
        datatype,
        description: '',
        descriptionformat: CoreTextFormat.FORMAT_HTML,
        categoryid: 1,
        categoryname: 'At the college',
        sortorder: id,
        required: 0,
        locked: 0,
        visible: 2,
        forceunique: 0,
        signup: 1,
        defaultdata: '',
        defaultdataformat: 0,
        param1: '',
        param2: '',
        param3: '',
        param4: '',
        param5: '',
        ...other,
    };
}
