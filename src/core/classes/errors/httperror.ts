import { CoreError } from './error';

/** An HTTP exchange failed. */
export class CoreHttpError extends CoreError {
    override name = 'CoreHttpError';

    /** @param status The answer's status, or 0 when there was no answer. */
    constructor(
        message?: string,
        public status = 0,
    ) {
        super(message);
    }
}
