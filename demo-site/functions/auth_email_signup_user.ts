/*
 * Registers a new user after checking the username, e-mail address and password. Problems are
 * collected and returned together as warnings, so the form can show them all at once. Only when
 * there are none is the user added, still unconfirmed; core_auth_confirm_user sets that flag
 * later.
 */
import { daysAgo } from '../kit/clock';
import { definePublicFunction } from '../kit/function';
import { bool, list, text, warnings, type Warning } from '../kit/types';

/** Shortest password that the site takes. */
const PASSWORD_LENGTH = 5;

export default definePublicFunction({
    parameters: {
        username: text(),
        password: text(),
        firstname: text(),
        lastname: text(),
        email: text(),
        city: text().default(''),
        country: text().default(''),
        recaptchachallengehash: text().default(''),
        recaptcharesponse: text().default(''),
        customprofilefields: list({ type: text(), name: text(), value: text() }).default([]),
        redirect: text().default(''),
    },
    answer: { success: bool(), warnings: warnings() },
    run(values, { site }) {
        const problems: Warning[] = [];
        // Adds a warning if the condition holds. The item names the form field that the message
        // belongs to, and one field may get several.
        const check = (item: string, isWrong: boolean, message: string): void => {
            if (isWrong) {
                problems.push({ item, itemid: 0, warningcode: 'fielderror', message });
            }
        };

        // The pattern also takes dots, underscores, hyphens and @. It refuses capitals, spaces and
        // an empty name: "maya.b" passes, "Maya" does not.
        check(
            'username',
            !/^[a-z0-9._@-]+$/.test(values.username),
            'The username can only contain lowercase letters and digits',
        );
        check(
            'username',
            !!site.users.first({ username: values.username }),
            'This username already exists, choose another',
        );
        check('email', !/^\S+@\S+\.\S+$/.test(values.email), 'Invalid email address');
        check('email', !!site.users.first({ email: values.email }), 'This email address is already registered.');
        check('password', values.password.length < PASSWORD_LENGTH, 'Passwords must be at least 5 characters long.');

        // Has to come before the user is added, so that a refused registration leaves nothing
        // behind.
        if (problems.length) {
            return { success: false, warnings: problems };
        }

        const { username, password, firstname, lastname, email, city, country } = values;

        // The form supplies the first seven values; the rest are the starting values of a new
        // account. A lastaccess of 0 stands for somebody who has not been here yet.
        site.users.add({
            username,
            password,
            firstname,
            lastname,
            email,
            city,
            country,
            description: '',
            interests: '',
            department: '',
            lang: 'en',
            timezone: '99',
            firstaccess: daysAgo(0),
            lastaccess: 0,
            isAdmin: false,
            confirmed: false,
            suspended: false,
            policyagreed: true,
            forcePasswordChange: false,
            preferences: {},
        });

        return { success: true, warnings: [] };
    },
});
