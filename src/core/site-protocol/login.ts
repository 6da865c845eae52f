/** How people sign in on a site: its "typeoflogin". */
export const LOGIN_TYPES = {
    /** The app's own form. */
    APP: 1,
    /** The site's page in the device's browser. */
    BROWSER: 2,
    /** The site's page in a browser inside the app. */
    EMBEDDED_BROWSER: 3,
} as const;

/** The site's answers to who has asked for a new password, when no message could go out. */
export const PASSWORD_RESET_FAILURES = ['emailpasswordconfirmnoemail', 'emailpasswordconfirmnotsent'];
