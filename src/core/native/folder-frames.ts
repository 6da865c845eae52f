import { makeSingleton } from '@core/singletons/singletons';

/** What a frame shows, and what its pages ask for. */
export interface FramedPage {
    /** Address of the page's file. */
    url: string;

    /** Address of a folder around it, whose files the page can use. Without one it has nothing but itself. */
    folder?: string;

    /**
     * Names what the pages keep in databases and caches of the browser: pages with another name never find it. Unless given, the
     * folder.
     */
    storage?: string;

    /** What the pages kept when they were shown before. Asked for once nothing that they saved is on its way any more. */
    readValues?(): Promise<StoredValue[]>;

    /**
     * What stands in the place of a frame of the network while there is no connection, the button that opens its page in the app
     * instead, and what closes a window of the pages.
     */
    texts?: { offline: string; open: string; close: string };

    /** Runs beside the pages, and is there before the first. */
    program?: RunningProgram;

    /** Comes with all that is saved, also when it is found after the next start. */
    owner?: string;

    /** A page has loaded: the first one, or one that the user went to from there. Its address begins at the folder. */
    onLoad?(path: string): void;

    /** After a tap, a link or a script of the page leads out of the folder. */
    onOpen?(url: string, target: string): void;

    /** Whether the app itself can show what an address of the network leads to. */
    canOpen?(url: string): Promise<boolean>;

    /**
     * The pages are being closed, because those of another screen are about to be shown: packages never run at the same time when
     * their reader can't see both. What they save is kept.
     */
    onReplaced?(): void;

    /** The program or a page of the folder has something to say. What others show inside of such a page is never heard. */
    onMessage?(message: unknown): void;
}

/** A text in the `localStorage` or `sessionStorage` of pages, or one of their cookies. Without a value it has been deleted. */
export type StoredValue = [area: 'local' | 'session' | 'cookie', name: string, value: string | null];

export interface RunningProgram {
    /** Of its file: `NAME.frame.ts`, whose default export is a `FrameProgram`. */
    name: string;
    data?: unknown;

    /** Takes the place of `data`. Asked for once nothing that was saved before is on its way any more. */
    readData?(): Promise<unknown>;

    /** Whether the pages read no files while they stand still. */
    isAsynchronous?: boolean;
}

/**
 * Answers the calls of pages, at once. Pages find the members of what it returns in their `parent` and all above it. An `API`
 * among them is also what they find when they ask `top` for one.
 */
export type FrameProgram<Data = unknown> = (host: FrameProgramHost<Data>) => object;

export interface FrameProgramHost<Data = unknown> {
    data: Data;

    /** Hands over what must not be lost, even if the app ends in this very moment. */
    save(record: unknown): void;

    /** Tells the app something that matters only now. */
    post(message: unknown): void;

    /** Hears what the app posts. */
    onMessage(listener: (message: unknown) => void): void;
}

/** What a page or its program has saved. */
export interface FrameRecord {
    /** The same record can come twice, when the app ended before it could confirm it. */
    id: string;
    owner: string;
    value?: StoredValue;
    data?: unknown;
}

/** A frame with its pages. */
export interface OpenFrame {
    /** Resolves when the first page has loaded. Rejects when it can't be shown. */
    loaded: Promise<void>;

    /** Sends a message to the program and to the page that is shown. */
    post(message: unknown): void;

    /**
     * Ends the pages. Resolves when what they saved in their last moment is kept. Call it before the frame leaves the document:
     * afterwards nobody waits for them.
     */
    close(): Promise<void>;
}

/**
 * Shows HTML files of the device in frames. Others have written them, so they run apart from the app: they reach neither its
 * page nor its storage nor its requests.
 */
export abstract class CoreFolderFrames {
    abstract show(frame: HTMLIFrameElement, page: FramedPage): OpenFrame;

    /** The `storage` of the pages that have left something in the browser. */
    abstract readonly lastStorage: string | undefined;

    /** Removes what they have left. */
    abstract emptyStorage(): Promise<void>;

    /** Names who keeps all that pages save. What he rejects comes again with a later frame. */
    abstract setKeeper(keep: (record: FrameRecord) => Promise<void>): void;
}

export const FolderFrames = makeSingleton(CoreFolderFrames);
