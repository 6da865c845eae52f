/*
 * Turns the site's error record into an error, copying its fields and working out from the error
 * code whether the function exists, unless the caller already knows.
 */
import { CoreSiteError } from './siteerror';
import type { WSErrorRecord } from './wserror';

/** What the site's ajax endpoint answered instead of a result. */
export class CoreAjaxWSError extends CoreSiteError {
    override name = 'CoreAjaxWSError';

    exception?: string;
    warningcode?: string;
    link?: string;
    moreinfourl?: string;
    debuginfo?: string;
    backtrace?: string;
    /** Whether the site has the function: 1 yes, -1 no, 0 unknown. */
    available: number;

    constructor(error: WSErrorRecord, available?: number) {
        // An empty message falls through to the error field as well.
        super({ message: error.message || error.error, errorcode: error.errorcode });

        this.exception = error.exception;
        this.warningcode = error.warningcode;
        this.link = error.link;
        this.moreinfourl = error.moreinfourl;
        this.debuginfo = error.debuginfo;
        this.backtrace = error.backtrace;
        // A given 0 is kept; only a missing value is derived from the code.
        this.available = available ?? availability(error.errorcode);
    }
}

function availability(errorcode?: string): number {
    if (!errorcode) {
        return 0;
    }

    // So 'nopermission' gives 1: another code still shows that the function answered.
    return errorcode === 'invalidrecord' ? -1 : 1;
}
