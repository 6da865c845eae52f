import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreConstants } from '@core/constants';
import type { FileEntry } from '@core/native/file-system';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { CoreConfig } from './config';
import { CoreFile } from './file';
import { CoreFilepool } from './filepool';
import type { FilepoolOnProgress } from './filepool/downloads';
import { getFileUrl } from './file/remote-file';
import { CoreNetwork } from './network';
import { CoreSites } from './sites';
import { CoreDomUtils } from './utils/dom';
import { CoreMimetypeUtils } from './utils/mimetype';
import { CoreUrlUtils } from './utils/url';
import { CoreUtils, type OpenFileOptions } from './utils/utils';
import { CoreWS } from './ws';

/** The site's description of a file. Every source gives what it has. */
export interface RemoteFileInfo {
    fileurl?: string;

    /** The address in records that have no `fileurl`. */
    url?: string;
    filename?: string;

    /** Folder inside the file's area, beginning and ending with "/". */
    filepath?: string;
    filesize?: number;

    /** Seconds. */
    timemodified?: number;
    mimetype?: string;
    isexternalfile?: boolean;
    repositorytype?: string;
}

/** What a form's list of files holds: files of the device, and records of files that the site has. */
export type FileItem = FileEntry | RemoteFileInfo;

/** Makes the browser's address differ from the one that a download uses: iOS hands a shared one few bytes. */
const EMBEDDED_MARKER = '#orvelamobile-embedded';

const WARNING_DISABLED_KEY = 'CoreFileUnsupportedWarningDisabled-';

/** Opens the site's files, downloading them first where that is needed. */
@Injectable({ providedIn: 'root' })
export class CoreFileHelperProvider {
    getFileUrl(file: RemoteFileInfo): string {
        return getFileUrl(file);
    }

    getFileTimemodified(file: RemoteFileInfo): number {
        return file.timemodified ?? 0;
    }

    /** Whether there is a copy on the device, current or not. */
    isStateDownloaded(state: string): boolean {
        return state === CoreConstants.DOWNLOADED || state === CoreConstants.OUTDATED;
    }

    /** Opens a file of the site in another app or in the browser. */
    async downloadAndOpenFile(
        file: RemoteFileInfo,
        component: string | undefined,
        componentId?: string | number,
        state?: string,
        onProgress?: FilepoolOnProgress,
        siteId = CoreSites.getCurrentSiteId(),
        options: OpenFileOptions = {},
    ): Promise<void> {
        const fileUrl = this.getFileUrl(file);
        const timemodified = this.getFileTimemodified(file);

        if (!this.isOpenableInApp(file)) {
            await this.showConfirmOpenUnsupportedFile(false, file);
        }

        let url = await this.downloadFileIfNeeded(
            file,
            fileUrl,
            component,
            componentId,
            timemodified,
            state,
            onProgress,
            siteId,
            options,
        );
        if (!url) {
            return;
        }

        if (!CoreUrlUtils.isLocalFileUrl(url)) {
            try {
                return await CoreUtils.openOnlineFile(url + EMBEDDED_MARKER);
            } catch (error) {
                if (!CoreFile.isAvailable()) {
                    throw error;
                }
            }

            const currentState = state ?? (await CoreFilepool.getFileStateByUrl(siteId, fileUrl, timemodified));
            if (currentState === CoreConstants.DOWNLOADING) {
                throw new CoreError(Translate.instant('core.erroropenfiledownloading'));
            }

            url =
                currentState === CoreConstants.NOT_DOWNLOADED
                    ? await this.downloadFile(fileUrl, component, componentId, timemodified, onProgress, file, siteId)
                    : await CoreFilepool.getInternalUrlByUrl(siteId, fileUrl);
        }

        await CoreUtils.openFile(url, options);
    }

    /** Resolves with the address to open: the copy's where the file must be on the device, else the site's. */
    async downloadFileIfNeeded(
        file: RemoteFileInfo,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        state?: string,
        onProgress?: FilepoolOnProgress,
        siteId = CoreSites.getCurrentSiteId(),
        options: OpenFileOptions = {},
    ): Promise<string | undefined> {
        const site = await CoreSites.getSite(siteId);
        const onlineUrl = await site.checkAndFixPluginfileURL(fileUrl);

        if (!CoreFile.isAvailable()) {
            return onlineUrl;
        }

        onProgress?.({ calculating: true });
        const currentState = state ?? (await CoreFilepool.getFileStateByUrl(siteId, fileUrl, timemodified));

        const isOnline = CoreNetwork.isOnline();

        if (currentState === CoreConstants.DOWNLOADED || !isOnline || site.isSilent()) {
            // An older copy serves, also while its update waits for the connection.
            const copy = await ignoreErrors(CoreFilepool.getInternalUrlByUrl(siteId, fileUrl));
            if (copy) {
                return copy;
            }
            if (!isOnline) {
                throw new CoreNetworkError();
            }
        }
        if (currentState === CoreConstants.NOT_DOWNLOADABLE) {
            return onlineUrl;
        }

        const mustDownload = await CoreFilepool.shouldDownloadFileBeforeOpen(onlineUrl, file.filesize ?? -1, options);
        const download = () =>
            this.downloadFile(fileUrl, component, componentId, timemodified, onProgress, file, siteId);

        if (mustDownload) {
            return download();
        }

        // It plays from the site; on Wi-Fi a copy for later costs nothing.
        if (CoreNetwork.isWifi() && currentState !== CoreConstants.DOWNLOADING) {
            download().catch(() => undefined);
        }

        return onlineUrl;
    }

