import { NgZone } from '@core/singletons/angular';

/** What content in a frame says about its size. */
interface SizeMessage {
    context?: string;
    action?: string;
    scrollHeight?: number;
    clientHeight?: number;
}

/**
 * Gives a frame the height of its content, by the words that H5P players have for it: "hello" asks whether somebody listens,
 * "prepareResize" for room to measure in, and "resize" names the height.
 */
export class FrameResizer {
    /** Pixels. */
    height?: number;

    private isKnown = false;

    constructor(private readonly post: (message: object) => void) {}

    hear(message: unknown): void {
        const { context, action, scrollHeight, clientHeight } = (message ?? {}) as SizeMessage;
        if (context !== 'h5p') {
            return;
        }

        if (action === 'hello') {
            this.isKnown = true;
            this.answer('hello');
        } else if (action === 'prepareResize' && isHeight(clientHeight)) {
            if (this.height !== scrollHeight || clientHeight !== scrollHeight) {
                this.height = clientHeight;
                this.answer('resizePrepared');
            }
        } else if (action === 'resize' && isHeight(scrollHeight)) {
            this.height = scrollHeight;
        }
    }

    /** The frame has another width, or was hidden. */
    measureAgain(): void {
        if (this.isKnown) {
            this.answer('resize');
        }
    }

    private answer(action: string): void {
        this.post({ context: 'h5p', action });
    }
}

const isHeight = (value?: number): value is number => Number(value) > 0;

/** Gives a frame of the site's player, which stands in a text, the height of its content for as long as it is there. */
export function followHeight(frame: HTMLIFrameElement): void {
    const listening = new AbortController();
    const resizer = new FrameResizer(message => frame.contentWindow?.postMessage(message, '*'));

    NgZone.runOutsideAngular(() => {
        window.addEventListener(
            'message',
            ({ data, source }) => {
                if (!frame.isConnected) {
                    listening.abort();
                } else if (source === frame.contentWindow) {
                    resizer.hear(data);
                    frame.style.height = resizer.height ? `${resizer.height}px` : frame.style.height;
                }
            },
            listening,
        );
        window.addEventListener('resize', () => resizer.measureAgain(), listening);
    });
}
