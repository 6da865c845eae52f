/*
 * Turns a file into text, a data URL, a binary string, a buffer or parsed JSON, depending on the
 * format asked for. Stored files go through the native file system by folder and path, while
 * picked ones go through the browser's FileReader, wrapped in a promise. Both ways read JSON as
 * text first and treat a parsed null as failure.
 */
import { CoreError } from '@core/classes/errors/error';
import { FileSystem } from '@core/native/file-system';
import { CoreTextUtils } from '@core/services/utils/text';

/** How the content of a file is given. */
export enum FileReadFormat {
    FORMATTEXT = 0,
    FORMATDATAURL = 1,
    /** One character per byte. */
    FORMATBINARYSTRING = 2,
    FORMATARRAYBUFFER = 3,
    FORMATJSON = 4,
}

/**
 * Milliseconds.
 */
const START_TIMEOUT = 3000;

/** Reads a stored file; the path is relative to the folder's address. */
export async function readStoredFile(folder: string, path: string, format: FileReadFormat): Promise<unknown> {
    switch (format) {
        case FileReadFormat.FORMATDATAURL:
            return FileSystem.readAsDataURL(folder, path);
        case FileReadFormat.FORMATBINARYSTRING:
            return FileSystem.readAsBinaryString(folder, path);
        case FileReadFormat.FORMATARRAYBUFFER:
            return FileSystem.readAsArrayBuffer(folder, path);
        case FileReadFormat.FORMATJSON: {
            const value = CoreTextUtils.parseJSON<unknown>(await FileSystem.readAsText(folder, path), null);
            if (value === null) {
                throw new CoreError(`Error parsing JSON file: ${path}`);
            }

            return value;
        }
        default:
            return FileSystem.readAsText(folder, path);
    }
}

/** Reads a file that the user picked. */
export function readFileObject(file: Blob, format: FileReadFormat): Promise<unknown> {
    return new Promise((resolve, reject) => {
        const reader = new FileReader();
        let hasStarted = false;

        reader.onloadstart = () => {
            hasStarted = true;
        };
        // Fires after success and failure alike, so the result decides which it was. The test is
        // for null, not for falsy values, because an empty file read as text gives "" and must
        // resolve.
        reader.onloadend = () => {
            if (reader.result === null || reader.result === undefined) {
                reject(reader.error ?? { code: null, message: 'READER_ONLOADEND_ERR' });
            } else if (format !== FileReadFormat.FORMATJSON) {
                resolve(reader.result);
            } else {
                const value = CoreTextUtils.parseJSON<unknown>(reader.result as string, null);
                if (value === null) {
                    reject('Error parsing JSON file.');
                } else {
                    resolve(value);
                }
            }
        };

        // Some devices never begin to read a file that lives in a cloud folder.
        setTimeout(() => !hasStarted && reject('Upload cannot start.'), START_TIMEOUT);

        // Reading begins only after the handlers are set. JSON takes the default branch and is
        // parsed in onloadend.
        switch (format) {
            case FileReadFormat.FORMATDATAURL:
                return reader.readAsDataURL(file);
            case FileReadFormat.FORMATBINARYSTRING:
                return reader.readAsBinaryString(file);
            case FileReadFormat.FORMATARRAYBUFFER:
                return reader.readAsArrayBuffer(file);
            default:
                return reader.readAsText(file);
        }
    });
}
