import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreWS } from '@core/services/ws';
import type { WSParameters } from '@core/services/ws/parameters';
import { WRITE_ERROR_CODE } from '@core/site-protocol/errors';
import { Translate } from '@core/singletons/translate';

/**
 * Converts parameters to the strings that are sent.
 *
 * @param cleanUnicode Removes the characters that some sites can't store, and tells the user.
 */
export function prepareParameters(data: object, cleanUnicode: boolean): WSParameters {
    const parameters = CoreWS.convertValuesToString(data, cleanUnicode);

    if (!parameters) {
        // Thrown as an error of the site, so that the outbox treats it as a refusal: a retry would fail again.
        throw new CoreWSError({
            errorcode: WRITE_ERROR_CODE,
            message: Translate.instant('core.onlyunsupportedcharacters'),
        });
    }
    if (cleanUnicode && CoreTextUtils.hasUnicodeData(data)) {
        void CoreDomUtils.showToast('core.unsupportedcharactersremoved', true, ToastDuration.LONG);
    }

    return parameters;
}

/** Whether the site refused texts that it might take without some of their characters. */
export function isRefusedForCharacters(error: unknown, data: object): boolean {
    return error instanceof CoreWSError && error.errorcode === WRITE_ERROR_CODE && CoreTextUtils.hasUnicodeData(data);
}
