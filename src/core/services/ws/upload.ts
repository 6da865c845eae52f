import { CoreWSError, type WSErrorRecord } from '@core/classes/errors/wserror';
import { FileTransfer } from '@core/native/file-transfer';
import { CoreTextUtils } from '@core/services/utils/text';
import { createConnectionError, createInvalidResponseError } from './errors';
import type { WSCallSettings, WSUploadOptions, WSUploadResult } from './types';

const UPLOAD_SCRIPT = '/webservice/upload.php';

export async function uploadFile(
    filePath: string,
    options: WSUploadOptions,
    preSets: WSCallSettings,
    onProgress?: (event: ProgressEvent) => void,
): Promise<WSUploadResult> {
    return {} as WSUploadResult;
}
