import { CoreConstants } from '@core/constants';
import type { FrameRecord } from '@core/native/folder-frames';
import { setFrameAddress } from '@core/services/utils/iframe/elements';

/** Milliseconds that the other origin has to answer. Usually its service worker does it at once. */
const PATIENCE = 20_000;

/** Milliseconds before a new try. When the connection has just been lost, Chromium never ends some. */
const TRIES = [1000, 3000, 8000];

/** Stands between the id of a frame and the number of the try. */
export const FRAME_TRY = '.';

export interface FrameConnection {
    port: MessagePort;
    /** What was saved in frames that are gone. */
    records: Omit<FrameRecord, 'owner'>[];
}

/** Resolves with a way to the page that will hold those of the course. */
export async function connectFrame(
    frame: HTMLIFrameElement,
    id: string,
    isClosed: AbortSignal,
): Promise<FrameConnection> {
    const { framesorigin } = CoreConstants.CONFIG;
    const listening = new AbortController();
    // Each try has a name of its own: a page that answers late may be the one that the next try has just replaced.
    let session = '';
    let tries = 0;
    const load = (): void => {
        session = `${id}${FRAME_TRY}${++tries}`;
        setFrameAddress(frame, `${framesorigin}/host.html?${session}`);
    };
    const timers = TRIES.map(time => setTimeout(load, time));

    try {
        return await new Promise<FrameConnection>((resolve, reject) => {
            const receive = ({ origin, source, data, ports: [port] }: MessageEvent): void => {
                if (origin === framesorigin && source === frame.contentWindow && data?.session === session) {
                    resolve({ records: data.records, port });
                }
            };

            window.addEventListener('message', receive, listening);
            isClosed.addEventListener('abort', () => reject(new Error('The frame has been closed.')), listening);
            timers.push(setTimeout(() => reject(new Error(`${framesorigin} does not answer.`)), PATIENCE));
            load();
        });
    } finally {
        timers.forEach(clearTimeout);
        listening.abort();
    }
}
