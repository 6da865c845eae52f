import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { type CapturedMedia, type CaptureOptions, MediaCapture } from '@core/native/media-capture';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import type { WSUploadOptions, WSUploadResult } from '@core/services/ws/types';
import { CoreModals } from '@core/services/modals';
import { CorePlatform } from '@core/services/platform';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import * as drafts from './fileuploader/draft-areas';
import { type FiletypeList, isInvalidMimetype, prepareFiletypeList } from './fileuploader/file-types';
import { belongsToForm } from './fileuploader/form-files';
import { getCameraUploadOptions, getFileUploadOptions, getMediaUploadOptions } from './fileuploader/names';
import * as offline from './fileuploader/offline-files';

export type { FiletypeList };

/** How a file of the device is sent. */
export interface UploadOptions extends WSUploadOptions {
    /** Deletes the device's file once the site has it. */
    deleteAfterUpload?: boolean;
}

/** For who shows how far an upload is, or lets people cancel it. */
export interface UploadWatch {
    /** @param part Of the whole list: 1 when it has arrived. */
    onProgress?(part: number): void;
    signal?: AbortSignal;
}

/** The site's record of a file that it got. Its `itemid` is the draft area that a form sends with its data. */
export type DraftUploadResult = WSUploadResult;

export interface DraftFileReference {
    filepath: string;
    filename: string;
}

/** What an item that waits to be sent keeps of its files. It is stored as JSON. */
export interface OfflineFilesSummary {
    /** Files that the site has already. Their sizes and times tell them from newer ones at the same address. */
    online: { filename: string; fileurl: string; filesize?: number; timemodified?: number }[];

    /** How many files lie in the item's folder on the device. */
    offline: number;
}

/**
 * Files of forms, on their way to the site.
 *
 * Online a form sends its files into a draft area (`uploadOrReuploadFiles`), and the area's id with its data. An item that has to
 * wait keeps them in a folder of its own (`storeFilesToUpload`), below `CoreFile.getUnsentFolder`. Its form finds them there with
 * `getStoredFilesFromOfflineFilesObject`, and its sync sends them with `uploadStoredFiles`.
 */
@Injectable({ providedIn: 'root' })
export class CoreFileUploaderProvider {
    /** Bytes from which on people are asked before an upload. */
    static readonly LIMITED_SIZE_WARNING = 1024 * 1024;
    static readonly WIFI_SIZE_WARNING = 10 * 1024 * 1024;

    // They tell when the user begins to take a picture, or to record something, and when that is over.
    readonly onGetPicture = new Subject<boolean>();
    readonly onAudioCapture = new Subject<boolean>();
    readonly onVideoCapture = new Subject<boolean>();

    // Draft areas of the site. A new one is made where no id is given, or 0.

    uploadFile(
        uri: string,
        options: UploadOptions = {},
        onProgress?: (event: ProgressEvent) => void,
        siteId?: string,
    ): Promise<DraftUploadResult> {
        return drafts.uploadFile(uri, options, onProgress, siteId);
    }

    /** Adds the device's files of a list to a draft area that holds the others already. */
    uploadFiles(itemId: number, files: readonly FileItem[], siteId?: string): Promise<void> {
        return drafts.uploadFiles(itemId, files, siteId);
    }

    /** Puts a file into a draft area, also one that the site has elsewhere. Resolves with the area's id. */
    uploadOrReuploadFile(
        file: FileItem,
        itemId?: number,
        component?: string,
        componentId?: string | number,
        siteId?: string,
    ): Promise<number> {
        return drafts.uploadOrReuploadFile(file, itemId, component, componentId, siteId);
    }

    /**
     * Puts a whole list into a draft area of its own, and resolves with the area's id: 1 for an empty list. After a failure,
     * call it again with the same files: what has arrived isn't sent twice, also after the app was closed.
     */
    uploadOrReuploadFiles(
        files: readonly FileItem[],
        component?: string,
        componentId?: string | number,
        siteId?: string,
        watch?: UploadWatch,
    ): Promise<number> {
        return drafts.uploadOrReuploadFiles(files, component, componentId, siteId, watch);
    }

    /** The site's files that the user has taken out of a list. */
    getFilesToDelete(
        originalFiles: readonly RemoteFileInfo[],
        currentFiles?: readonly FileItem[],
    ): DraftFileReference[] {
        return drafts.getFilesToDelete(originalFiles, currentFiles);
    }

    deleteDraftFiles(draftId: number, files: DraftFileReference[], siteId?: string): Promise<unknown> {
        return drafts.deleteDraftFiles(draftId, files, siteId);
    }

    canDeleteDraftFiles(siteId?: string): Promise<boolean> {
        return drafts.canDeleteDraftFiles(siteId);
    }