    /** Resolves with the copy's local address; an older copy serves when the download fails. */
    async downloadFile(
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        onProgress?: FilepoolOnProgress,
        file?: RemoteFileInfo,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<string> {
        const site = await CoreSites.getSite(siteId);
        if (!site.canDownloadFiles()) {
            throw new CoreError(Translate.instant('core.cannotdownloadfiles'));
        }

        try {
            return await CoreFilepool.downloadUrl(
                siteId,
                fileUrl,
                false,
                component,
                componentId,
                timemodified,
                onProgress,
                undefined,
                file,
            );
        } catch (error) {
            const state = await CoreFilepool.getFileStateByUrl(siteId, fileUrl, timemodified);
            if (!this.isStateDownloaded(state)) {
                throw error;
            }

            return CoreFilepool.getInternalUrlByUrl(siteId, fileUrl);
        }
    }

    /** Files that live in another service open there, and so do Android's own packages. */
    shouldOpenInBrowser(file: RemoteFileInfo): boolean {
        const { mimetype, isexternalfile, repositorytype, filename = '' } = file;
        if (!mimetype) {
            return false;
        }

        if (!isexternalfile) {
            return (
                mimetype === 'application/vnd.android.package-archive' ||
                CoreMimetypeUtils.getFileExtension(filename) === 'apk'
            );
        }

        if (mimetype.includes('application/vnd.google-apps.')) {
            return true;
        }

        return (
            repositorytype === 'onedrive' &&
            (mimetype.includes('application/vnd.openxmlformats-officedocument') ||
                mimetype === 'text/plain' ||
                mimetype === 'document/unknown')
        );
    }

    async getTotalFilesSize(files: (FileEntry | RemoteFileInfo)[]): Promise<number> {
        let total = 0;
        for (const file of files) {
            total += await this.getFileSize(file);
        }

        return total;
    }

    async getFileSize(file: FileEntry | RemoteFileInfo): Promise<number> {
        if ('filesize' in file && typeof file.filesize === 'number') {
            return file.filesize;
        }

        if ('filename' in file) {
            const url = this.getFileUrl(file);
            const siteId = CoreSites.getCurrentSiteId();

            try {
                return await CoreFile.getFileSize(await CoreFilepool.getFilePathByUrl(siteId, url));
            } catch {
                // Usually it is not downloaded, but the site knows.
            }

            // Without the user's key it would tell the size of its refusal.
            const fixedUrl = (await CoreSites.getCurrentSite()?.checkAndFixPluginfileURL(url)) ?? url;
            const size = await CoreWS.getRemoteFileSize(fixedUrl);
            if (size === -1) {
                throw new CoreError(`Couldn't determine file size: ${url}`);
            }

            return size;
        }

        if ('name' in file) {
            return (await CoreFile.getFileObjectFromFileEntry(file)).size;
        }

        throw new CoreError("Couldn't determine file size");
    }

    isOpenableInApp(file: { filename?: string; name?: string }): boolean {
        const extension = getNameExtension(file);

        return !extension || !this.isFileTypeExcludedInApp(extension);
    }

    /** Asks before opening a type that the site keeps out of the app, unless the user wants no more questions. */
    async showConfirmOpenUnsupportedFile(
        onlyDownload = false,
        file: { filename?: string; name?: string } = {},
    ): Promise<void> {
        const settingKey = WARNING_DISABLED_KEY + (getNameExtension(file) || 'unknown');
        if (await CoreConfig.get(settingKey, 0)) {
            return;
        }

        try {
            const isDisabled = await CoreDomUtils.showPrompt(
                Translate.instant(`core.cannotopeninapp${onlyDownload ? 'download' : ''}`),
                undefined,
                Translate.instant('core.dontshowagain'),
                'checkbox',
                { okText: Translate.instant(onlyDownload ? 'core.downloadfile' : 'core.openfile') },
                { cssClass: 'core-modal-force-on-top' },
            );

            if (isDisabled) {
                void CoreConfig.set(settingKey, 1);
            }
        } catch {
            throw new CoreCanceledError('');
        }
    }

    isFileTypeExcludedInApp(extension: string): boolean {
        const excluded = CoreSites.getCurrentSite()?.getStoredConfig('tool_mobile_filetypeexclusionlist');

        return !!excluded && excluded.split(',').includes(extension);
    }

    getFilenameFromPath(file: FileEntry | RemoteFileInfo): string | undefined {
        const path = valueIsFileEntry(file) ? file.fullPath : (file as RemoteFileInfo).filepath;

        return path ? path.split('\\').pop()?.split('/').pop() : undefined;
    }

    defaultIsOpenWithPicker(): boolean {
        return CoreUtils.shouldOpenWithDialog();
    }
}

export const CoreFileHelper = makeSingleton(CoreFileHelperProvider);

/** The text after the last dot, as it is written. */
function getNameExtension({ filename, name }: { filename?: string; name?: string }): string {
    const usedName = filename ?? name ?? '';
    const position = usedName.lastIndexOf('.');

    return position < 0 ? '' : usedName.substring(position + 1);
}
