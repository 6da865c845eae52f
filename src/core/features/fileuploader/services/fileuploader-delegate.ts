import { Injectable } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import type { FileEntry } from '@core/native/file-system';
import { makeSingleton } from '@core/singletons/singletons';
import type { DraftUploadResult } from './fileuploader';

/** One way to get a file for a form, such as the camera. */
export interface UploadHandler extends DelegateHandler {
    /** The highest comes first. */
    priority: number;

    /** Those of the accepted types that it can deliver. */
    getSupportedMimetypes(mimetypes: readonly string[]): string[];
    getData(): UploadHandlerData;
}

export interface UploadHandlerData {
    /** Language key. */
    title: string;
    class?: string;
    icon: string;

    /**
     * Has the user choose or make a file.
     *
     * @param maxSize Bytes. -1 for no limit.
     * @param upload Whether to send the file, and not only to hand it over.
     * @param allowOffline Whether it may run without a connection.
     * @param mimetypes Accepted types. All of them without it.
     */
    action(
        maxSize: number,
        upload: boolean,
        allowOffline: boolean,
        mimetypes?: readonly string[],
    ): Promise<UploadHandlerResult>;

    /**
     * In a browser, where only a page's own field opens the file dialog: the sheet shows such a field in place of calling
     * `action`, and gives the chosen file to this.
     */
    treatFile?(
        file: File,
        maxSize: number,
        upload: boolean,
        allowOffline: boolean,
        mimetypes?: readonly string[],
    ): Promise<UploadHandlerResult>;
}

export interface UploadHandlerResult {
    /** False when the file was only chosen: its type and size are still to be looked at, and the rest to be done. */
    treated: boolean;

    /** Path or address of the chosen file, when it isn't treated. */
    path?: string;

    /** When it is treated: what the site answered to the upload, or the temporary copy. */
    result?: DraftUploadResult | FileEntry;
}

@Injectable({ providedIn: 'root' })
export class CoreFileUploaderDelegateService extends CoreDelegate<UploadHandler> {
    constructor() {
        super('CoreFileUploaderDelegate');
    }

    /** The ways to get a file of one of these types, the best first. */
    getHandlers(mimetypes: readonly string[] = []): UploadHandler[] {
        return Object.values(this.enabledHandlers)
            .filter(handler => !mimetypes.length || handler.getSupportedMimetypes(mimetypes).length > 0)
            .sort((a, b) => b.priority - a.priority);
    }
}

export const CoreFileUploaderDelegate = makeSingleton(CoreFileUploaderDelegateService);
