/*
 * Takes a file from the system's dialog, the camera, a recorder or the page, and either sends it
 * to the site or puts a temporary copy on the device for later. A choice begins in select, which
 * opens a sheet and waits on a promise for the result. The dialog, camera and recorder methods
 * check the type before the size, then the upload flag leads to uploadFile or copyToTmpFolder. A
 * File object is first written to the temporary folder by copyAndUploadFile. The only state kept
 * between calls is filePickerDeferred, which select sets and fileUploaded settles and clears.
 */
import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CAPTURE_ERROR_NO_MEDIA_FILES, type CoreCaptureError } from '@core/classes/errors/captureerror';
import { CoreError } from '@core/classes/errors/error';
import { Camera } from '@core/native/camera';
import { type ChosenFile, FileChooser } from '@core/native/file-chooser';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { type CoreIonLoadingElement, CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreLogger } from '@core/singletons/logger';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import { CorePromisedValue } from '@core/utils/promised-value';
import { ignoreErrors } from '@core/utils/promises';
import { CoreFileUploader, CoreFileUploaderProvider, type DraftUploadResult, type UploadOptions } from './fileuploader';
import type { UploadHandlerResult } from './fileuploader-delegate';

/** What a choice ends with: the site's answer to an upload, or the temporary copy of a file that is sent later. */
type Picked = DraftUploadResult | FileEntry;

interface Progress {
    lengthComputable?: boolean;
    loaded?: number;
    total?: number;
}

/**
 * The ways on which people give files to the app: choosing, recording, questions about the size, progress, another try.
 *
 * Sizes are in bytes, and -1 stands for no limit. Who gives up gets a `CoreCanceledError`, which no screen shows. Copies that a
 * form gets are temporary: `CoreFileUploader.clearTmpFiles` deletes them.
 */
@Injectable({ providedIn: 'root' })
export class CoreFileUploaderHelperProvider {
    protected readonly logger = CoreLogger.getInstance('CoreFileUploaderHelperProvider');

    /** The choice that is under way. */
    protected filePickerDeferred?: CorePromisedValue<Picked>;

    // Choosing.

    /** Has the user choose or make a file, and sends it into a new draft area. */
    selectAndUploadFile(maxSize = -1, title?: string, mimetypes?: readonly string[]): Promise<DraftUploadResult> {
        // The cast rests on upload being true: the methods that finish a choice then return the
        // site's answer, and a FileEntry otherwise. With allowOffline false, select refuses at
        // once while the device is offline.
        return this.select(title, maxSize, true, false, mimetypes) as Promise<DraftUploadResult>;
    }

    /** Has the user choose or make a file that is sent later. Resolves with a temporary copy. */
    selectFile(maxSize = -1, title?: string, mimetypes?: readonly string[], allowOffline = false): Promise<FileEntry> {
        return this.select(title, maxSize, false, allowOffline, mimetypes) as Promise<FileEntry>;
    }

    /** Ends the choice that is under way, and closes its sheet. */
    fileUploaded(result: Picked): void {
        this.filePickerDeferred?.resolve(result);
        this.filePickerDeferred = undefined;
    }

    /** Looks at a file that a choice has only picked, and does with it what the form asked for. */
    async treatChoice(
        { treated, path, result }: UploadHandlerResult,
        maxSize: number,
        upload: boolean,
        allowOffline: boolean,
        mimetypes?: readonly string[],
    ): Promise<Picked> {
        // A handler that did the whole work itself says so with treated, and must then give a
        // result. Otherwise path has to be set, and the checks and the copy are still to be done
        // here.
        if (treated) {
            return result!;
        }

        this.checkType(mimetypes, path);

        return this.uploadFileEntry(await CoreFile.getExternalFile(path!), false, maxSize, upload, allowOffline);
    }