    canDeleteDraftFilesInSite(site: CoreSite): boolean {
        return drafts.canDeleteDraftFilesInSite(site);
    }

    // Files of items that wait to be sent.

    /** Copies a form's files into the folder of its item, and removes from there what is no longer in the list. */
    storeFilesToUpload(folderPath: string, files: readonly FileItem[]): Promise<OfflineFilesSummary> {
        return offline.storeFilesToUpload(folderPath, files);
    }

    /** In the order in which they were stored. Rejects when there is no such folder. */
    getStoredFiles(folderPath: string): Promise<FileEntry[]> {
        return offline.getStoredFiles(folderPath);
    }

    /** The list that was stored, as far as the device still has it. */
    getStoredFilesFromOfflineFilesObject(filesObject: OfflineFilesSummary, folderPath: string): Promise<FileItem[]> {
        return offline.getStoredFilesFromOfflineFilesObject(filesObject, folderPath);
    }

    /**
     * Like `uploadOrReuploadFiles`, for the list that was stored. Rejects with a `CoreOutdatedWorkError` when a file can't be
     * found any more: then the item waits until the user has seen to it.
     *
     * @param folder Below `CoreFile.getUnsentFolder`.
     */
    uploadStoredFiles(
        filesObject: Partial<OfflineFilesSummary>,
        folder: string,
        component: string,
        componentId: string | number,
        siteId: string,
    ): Promise<number> {
        return offline.uploadStoredFiles(filesObject, folder, component, componentId, siteId);
    }

    /** Deletes the copies that were made for a form. For the end of every form, sent or not. */
    clearTmpFiles(files: readonly FileItem[]): void {
        for (const file of files) {
            if (valueIsFileEntry(file) && belongsToForm(file)) {
                void ignoreErrors(CoreFile.removeFileByFileEntry(file));
            }
        }
    }

    /** Whether a form's files have changed, or their order. People replace a file by a better one of the same name. */
    areFileListDifferent(a: readonly FileItem[] = [], b: readonly FileItem[] = []): boolean {
        const getPath = (file: FileItem): string | undefined => (valueIsFileEntry(file) ? file.fullPath : undefined);

        return (
            a.length !== b.length ||
            a.some(
                (file, index) =>
                    CoreFile.getFileName(file) !== CoreFile.getFileName(b[index]) ||
                    getPath(file) !== getPath(b[index]),
            )
        );
    }

    // Recording.

    /** Records inside the app where the web view can do that, or else with the phone's recorder. */
    async captureAudio(): Promise<CapturedMedia[]> {
        this.onAudioCapture.next(true);

        try {
            return CorePlatform.supportsMediaCapture() && CorePlatform.supportsWebAssembly()
                ? [await this.captureAudioInApp()]
                : ((await MediaCapture.captureAudio?.({ limit: 1 })) ?? []);
        } finally {
            this.onAudioCapture.next(false);
        }
    }

    async captureAudioInApp(): Promise<CapturedMedia> {
        const { CoreFileUploaderAudioRecorderComponent } = await import('../components/audio-recorder/audio-recorder');
        const recording = await CoreModals.openSheet(CoreFileUploaderAudioRecorderComponent);
        if (!recording) {
            throw new CoreError('Recording missing from audio capture');
        }

        return recording;
    }

    async captureVideo(options: CaptureOptions): Promise<CapturedMedia[]> {
        this.onVideoCapture.next(true);

        try {
            return await MediaCapture.captureVideo(options);
        } finally {
            this.onVideoCapture.next(false);
        }
    }

    // Names and types.

    getFileUploadOptions(
        _uri: string,
        name: string,
        mimetype?: string,
        deleteAfterUpload?: boolean,
        fileArea?: string,
        itemId?: number,
    ): UploadOptions {
        return getFileUploadOptions(name, mimetype, deleteAfterUpload, fileArea, itemId);
    }

    getCameraUploadOptions(uri: string, isFromAlbum = false): UploadOptions {
        return getCameraUploadOptions(uri, isFromAlbum);
    }

    getMediaUploadOptions(mediaFile: CapturedMedia): UploadOptions {
        return getMediaUploadOptions(mediaFile);
    }

    /** Why a file isn't accepted, as HTML; nothing if it is. */
    isInvalidMimetype(mimetypes?: readonly string[], path?: string, mimetype?: string): string | undefined {
        return isInvalidMimetype(mimetypes, path, mimetype);
    }

    /** Reads an activity's setting of accepted types. Nothing stands for all types. */
    prepareFiletypeList(filetypeList?: string): FiletypeList | undefined {
        return prepareFiletypeList(filetypeList);
    }
}

export const CoreFileUploader = makeSingleton(CoreFileUploaderProvider);
