import { CoreError } from './error';

/** An error or a warning, as the site sends it. */
export interface WSErrorRecord {
    message?: string;
    /** Where ajax answers may have their message. */
    error?: string;
    exception?: string;
    errorcode?: string;
    warningcode?: string;
    link?: string;
    moreinfourl?: string;
    debuginfo?: string;
    backtrace?: string;
}

/** What the site answered instead of the result of a web-service function. */
export class CoreWSError extends CoreError {
    override name = 'CoreWSError';

    /** The site's name for the kind of exception. */
    exception?: string;
    errorcode?: string;
    warningcode?: string;
    link?: string;
    /** Address of a page that explains the error. */
    moreinfourl?: string;
    debuginfo?: string;
    backtrace?: string;

    constructor(error: WSErrorRecord) {
        super(error.message);

        this.exception = error.exception;
        this.errorcode = error.errorcode;
        this.warningcode = error.warningcode;
        this.link = error.link;
        this.moreinfourl = error.moreinfourl;
        this.debuginfo = error.debuginfo;
        this.backtrace = error.backtrace;
    }
}
