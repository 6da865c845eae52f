import { CoreSilentError } from './silenterror';

/** The user cancelled the operation. */
export class CoreCanceledError extends CoreSilentError {
    override name = 'CoreCanceledError';
}
