import type { FramedPage, FrameRecord, OpenFrame } from '@core/native/folder-frames';
import { CoreNetwork } from '@core/services/network';
import { setFrameAddress } from '@core/services/utils/iframe/elements';
import { CorePromisedValue } from '@core/utils/promised-value';
import { wait } from '@core/utils/timing';
import { connectFrame } from './frame-connection';
import type { FrameFiles } from './frame-files';
import type { FrameRecords } from './frame-records';

/** Milliseconds that pages have for their last words, and in which those of a frame that is gone already arrive. */
const FAREWELL = 3000;
const ECHO = 1000;

/** Under this name the app remembers what the origin of all frames held last. */
export const LAST_STORAGE_KEY = 'frame-folder';

/** What `frames-origin/host.js` posts. Pages of a course can post the same. */
interface FrameMessage {
    isLoaded?: boolean;
    /** Address of the page that has loaded. */
    url?: string;
    hasFailed?: string;
    /** A port comes along, for the questions of the service worker. */
    isReader?: boolean;
    /** An address of the network, with a port for the answer. */
    canOpen?: unknown;
    /** An address outside of the folder. */
    open?: unknown;
    target?: unknown;
    message?: unknown;
    record?: Omit<FrameRecord, 'owner'>;
    isClosed?: boolean;
}

/** The app's side of a frame on the other origin. Without a page the frame only gets ready. */
export class FolderFrame implements OpenFrame {
    readonly loaded: Promise<void>;

    /** Resolves when nothing of the pages runs any more. */
    readonly ended = new CorePromisedValue<void>();

    private readonly id = crypto.randomUUID();
    private readonly ports: MessagePort[] = [];
    private readonly closing = new AbortController();
    private readonly hasEnded = new CorePromisedValue<void>();
    private end?: Promise<void>;

    /** @param othersEnded The frame stays empty until then. */
    constructor(
        readonly frame: HTMLIFrameElement,
        private readonly records: FrameRecords,
        private readonly page?: FramedPage,
        private readonly files?: FrameFiles,
        private readonly othersEnded?: Promise<unknown>,
    ) {
        records.addFrame(this.id, page?.owner);
        this.loaded = this.load();
    }

    post(message: unknown): void {
        this.ports[0]?.postMessage({ message });
    }

    close(): Promise<void> {
        return (this.end ??= this.finish());
    }

    /** Ends the pages, and tells whoever shows them, unless they are being closed anyway. */
    async replace(): Promise<void> {
        if (!this.end) {
            this.page?.onReplaced?.();
        }
        await this.close();
    }

    private async load(): Promise<void> {
        const { page, files } = this;
        await this.othersEnded;
        this.closing.signal.throwIfAborted();
        const [{ port, records }, ownTexts, code] = await Promise.all([
            connectFrame(this.frame, this.id, this.closing.signal),
            page?.program?.isAsynchronous ? undefined : files?.findTexts(),
            page?.program && readProgram(page.program.name),
        ]);
        this.ports.push(port);
        (await this.records.collect(records)).forEach(saved => port.postMessage({ saved }));

        const [values, data] = await Promise.all([page?.readValues?.(), page?.program?.readData?.()]);
        const isLoaded = new Promise<void>((resolve, reject) => {
            port.onmessage = ({ data, ports: [reader] }: MessageEvent<FrameMessage>) => {
                if (data.isLoaded) {
                    resolve();
                    page?.onLoad?.(data.url?.split('/').slice(5).join('/') ?? '');
                } else if (data.hasFailed) {
                    reject(new Error(`The browser serves no files to frames: ${data.hasFailed}`));
                } else {
                    void this.receive(port, data, reader);
                }
            };
        });
        const tellConnection = (): void => port.postMessage({ isOnline: navigator.onLine });
        window.addEventListener('offline', tellConnection, { signal: this.closing.signal });
        // Frames of the network are loaded then, and would show an error if the connection is gone a moment later.
        const connections = CoreNetwork.onConnectShouldBeStable().subscribe(tellConnection);
        void this.ended.then(() => connections.unsubscribe());
        tellConnection();
        port.postMessage({
            isOther: this.isOther(),
            path: files?.path,
            files: ownTexts,
            values: values ?? [],
            texts: page?.texts ?? {},
            program: code && { code, data: data ?? page?.program?.data },
        });

        return isLoaded;
    }

    private async receive(port: MessagePort, data: FrameMessage, reader?: MessagePort): Promise<void> {
        if (data.canOpen !== undefined) {
            reader?.postMessage((await this.page?.canOpen?.(String(data.canOpen))) ?? false);
        } else if (reader) {
            this.ports.push(reader);
            reader.onmessage = async ({ data: question, ports: [answer] }) =>
                answer.postMessage(await this.files?.read(question));
        } else if (data.record) {
            const isOwn = String(data.record.id).startsWith(this.id);
            if (isOwn && (await this.records.add(data.record))) {
                port.postMessage({ saved: data.record.id });
            }
        } else if (data.isClosed) {
            this.hasEnded.resolve();
        } else if (data.message !== undefined) {
            this.page?.onMessage?.(data.message);
        } else if (typeof data.open === 'string' && navigator.userActivation?.isActive !== false) {
            this.page?.onOpen?.(data.open, String(data.target));
        }
    }

    /** Whether others have left something where these pages could find it. */
    private isOther(): boolean {
        const last = localStorage.getItem(LAST_STORAGE_KEY);
        const { page } = this;
        const storage = page ? (page.storage ?? page.folder ?? page.url) : (last ?? 'nobody');
        if (storage === last) {
            return false;
        }
        localStorage.setItem(LAST_STORAGE_KEY, storage);

        return true;
    }

    private async finish(): Promise<void> {
        const [port, ...readers] = this.ports;
        this.closing.abort();

        if (port) {
            port.postMessage({ isClosing: true });
            await Promise.race([this.hasEnded, wait(this.frame.isConnected ? FAREWELL : ECHO)]);
        }
        if (this.frame.src.includes(this.id)) {
            // The pages could have changed the one around them so that it stays.
            setFrameAddress(this.frame, 'about:blank');
        }
        await this.records.removeFrame(this.id);
        this.ended.resolve();

        readers.forEach(reader => reader.postMessage('closed'));
        this.ports.forEach(each => each.close());
    }
}

async function readProgram(name: string): Promise<string> {
    const answer = await fetch(`/assets/frames/${name}.js`);
    if (!answer.ok) {
        throw new Error(`There is no program "${name}".`);
    }

    return answer.text();
}