    /** Opens the system's dialog. */
    async chooseAndUploadFile(
        maxSize: number,
        upload?: boolean,
        _allowOffline?: boolean,
        mimetypes?: readonly string[],
    ): Promise<Picked> {
        const chosen = await CoreDomUtils.whileLoading(() => FileChooser.getFile(mimetypes?.join(',')));
        if (!chosen) {
            throw new CoreCanceledError();
        }

        const { uri, mediaType } = chosen;
        // Some devices don't know the name.
        const name = (chosen.name === 'File' && this.getChosenFileNameFromPath(chosen)) || chosen.name;
        // Runs before anything is copied or sent, and on the repaired name, so a file reported
        // just as "File" is judged by the name from its path if there is one.
        this.checkType(mimetypes, name, mediaType);

        // It may be the user's own, and not a copy that was made for the app.
        const options = CoreFileUploader.getFileUploadOptions(uri, name, mediaType, CoreFile.isFileInAppFolder(uri));

        // The user's own file survives both ways: deletion after the upload is asked for only if
        // the file lies in the app's folder, and copyToTmpFolder is told to copy, not to move.
        return upload
            ? this.uploadFile(uri, maxSize || -1, true, options)
            : this.copyToTmpFolder(uri, false, maxSize, undefined, options);
    }

    /**
     * Gets one picture from the album or the camera. The two differ in what happens to the
     * original: an album picture is copied and stays, whereas one from the camera is moved to the
     * temporary folder, and checkMade offers to open it if it is too large.
     */
    async uploadImage(
        fromAlbum: boolean,
        maxSize: number,
        upload?: boolean,
        mimetypes?: readonly string[],
    ): Promise<Picked> {
        const uri = await this.getPicture(fromAlbum);
        this.checkType(mimetypes, uri);
        if (!fromAlbum) {
            await this.checkMade(uri, maxSize);
        }
        const options = CoreFileUploader.getCameraUploadOptions(uri, fromAlbum);

        return upload
            ? this.uploadFile(uri, maxSize || -1, true, options)
            : this.copyToTmpFolder(uri, !fromAlbum, maxSize, 'jpg', options);
    }

    async uploadAudioOrVideo(
        isAudio: boolean,
        maxSize: number,
        upload?: boolean,
        mimetypes?: readonly string[],
    ): Promise<Picked> {
        const capture = isAudio ? CoreFileUploader.captureAudio() : CoreFileUploader.captureVideo({ limit: 1 });
        const [media] = await capture.catch(error =>
            this.treatCaptureError(
                error,
                isAudio ? 'core.fileuploader.errorcapturingaudio' : 'core.fileuploader.errorcapturingvideo',
            ),
        );
        this.checkType(mimetypes, media.fullPath);

        // iOS gives plain paths.
        const isPlain = CorePlatform.isMobile() && !media.fullPath.includes('file://');
        const path = isPlain ? `file://${media.fullPath}` : media.fullPath;
        // Has to come before the file is sent or moved. uploadFile and copyToTmpFolder check the
        // size too, but they would only refuse, without the offer to open the recording.
        await this.checkMade(path, maxSize);
        const options = CoreFileUploader.getMediaUploadOptions(media);

        return upload
            ? this.uploadFile(path, maxSize || -1, true, options)
            : this.copyToTmpFolder(path, true, maxSize, undefined, options);
    }

    // Files at hand.

    /** @param deleteAfter Whether the file goes once it has been treated. */
    async uploadFileEntry(
        fileEntry: FileEntry,
        deleteAfter: boolean,
        maxSize?: number,
        upload?: boolean,
        allowOffline?: boolean,
        name?: string,
    ): Promise<Picked> {
        const file = await CoreFile.getFileObjectFromFileEntry(fileEntry);
        const result = await this.uploadFileObject(file, maxSize, upload, allowOffline, name);

        // Reached only after uploadFileObject has succeeded, so a failed or cancelled upload
        // leaves the file in place. The deletion isn't waited for, and its failure doesn't spoil
        // the result.
        if (deleteAfter) {
            void ignoreErrors(CoreFile.removeFileByFileEntry(fileEntry));
        }

        return result;
    }

