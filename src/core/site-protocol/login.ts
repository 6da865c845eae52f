/** How people sign in on a site: its "typeoflogin". */
export const LOGIN_TYPES = {
    /** The app's own form. */
    APP: 1,
    /** The site's page in the device's browser. */
    BROWSER: 2,
    /** The site's page in a browser inside the app. */
    EMBEDDED_BROWSER: 3,
} as const;
