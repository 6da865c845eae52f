import type { CapturedMedia } from '@core/native/media-capture';
import { CoreFile } from '@core/services/file';
import { CorePlatform } from '@core/services/platform';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTimeUtils } from '@core/services/utils/time';
import type { UploadOptions } from '../fileuploader';

export function getFileUploadOptions(
    name: string,
    mimetype?: string,
    deleteAfterUpload = false,
    fileArea?: string,
    itemId = 0,
): UploadOptions {
    return { fileName: name, mimeType: mimetype || getTypeOfName(name), deleteAfterUpload, itemId, fileArea };
}

/** Only what the app has made itself is deleted after its upload: the album's pictures are the user's own. */
export function getCameraUploadOptions(uri: string, isFromAlbum: boolean): UploadOptions {
    const mimeType = CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.guessExtensionFromUrl(uri));
    const { name } = CoreFile.getFileAndDirectoryFromPath(uri);
    // iOS calls many pictures the same.
    const isNameRepeated = CorePlatform.isIOS() && ['image/jpeg', 'image/png'].includes(mimeType ?? '');
    let fileName = isNameRepeated ? addTime(name) : name;

    if (isFromAlbum && CorePlatform.isAndroid()) {
        fileName = fileName.replace(/(\.[^.]*)\?[^.]*$/, '$1');
    }

    return { fileName, mimeType, deleteAfterUpload: !isFromAlbum || CoreFile.isFileInAppFolder(uri) };
}

export function getMediaUploadOptions({ name, type }: CapturedMedia): UploadOptions {
    return {
        fileName: /_\d{14}(\..*)?$/.test(name) ? name : addTime(name),
        mimeType: type || getTypeOfName(name),
        deleteAfterUpload: true,
    };
}

function addTime(name: string): string {
    const [base, ...extensions] = name.split('.');

    return [`${base}_${CoreTimeUtils.readableTimestamp()}`, ...extensions].join('.');
}

function getTypeOfName(name: string): string | undefined {
    return CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.getFileExtension(name));
}