    /** For what a file field of the page gives. */
    async uploadChosenFile(
        file: File,
        maxSize?: number,
        upload?: boolean,
        allowOffline?: boolean,
        mimetypes?: readonly string[],
    ): Promise<Picked> {
        this.checkType(mimetypes, file.name, file.type);

        return this.uploadFileObject(file, maxSize, upload, allowOffline);
    }

    /** For a file that the page was given. A `maxSize` of 0 stands for the user's own limit on the site. */
    async uploadFileObject(
        file: File,
        maxSize?: number,
        upload?: boolean,
        allowOffline?: boolean,
        name?: string,
    ): Promise<Picked> {
        const limit = maxSize === 0 ? CoreSites.getCurrentSite()?.getInfo()?.usermaxuploadfilesize || 0 : maxSize;
        // Comes before the copy, so that a file that is too large isn't first read and written in
        // full. The upload that follows goes through uploadGenericFile, which checks no size.
        await this.checkSize(file.size, limit, file.name);

        if (upload) {
            await this.confirmUploadFile(file.size, false, allowOffline);
        }

        return this.copyAndUploadFile(file, upload, name);
    }

    /** Only stored files can be sent, so a copy is made first. */
    async copyAndUploadFile(file: File, upload?: boolean, name = file.name): Promise<Picked> {
        const modal = await CoreDomUtils.showModalLoading('core.fileuploader.readingfile', true);
        let copy: FileEntry;

        try {
            // The stored name can differ from the given one if the folder has such a file already.
            // The site still gets the given name, since the upload below is called with it.
            const freeName = await CoreFile.getUniqueNameInFolder(CoreFileProvider.TMPFOLDER, name);
            copy = await CoreFile.writeFileDataInFile(
                file,
                CorePath.concatenatePaths(CoreFileProvider.TMPFOLDER, freeName),
                progress => this.showProgressModal(modal, 'core.fileuploader.readingfileperc', progress),
            );
        } catch (error) {
            this.logger.error('Error reading file to upload.', error);
            throw error;
        } finally {
            void modal.dismiss();
        }

        // A copy that is sent has no further use, so the last argument has it deleted after the
        // upload. One that isn't sent goes to the caller, who has to see that it is cleared.
        return upload ? this.uploadGenericFile(copy.toURL(), name, file.type, true) : copy;
    }

    /** @param shouldDelete Whether to move the file. */
    async copyToTmpFolder(
        path: string,
        shouldDelete: boolean,
        maxSize?: number,
        defaultExt?: string,
        options?: UploadOptions,
    ): Promise<FileEntry> {
        const name = options?.fileName ?? CoreFile.getFileAndDirectoryFromPath(path).name;

        // The size is checked before anything is moved, so a refusal leaves the original where it
        // was.
        const { size } = await this.readFileObject(path);
        await this.checkSize(size, maxSize, name);

        const freeName = await CoreFile.getUniqueNameInFolder(CoreFileProvider.TMPFOLDER, name, defaultExt);
        const target = CorePath.concatenatePaths(CoreFileProvider.TMPFOLDER, freeName);

        return shouldDelete ? CoreFile.moveExternalFile(path, target) : CoreFile.copyExternalFile(path, target);
    }

    // Sending.

