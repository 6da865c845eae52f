import { CoreError } from '@core/classes/errors/error';
import { CoreWSError, type WSErrorRecord } from '@core/classes/errors/wserror';
import type { FileEntry } from '@core/native/file-system';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';

/** No error record is longer, in bytes. */
const MAX_RECORD_SIZE = 16 * 1024;

/** Types that tell nothing about a file. */
const UNKNOWN_TYPE = /octet-stream|forcedownload|document\/unknown/;

/** Types of files that a server may well send as a page. */
const TEXT_TYPE = /^text\/|[/+]xml|script|json|php/;

/** Fails when the site refused the file in a way that looks as if all went well. */
export async function checkDownloadedFile(file: FileEntry, url: string, contentType?: string): Promise<void> {
    const wantedType = CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.guessExtensionFromUrl(url));

    // It may be the page for signing in, or that of a wireless network.
    if (contentType?.startsWith('text/html') && wantedType && !TEXT_TYPE.test(wantedType)) {
        throw new CoreError(Translate.instant('core.errordownloading'));
    }
    if (contentType && !contentType.includes('json')) {
        return;
    }

    const content = await file.file();
    if (content.size > MAX_RECORD_SIZE) {
        return;
    }

    const record = CoreTextUtils.parseJSON<WSErrorRecord | null>(await content.text(), null);
    const message = record?.error ?? record?.message;
    if (record?.errorcode && message) {
        throw new CoreWSError({ ...record, message });
    }
}

/** The extension of what the site sent, for addresses that tell none. */
export function getExtensionOfType(contentType = ''): string | undefined {
    return UNKNOWN_TYPE.test(contentType) ? undefined : CoreMimetypeUtils.getExtension(contentType);
}
