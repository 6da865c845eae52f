import { makeSingleton } from '@core/singletons/singletons';

/** What a frame shows, and what its pages ask for. */
export interface FramedPage {
    /** Address of the page's file. */
    url: string;

    /** Address of a folder around it, whose files the page can use. Without one it has nothing but itself. */
    folder?: string;

    /** A page has loaded: the first one, or one that the user went to from there. */
    onLoad?(): void;

    /** A link or a script of the page leads out of the folder. */
    onOpen?(url: string, target: string): void;
}

/**
 * Shows HTML files of the device in frames. Others have written them, so they run apart from the app: they reach neither its
 * page nor its storage nor its requests.
 */
export abstract class CoreFolderFrames {
    /** Resolves when the first page has loaded. Rejects when it can't be shown. */
    abstract show(frame: HTMLIFrameElement, page: FramedPage): Promise<void>;
}

export const FolderFrames = makeSingleton(CoreFolderFrames);
