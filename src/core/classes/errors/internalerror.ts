import { CoreError } from './error';

/** Tells developers what is wrong. People read that something went wrong. */
export class CoreInternalError extends CoreError {
    override name = 'CoreInternalError';
}
