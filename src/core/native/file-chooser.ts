import { makeSingleton } from '@core/singletons/singletons';

export interface ChosenFile {
    /** "File" where the device can't tell. */
    name: string;
    uri: string;
    mediaType?: string;
}

/** The phone's own dialog for choosing a file. Pages of a browser use a file field. */
export abstract class CoreFileChooser {
    /**
     * Resolves with nothing when the user closes the dialog.
     *
     * @param accept MIME types, separated by commas.
     */
    abstract getFile(accept?: string): Promise<ChosenFile | undefined>;
}

export const FileChooser = makeSingleton(CoreFileChooser);
