import { HttpErrorResponse } from '@angular/common/http';
import { CoreOutdatedWorkError } from '@core/classes/outbox/outbox';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { getFileUrl } from '@core/services/file/remote-file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';

type Version = Pick<RemoteFileInfo, 'filesize' | 'timemodified'>;

/**
 * For a file of the site that a form leaves as it is: reads its present size and time. Somebody can have replaced the file by
 * another one of the same name since the form read its list. The device's copy is marked as outdated unless it is the same
 * file. If the site has deleted the file, any copy will do. Without one, rejects with a `CoreOutdatedWorkError`.
 */
export async function renewRecord(file: FileItem, siteId: string): Promise<FileItem> {
    if (valueIsFileEntry(file)) {
        return file;
    }

    const url = getFileUrl(file);
    const [version, copySize] = await Promise.all([
        readVersion(url, siteId),
        ignoreErrors(CoreFilepool.getFilePathByUrl(siteId, url).then(path => CoreFile.getFileSize(path))),
    ]);

    if (!version) {
        if (copySize === undefined) {
            const label = CoreTextUtils.escapeHTML(file.filename ?? '');
            const text = Translate.instant('core.filenotfound');

            throw new CoreOutdatedWorkError(Translate.instant('core.labelledtext', { label, text }));
        }

        return { ...file, timemodified: 0 };
    }
    if (!version.timemodified || version.filesize !== copySize) {
        await CoreFilepool.invalidateFileByUrl(siteId, url);
    }

    return { ...file, ...version };
}

/** Asks for a file's headers. Resolves with nothing if the site doesn't have the file, and with an empty record if it doesn't tell. */
async function readVersion(url: string, siteId: string): Promise<Version | undefined> {
    const site = await CoreSites.getSite(siteId);
    // The browser would answer from its cache.
    const address = CoreUrlUtils.addParamsToUrl(await site.checkAndFixPluginfileURL(url), { time: Date.now() });

    try {
        const { headers } = await CoreWS.performHead(address);
        const timemodified = Date.parse(headers.get('Last-Modified') ?? '') / 1000;

        return timemodified ? { filesize: Number(headers.get('Content-Length')), timemodified } : {};
    } catch (error) {
        return error instanceof HttpErrorResponse && error.status === 404 ? undefined : {};
    }
}
