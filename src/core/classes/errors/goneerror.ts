import { CoreError } from './error';

/** The site has it no more, or lets nobody see it. */
export class CoreGoneError extends CoreError {
    override name = 'CoreGoneError';
}
