import { CoreSiteError, type SiteErrorOptions } from './siteerror';

export interface LoginErrorOptions extends SiteErrorOptions {
    title?: string;
    critical?: boolean;
    loggedOut?: boolean;
}

/** A failure while a site is checked or somebody signs in. */
export class CoreLoginError extends CoreSiteError {
    override name = 'CoreLoginError';

    title?: string;
    /** Trying the site's other addresses makes no sense. */
    critical?: boolean;
    /** The account was marked as logged out. */
    loggedOut?: boolean;

    constructor(options: LoginErrorOptions) {
        super(options);

        this.title = options.title;
        this.critical = options.critical;
        this.loggedOut = options.loggedOut;
    }
}
