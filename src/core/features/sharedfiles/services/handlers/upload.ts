/*
 * Adds a source to the places where a file can be chosen on iOS. When the user takes it, the
 * helper is loaded, opens a list of the shared files and gives back the address of the chosen one,
 * or rejects when nothing suitable was chosen.
 */
import { Injectable } from '@angular/core';
import type { UploadHandler, UploadHandlerData } from '@core/features/fileuploader/services/fileuploader-delegate';
import { CorePlatform } from '@core/services/platform';
import { makeSingleton } from '@core/singletons/singletons';

/** Offers the files that other apps have shared, wherever a file can be added. */
@Injectable({ providedIn: 'root' })
export class CoreSharedFilesUploadHandlerService implements UploadHandler {
    readonly name = 'CoreSharedFilesUpload';
    readonly priority = 1300;

    async isEnabled(): Promise<boolean> {
        return CorePlatform.isIOS();
    }

    getSupportedMimetypes(mimetypes: string[]): string[] {
        // No type is ruled out beforehand. The types reach pickSharedFile instead, which checks
        // the chosen file against them.
        return mimetypes;
    }

    getData(): UploadHandlerData {
        return {
            title: 'core.sharedfiles.sharedfiles',
            class: 'core-sharedfiles-fileuploader-handler',
            icon: 'folder',
            action: async (_maxSize, _upload, _allowOffline, mimetypes) => {
                // Imported on use, so that registering this handler doesn't need the helper.
                const { CoreSharedFilesHelper } = await import('../sharedfiles-helper');

                return CoreSharedFilesHelper.pickSharedFile(mimetypes);
            },
        };
    }
}

export const CoreSharedFilesUploadHandler = makeSingleton(CoreSharedFilesUploadHandlerService);
