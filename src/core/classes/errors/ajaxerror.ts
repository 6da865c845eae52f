import { CoreSiteError, type SiteErrorOptions } from './siteerror';

/** The site's ajax endpoint couldn't be used: no network, no address, no usable answer. */
export class CoreAjaxError extends CoreSiteError {
    override name = 'CoreAjaxError';

    available = 1;
    /** HTTP status, when there was an answer. */
    status?: number;

    /** @param available Ignored: it is always 1. */
    constructor(messageOrOptions: string | SiteErrorOptions, available?: number, status?: number) {
        super(typeof messageOrOptions === 'string' ? { message: messageOrOptions } : messageOrOptions);

        this.status = status;
    }
}