    /** Sends a file of the device while the user waits, who can try again as often as it fails. */
    async uploadFile(
        path: string,
        maxSize: number,
        checkSize: boolean,
        options: UploadOptions,
        siteId?: string,
    ): Promise<DraftUploadResult> {
        // Shows the failure and starts over if the user agrees. The new call repeats everything:
        // it looks at the network again, and with checkSize it reads, checks and confirms the size
        // again. Each try runs inside the one before, so the first caller gets the outcome of the
        // last.
        const retry = async (failure: unknown): Promise<DraftUploadResult> => {
            try {
                await CoreDomUtils.showConfirm(
                    CoreDomUtils.getErrorMessage(failure) ?? '',
                    Translate.instant('core.error'),
                    Translate.instant('core.retry'),
                );
            } catch (error) {
                // showConfirm rejects when the user declines. No upload will delete the file any
                // more, so it is done here, and the caller gets the cancellation even if the
                // deletion fails.
                if (options.deleteAfterUpload) {
                    void ignoreErrors(CoreFile.removeExternalFile(path));
                }
                throw error;
            }

            return this.uploadFile(path, maxSize, checkSize, options, siteId);
        };

        if (!CoreNetwork.isOnline()) {
            return retry(Translate.instant('core.fileuploader.errormustbeonlinetoupload'));
        }

        // If the file can't be read here, the checks are left out and the transfer is tried all
        // the same. Should it fail, the user is offered another try.
        const file = checkSize ? await ignoreErrors(this.readFileObject(path)) : undefined;
        if (file) {
            // Both calls stand outside the try block below, so a file over the limit or a declined
            // question ends the upload at once and doesn't lead to another try.
            await this.checkSize(file.size, maxSize, file.name);
            await this.confirmUploadFile(file.size);
        }

        const modal = await CoreDomUtils.showModalLoading('core.fileuploader.uploading', true);

        try {
            // The await is needed: without it, finally would close the loading message while the
            // file is still being sent, and catch would miss a failed transfer.
            return await CoreFileUploader.uploadFile(
                path,
                options,
                progress => this.showProgressModal(modal, 'core.fileuploader.uploadingperc', progress),
                siteId,
            );
        } catch (error) {
            this.logger.error('Error uploading file.', error);
            // The loading message has to be gone before retry asks its question. The finally block
            // dismisses it once more, but only after the whole retry has ended.
            await modal.dismiss();

            return await retry(error);
        } finally {
            void modal.dismiss();
        }
    }

    /**
     * Sends without a check or a question about the size, so callers do that first, as
     * uploadFileObject and showConfirmAndUploadInSite do.
     */
    uploadGenericFile(
        uri: string,
        name: string,
        mimetype: string | undefined,
        deleteAfterUpload?: boolean,
        siteId?: string,
    ): Promise<DraftUploadResult> {
        const options = CoreFileUploader.getFileUploadOptions(uri, name, mimetype, deleteAfterUpload);

        return this.uploadFile(uri, -1, false, options, siteId);
    }

    async showConfirmAndUploadInSite(
        fileEntry: FileEntry,
        deleteAfterUpload?: boolean,
        siteId?: string,
    ): Promise<void> {
        try {
            const { size, name, type } = await CoreFile.getFileObjectFromFileEntry(fileEntry);
            await this.confirmUploadFile(size);
            await this.uploadGenericFile(fileEntry.toURL(), name, type, deleteAfterUpload, siteId);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.fileuploader.errorreadingfile', true);
            throw error;
        }

        void CoreDomUtils.showToast('core.fileuploader.fileuploaded', true, undefined, 'core-toast-success');
    }

    /** Asks before a large upload. A size of -1 is an unknown one. */
    async confirmUploadFile(
        size: number,
        alwaysConfirm?: boolean,
        allowOffline?: boolean,
        wifiThreshold = CoreFileUploaderProvider.WIFI_SIZE_WARNING,
        limitedThreshold = CoreFileUploaderProvider.LIMITED_SIZE_WARNING,
    ): Promise<void> {
        // There is nothing to warn about in an empty file, so it passes without a question and
        // without a look at the network.
        if (size === 0) {
            return;
        }
        if (!allowOffline && !CoreNetwork.isOnline()) {
            throw new CoreError(Translate.instant('core.fileuploader.errormustbeonlinetoupload'));
        }

        // limitedThreshold counts only where network access is limited. With a wifiThreshold of
        // 100 and a limitedThreshold of 10, a size of 50 asks there and passes elsewhere, while
        // 100 asks everywhere.
        const isLarge = size >= wifiThreshold || (CoreNetwork.isNetworkAccessLimited() && size >= limitedThreshold);

        if (size < 0) {
            await CoreDomUtils.showConfirm(Translate.instant('core.fileuploader.confirmuploadunknownsize'));
        } else if (isLarge) {
            const readableSize = CoreTextUtils.bytesToSize(size, 2);
            await CoreDomUtils.showConfirm(
                Translate.instant('core.fileuploader.confirmuploadfile', { size: readableSize }),
            );
        } else if (alwaysConfirm) {
            await CoreDomUtils.showConfirm(Translate.instant('core.areyousure'));
        }
    }

