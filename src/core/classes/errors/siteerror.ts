import type { CoreUserSupportConfig } from '../support/support-config';
import { CoreError } from './error';

export interface SiteErrorOptions {
    message?: string;
    errorcode?: string;
    errorDetails?: string;
    supportConfig?: CoreUserSupportConfig;
}

/** A failure that concerns one site: reaching it, checking it, or signing in. */
export class CoreSiteError extends CoreError {
    override name = 'CoreSiteError';

    /** The site's or the app's code for the failure. */
    errorcode?: string;
    /** Technical details, shown under the message and sent to the site's support. */
    errorDetails?: string;
    /** Whether and how the user can contact the site's support. */
    supportConfig?: CoreUserSupportConfig;

    constructor(options: SiteErrorOptions) {
        super(options.message);

        this.errorcode = options.errorcode;
        this.errorDetails = options.errorDetails;
        this.supportConfig = options.supportConfig;
    }
}
