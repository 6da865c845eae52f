/*
 * Connects H5P packages with the download of files. A package is first judged downloadable or not,
 * then exchanged for the copy that the site has checked, and unpacked after the download; when the
 * file is deleted, its unpacked content goes too. The H5P service is imported inside the methods
 * that need it, so that registering the handler does not load it.
 */
import { Injectable } from '@angular/core';
import type { FileEntry } from '@core/native/file-system';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFileHelper } from '@core/services/file-helper';
import type { FilepoolOnProgress } from '@core/services/filepool/downloads';
import type { PluginFileDownloadableResult, PluginFileHandler } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreUrlUtils } from '@core/services/utils/url';
import { H5P_PLAYER_PATH } from '@core/site-protocol/h5p';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';

/** Has the copies of packages downloaded that the site has checked, and unpacks them. */
@Injectable({ providedIn: 'root' })
export class CoreH5PPluginFileHandlerService implements PluginFileHandler {
    readonly name = 'CoreH5PPluginFileHandler';
    readonly component = 'core_h5p';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    shouldHandleFile(file: RemoteFileInfo): boolean {
        return CoreMimetypeUtils.guessExtensionFromUrl(CoreFileHelper.getFileUrl(file)) === 'h5p';
    }

    async isFileDownloadable(file: RemoteFileInfo, siteId?: string): Promise<PluginFileDownloadableResult> {
        const [{ CoreH5P }, site] = await Promise.all([import('../h5p'), CoreSites.getSite(siteId)]);
        const isChecked = CoreH5P.isCheckedPackage(CoreFileHelper.getFileUrl(file), site);

        // Both are needed: the site lets packages be kept on the device, and there is a checked
        // copy to fetch, either this very file or one that the site can be asked for.
        return CoreH5P.canDownloadInSite(site) && (isChecked || CoreH5P.canGetTrustedH5PFileInSite(site))
            ? { downloadable: true }
            : { downloadable: false, reason: Translate.instant('core.h5p.offlinedisabled') };
    }

    async getDownloadableFile(file: RemoteFileInfo, siteId?: string): Promise<RemoteFileInfo> {
        const [{ CoreH5P }, site] = await Promise.all([import('../h5p'), CoreSites.getSite(siteId)]);
        const url = CoreFileHelper.getFileUrl(file);

        return CoreH5P.isCheckedPackage(url, site) ? file : CoreH5P.getTrustedH5PFile(url, undefined, false, siteId);
    }

    async getFileSize(file: RemoteFileInfo): Promise<number | undefined> {
        return file.filesize;
    }

    /** The packages that play inside of a text. */
    getDownloadableFilesFromHTML(container: HTMLElement): string[] {
        // Takes the package's address from the "url" parameter of each player frame. Frames that
        // show something else, or lack the parameter, drop out; a package that is shown twice is
        // listed twice.
        return Array.from(container.querySelectorAll<HTMLIFrameElement>('iframe.h5p-iframe'), frame => frame.src)
            .filter(src => src.includes(H5P_PLAYER_PATH))
            .map(src => CoreUrlUtils.extractUrlParams(src).url)
            .filter(url => !!url);
    }

    async treatDownloadedFile(
        fileUrl: string,
        file: FileEntry,
        siteId = CoreSites.getCurrentSiteId(),
        onProgress?: FilepoolOnProgress,
    ): Promise<void> {
        const [{ CoreH5P }, site] = await Promise.all([import('../h5p'), CoreSites.getSite(siteId)]);

        // A parameter can hide the extension until the download is over, so other packages get here too.
        if (CoreH5P.isCheckedPackage(fileUrl, site)) {
            // Awaited, so that a package that can't be unpacked fails for the caller too.
            await CoreH5P.saveH5P(fileUrl, file, siteId, onProgress);
        }
    }

    async fileDeleted(_fileUrl: string, path: string, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const { CoreH5P } = await import('../h5p');

        // The path is enough, since the content's folder is named after the file.
        await CoreH5P.deleteContent(path, siteId);
    }
}

export const CoreH5PPluginFileHandler = makeSingleton(CoreH5PPluginFileHandlerService);