    // Messages.

    createMaxBytesError(maxSize: number, fileName: string): CoreError {
        const file = CoreTextUtils.escapeHTML(fileName);

        return new CoreError(
            Translate.instant('core.fileuploader.maxbytesfile', {
                $a: { file, size: CoreTextUtils.bytesToSize(maxSize, 2) },
            }),
        );
    }

    /** @param defaultMessage Language key. */
    treatCaptureError(error: CoreCaptureError | undefined, defaultMessage: string): never {
        // Every way out of this method throws. Ending without a recording counts as giving up and
        // isn't logged. Otherwise the error's own message wins over defaultMessage, unless the
        // device has no app to record with.
        if (!error) {
            throw new CoreError('Error capturing media');
        }
        if (error.code === CAPTURE_ERROR_NO_MEDIA_FILES) {
            throw new CoreCanceledError();
        }

        this.logger.error('Error while recording audio/video', error);
        const message = this.isNoAppError(error) ? Translate.instant('core.fileuploader.errornoapp') : error.message;

        throw new CoreError(message || Translate.instant(defaultMessage));
    }

    /**
     * Unlike treatCaptureError, this expects a defaultMessage that is already translated. Some
     * cases return the error and others throw it, so the caller has to throw what it gets, as
     * getPicture does.
     */
    treatImageError(error: unknown, defaultMessage: string): CoreError {
        if (!error || typeof error === 'number') {
            return new CoreError(defaultMessage);
        }
        if (typeof error === 'string') {
            return error.toLowerCase().includes('no image selected') ? new CoreCanceledError() : new CoreError(error);
        }
        if ((error as CoreCaptureError).code === CAPTURE_ERROR_NO_MEDIA_FILES) {
            throw new CoreCanceledError();
        }

        throw error;
    }

    /**
     * Builds a name from the last part of the address. An extension is added only if the name has
     * none and the media type is known: "My%20scan" with a type whose extension is pdf becomes "My
     * scan.pdf". If the address has no last part, the result is undefined and chooseAndUploadFile
     * keeps the name it was given.
     */
    getChosenFileNameFromPath({ uri, mediaType }: Pick<ChosenFile, 'uri' | 'mediaType'>): string | undefined {
        const { name } = CoreFile.getFileAndDirectoryFromPath(uri);
        if (!name) {
            return undefined;
        }

        const extension =
            mediaType && !CoreMimetypeUtils.getFileExtension(name) && CoreMimetypeUtils.getExtension(mediaType);

        return CoreTextUtils.decodeURIComponent(extension ? `${name}.${extension}` : name);
    }

    /** @param key Text with a place for the percentage. */
    showProgressModal(modal: Pick<CoreIonLoadingElement, 'updateText'>, key: string, progress?: Progress): void {
        if (!progress?.lengthComputable || progress.loaded === undefined || !progress.total) {
            return;
        }

        // More than the announced total is cut to 100. For example, 512 of 2048 gives 25 and is
        // passed on as "25.0", and 3000 of 2048 gives 100.
        const percentage = Math.min((progress.loaded / progress.total) * 100, 100);
        if (percentage >= 0) {
            modal.updateText(Translate.instant(key, { $a: formatFloat(percentage.toFixed(1)) }));
        }
    }

