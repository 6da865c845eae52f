import { ErrorHandler } from '@angular/core';
import { CoreSilentError } from '@core/classes/errors/silenterror';
import { CoreDomUtils } from '@core/services/utils/dom';
import { isCodeMissing } from '@core/utils/missing-code';

/**
 * Gets the errors that nothing has handled. A tap whose code is gone, after a new version, would seem to do nothing. Silent ones
 * come from pages that were still beginning when their account was left.
 */
export class CoreErrorHandler extends ErrorHandler {
    override handleError(error: unknown): void {
        const { rejection = error } = Object(error) as { rejection?: unknown };

        if (isCodeMissing(rejection)) {
            void CoreDomUtils.showErrorModal(rejection);
        } else if (!(rejection instanceof CoreSilentError)) {
            super.handleError(error);
        }
    }
}
