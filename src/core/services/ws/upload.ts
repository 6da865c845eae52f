/*
 * Sends one file from the device to a site's upload script and gives back the site's record of it,
 * or throws. A call checks the connection, wires progress and cancelling to a native transfer,
 * waits for it, and then reads the text of the reply. Things can go wrong at two levels: the
 * transfer itself fails, or it succeeds and the reply reports a failure in its body. Each level is
 * turned into the app's own kinds of error before anything reaches the caller.
 */
import { HttpErrorResponse } from '@angular/common/http';
import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreWSError, type WSErrorRecord } from '@core/classes/errors/wserror';
import { FileTransfer, FileTransferError, type FileUploadResult } from '@core/native/file-transfer';
import { CoreNetwork } from '@core/services/network';
import { CoreTextUtils } from '@core/services/utils/text';
import { TOO_LARGE_ERROR_CODE } from '@core/site-protocol/errors';
import { Translate } from '@core/singletons/translate';
import { createConnectionError, createInvalidResponseError } from './errors';
import type { WSCallSettings, WSUploadOptions, WSUploadResult } from './types';

const UPLOAD_SCRIPT = '/webservice/upload.php';

/** Servers refuse large files before their site hears of them. No other time would change that. */
const PAYLOAD_TOO_LARGE = 413;

/** What the site answers when it takes no file, or not this one. */
interface UploadFailure extends WSErrorRecord {
    errortype?: string;
}

export async function uploadFile(
    filePath: string,
    options: WSUploadOptions,
    preSets: WSCallSettings,
    onProgress?: (event: ProgressEvent) => void,
): Promise<WSUploadResult> {
    if (!CoreNetwork.isOnline()) {
        throw new CoreNetworkError();
    }

    const transfer = FileTransfer.create();

    if (onProgress) {
        transfer.onProgress(onProgress);
    }

    const abort = (): void => transfer.abort();
    // A signal that was aborted earlier fires no further event, so the listener below would never
    // hear of it. Throwing here, outside the `try`, hands the abort reason to the caller
    // unchanged.
    options.signal?.throwIfAborted();
    options.signal?.addEventListener('abort', abort);

    let result: FileUploadResult;

    try {
        result = await transfer.upload(filePath, preSets.siteUrl + UPLOAD_SCRIPT, {
            fileName: options.fileName,
            mimeType: options.mimeType,
            params: {
                token: preSets.wsToken ?? '',
                filearea: options.fileArea ?? 'draft',
                itemid: String(options.itemId ?? 0),
            },
        });
    } catch (error) {
        if (!(error instanceof FileTransferError) || isFileMissing(error)) {
            throw new CoreError(Translate.instant('core.filenotfound'));
        }

        // Transfers have an error of their own kind; what counts is the status.
        const { http_status: status, body } = error;
        // Must come before the general case below, which would report this status as a connection
        // problem.
        if (status === PAYLOAD_TOO_LARGE) {
            const name = CoreTextUtils.escapeHTML(options.fileName ?? '');

            throw new CoreWSError({
                errorcode: TOO_LARGE_ERROR_CODE,
                message: Translate.instant('core.fileuploader.toolarge', { $a: name }),
            });
        }
        throw await createConnectionError(preSets.siteUrl, new HttpErrorResponse({ status, error: body }));
    } finally {
        // Runs after success and failure alike. A signal that outlives this upload would otherwise
        // hold on to the transfer and abort it long after its end.
        options.signal?.removeEventListener('abort', abort);
    }

    const answer = CoreTextUtils.parseJSON<WSUploadResult[] | UploadFailure | null>(result.response, null);
    // A success comes as a list with the record first, a failure as a plain object. An empty list
    // gives undefined, which ends in the invalid response below.
    const record = Array.isArray(answer) ? answer[0] : answer;

    if (record && isFailure(record)) {
        const { error, message, errorcode, errortype } = record;

        // A non-empty `error` wins over `message`, and `errortype` counts only where `errorcode`
        // is null or undefined.
        throw new CoreWSError({ ...record, message: error || message, errorcode: errorcode ?? errortype });
    }
    // Catches a missing record too. An item id of 0 would pass, because only undefined is refused.
    if (record?.itemid === undefined) {
        throw await createInvalidResponseError(preSets.siteUrl, UPLOAD_SCRIPT);
    }

    return record;
}

function isFailure(record: WSUploadResult | UploadFailure): record is UploadFailure {
    const { error, exception } = record as UploadFailure;

    return !!error || !!exception;
}

/** Whether the device lacks the file. Phones use the same code for addresses that the site doesn't know. */
function isFileMissing({ code, http_status }: FileTransferError): boolean {
    // A status means that a server has answered: with 404 the same code is no missing file, and
    // the caller goes on to the connection error.
    return code === FileTransferError.FILE_NOT_FOUND_ERR && !http_status;
}
