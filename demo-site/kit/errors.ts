/** An error record of the site, as every endpoint sends it. */
export class SiteError extends Error {
    constructor(
        /** The site's name for the kind of failure. */
        readonly exception: string,
        readonly errorcode: string,
        message: string,
        readonly debuginfo?: string,
    ) {
        super(message);
    }

    toRecord(): Record<string, string> {
        return {
            exception: this.exception,
            errorcode: this.errorcode,
            message: this.message,
            ...(this.debuginfo && { debuginfo: this.debuginfo }),
        };
    }
}

export const invalidParameter = (debuginfo: string): SiteError =>
    new SiteError('invalid_parameter_exception', 'invalidparameter', 'Invalid parameter value detected', debuginfo);

/** The answer to ids that nothing has. */
export const missingRecord = (table: string): SiteError =>
    new SiteError(
        'dml_missing_record_exception',
        'invalidrecord',
        `Can't find data record in database table ${table}.`,
    );

export const noPermission = (action: string): SiteError =>
    new SiteError(
        'required_capability_exception',
        'nopermission',
        `Sorry, but you do not currently have permissions to do that (${action}).`,
    );

/** A refusal with a code and a message of the feature's own. */
export const refusal = (errorcode: string, message: string): SiteError =>
    new SiteError('orvela_exception', errorcode, message);
