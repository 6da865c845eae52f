import { Translate } from '../../singletons/translate';
import { CoreError } from './error';

/** The operation needs the network, and the device has none. */
export class CoreNetworkError extends CoreError {
    override name = 'CoreNetworkError';

    constructor(message?: string) {
        super(message || Translate.instant('core.networkerrormsg'));
    }
}
