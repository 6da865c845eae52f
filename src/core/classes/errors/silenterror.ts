import { CoreError } from './error';

/** A failure that is never shown to the user. */
export class CoreSilentError extends CoreError {
    override name = 'CoreSilentError';
}