    /** Opens the sheet with the ways to get a file. */
    protected async select(
        title: string | undefined,
        maxSize: number,
        upload: boolean,
        allowOffline: boolean,
        mimetypes?: readonly string[],
    ): Promise<Picked> {
        if (!allowOffline && !CoreNetwork.isOnline()) {
            throw new CoreError(Translate.instant('core.fileuploader.errormustbeonlinetoupload'));
        }

        const { CoreFileUploaderChoicesComponent } = await import('../components/choices/choices');
        // The local constant ties the code below to this choice, even after fileUploaded has
        // cleared the field or another choice has replaced it.
        const picked = (this.filePickerDeferred = new CorePromisedValue<Picked>());

        // Not awaited, since the result arrives through picked. The rejection makes closing the
        // sheet without a result count as giving up, so the caller doesn't wait forever.
        void CoreDomUtils.openModal({
            component: CoreFileUploaderChoicesComponent,
            componentProps: { title, maxSize, upload, allowOffline, mimetypes, end: picked },
            cssClass: 'core-modal-bottom',
        }).then(() => picked.reject(new CoreCanceledError()));

        return picked;
    }

    private async getPicture(fromAlbum: boolean): Promise<string> {
        // Listeners hear of the start and the end. The end is told in finally, so a cancelled or
        // failed picture doesn't leave them at true.
        CoreFileUploader.onGetPicture.next(true);

        try {
            return await Camera.getPicture({ source: fromAlbum ? 'album' : 'camera' });
        } catch (error) {
            const key = fromAlbum
                ? 'core.fileuploader.errorgettingimagealbum'
                : 'core.fileuploader.errorcapturingimage';

            throw this.treatImageError(error, Translate.instant(key));
        } finally {
            CoreFileUploader.onGetPicture.next(false);
        }
    }

    private async readFileObject(path: string): Promise<File> {
        return CoreFile.getFileObjectFromFileEntry(await CoreFile.getExternalFile(path));
    }

    /**
     * isInvalidMimetype returns the message of a refusal, or nothing if the file is accepted, so
     * its text becomes the error as it stands.
     */
    private checkType(mimetypes?: readonly string[], path?: string, mimetype?: string): void {
        const message = CoreFileUploader.isInvalidMimetype(mimetypes, path, mimetype);
        if (message) {
            throw new CoreError(message);
        }
    }

    /** What was just made is nowhere else. Who made too much for the form can open it, to keep it. */
    private async checkMade(path: string, maxSize: number): Promise<void> {
        const entry = await CoreFile.getExternalFile(path);
        const { size } = await CoreFile.getFileObjectFromFileEntry(entry);
        // Exactly maxSize is still accepted: with 1000, a recording of 1000 bytes passes and one
        // of 1001 leads to the question below.
        if (maxSize <= 0 || size <= maxSize) {
            return;
        }

        const { message } = this.createMaxBytesError(maxSize, entry.name);
        // Declining makes showConfirm reject, and agreeing opens the file and then throws a
        // cancellation. Neither way gives the form a file over its limit.
        await CoreDomUtils.showConfirm(message, undefined, Translate.instant('core.openfile'));
        await CoreUtils.openFile(entry.toURL());

        throw new CoreCanceledError();
    }

    /** An empty file may be meant, but mostly it is one that was never saved or downloaded. */
    private async checkSize(size: number, maxSize: number | undefined, name: string): Promise<void> {
        if (!size) {
            const file = CoreTextUtils.escapeHTML(name);
            await CoreDomUtils.showConfirm(Translate.instant('core.fileuploader.confirmemptyfile', { $a: file }));
        }
        if (isLimit(maxSize) && size > maxSize) {
            throw this.createMaxBytesError(maxSize, name);
        }
    }

    /** Whether the device has nothing that could record. */
    private isNoAppError({ code }: CoreCaptureError): boolean {
        return code === CAPTURE_NOT_SUPPORTED;
    }
}

export const CoreFileUploaderHelper = makeSingleton(CoreFileUploaderHelperProvider);

/** Code of capture errors on devices without an app for it. */
const CAPTURE_NOT_SUPPORTED = 20;

/**
 * Being a type predicate, it lets checkSize compare maxSize as a number after the call. Both
 * undefined and -1 mean that there is no limit.
 */
function isLimit(maxSize?: number): maxSize is number {
    return maxSize !== undefined && maxSize !== -1;
}
