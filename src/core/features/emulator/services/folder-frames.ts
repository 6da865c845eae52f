import { inject, Injectable, NgZone } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreFileSystem } from '@core/native/file-system';
import { CoreFolderFrames, type FramedPage } from '@core/native/folder-frames';
import { addPageScript } from '../classes/page-script';

/** Pages may do in their frame what they like, but not lead the window of the app elsewhere. */
const RIGHTS =
    'allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-downloads allow-pointer-lock';

/** Milliseconds that the other origin has to answer. Usually its service worker does it at once. */
const PATIENCE = 20_000;

/** What `frames-origin/scripts.js` posts. Pages of a course can post the same. */
interface FrameMessage {
    isLoaded?: boolean;
    hasFailed?: boolean;
    /** A port comes along, for the questions of the service worker. */
    isReader?: boolean;
    /** An address outside of the folder. */
    open?: unknown;
    target?: unknown;
}

interface FileQuestion {
    /** As it stands in the address. */
    path: string;
    /** Whether the file is to be shown, and not only read. */
    isPage: boolean;
}

/** The files of a course run on an origin of their own. Its service worker asks for them by messages. */
@Injectable({ providedIn: 'root' })
export class FolderFramesMock extends CoreFolderFrames {
    private readonly files = inject(CoreFileSystem);
    private readonly zone = inject(NgZone);

    show(frame: HTMLIFrameElement, page: FramedPage): Promise<void> {
        frame.setAttribute('sandbox', RIGHTS);
        frame.allow = 'autoplay; fullscreen';

        // Each file would redraw the app.
        return this.zone.runOutsideAngular(async () => this.open(await connect(frame), page));
    }

    /** Has the browser keep what frames need without a connection. */
    async prepare(): Promise<void> {
        const frame = document.createElement('iframe');
        frame.hidden = true;
        document.body.append(frame);

        try {
            await this.open(await connect(frame));
        } finally {
            frame.remove();
        }
    }

    /** Without a page the frame only gets ready. */
    private open(port: MessagePort, page?: FramedPage): Promise<void> {
        const folder = page && (page.folder ?? page.url.slice(0, page.url.lastIndexOf('/')));
        const read = async ({ path, isPage }: FileQuestion): Promise<Blob | undefined> => {
            const url = `${folder}/${path}`;

            return page?.folder || url === page?.url ? this.read(url, isPage) : undefined;
        };

        return new Promise((resolve, reject) => {
            port.onmessage = ({ data, ports }: MessageEvent<FrameMessage>) => {
                if (data.isReader) {
                    ports[0].onmessage = async ({ data: question, ports: [answer] }) =>
                        answer.postMessage(await read(question));
                } else if (data.isLoaded) {
                    resolve();
                    this.zone.run(() => page?.onLoad?.());
                } else if (data.hasFailed) {
                    reject(new Error('The browser serves no files to frames.'));
                } else if (typeof data.open === 'string') {
                    const { open, target } = data;
                    this.zone.run(() => page?.onOpen?.(open, String(target)));
                }
            };
            port.postMessage(page?.url.slice(`${folder}/`.length));
        });
    }

    private async read(url: string, isPage: boolean): Promise<Blob | undefined> {
        try {
            const entry = await this.files.resolveLocalFilesystemUrl(url);
            const file = entry.isFile ? await entry.file() : undefined;

            return file && isPage ? await addPageScript(file) : file;
        } catch {
            return undefined;
        }
    }
}

/** Resolves with a way to the page that will hold those of the course. */
async function connect(frame: HTMLIFrameElement): Promise<MessagePort> {
    const { framesorigin } = CoreConstants.CONFIG;
    const session = crypto.randomUUID();
    const listening = new AbortController();
    const load = (): void => {
        frame.src = `${framesorigin}/host.html?${session}`;
    };
    // When the connection has just been lost, Chromium sometimes never ends the first try.
    const secondTry = setTimeout(load, PATIENCE / 2);

    try {
        return await new Promise<MessagePort>((resolve, reject) => {
            const receive = ({ origin, data, ports }: MessageEvent): void => {
                if (origin === framesorigin && data?.session === session) {
                    resolve(ports[0]);
                }
            };

            window.addEventListener('message', receive, listening);
            setTimeout(() => reject(new Error(`${framesorigin} does not answer.`)), PATIENCE);
            load();
        });
    } finally {
        clearTimeout(secondTry);
        listening.abort();
    }
}
