import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import type { CoreSite } from '@core/classes/site/site';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { ignoreErrors } from '@core/utils/promises';

/** Lets the user choose a picture of the device. Rejects with a `CoreCanceledError` when there is none. */
export function choosePicture(): Promise<File> {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = CoreMimetypeUtils.getGroupMimeInfo('image', 'mimetypes').join(',');

    return new Promise((resolve, reject) => {
        input.onchange = () => (input.files?.length ? resolve(input.files[0]) : reject(new CoreCanceledError()));
        input.oncancel = () => reject(new CoreCanceledError());
        input.click();
    });
}

/** Puts the picture into a new draft area, and gives the area's id. */
export async function uploadPicture(site: CoreSite, picture: File): Promise<number> {
    const entry = await CoreFile.writeFile(`${CoreFileProvider.TMPFOLDER}/picture-${crypto.randomUUID()}`, picture);

    try {
        const { itemid } = await site.uploadFile(entry.toURL(), { fileName: picture.name, mimeType: picture.type });

        return itemid;
    } finally {
        void ignoreErrors(CoreFile.removeFileByFileEntry(entry));
    }
}
