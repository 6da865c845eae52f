import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { NgZone } from '@core/singletons/angular';
import type { CoreIframeUtilsProvider } from '../iframe';

/** Milliseconds that the page in a frame gets before it is told to measure itself again. */
const RESIZE_DELAY = 1000;

/** Prepares frames, each time a page has loaded in them. */
export class Frames {
    private readonly followed = new WeakSet<FrameElement>();

    constructor(private readonly utils: CoreIframeUtilsProvider) {}

    treat(frame: FrameElement, isSubframe: boolean): void {
        frame.classList.add('core-loading');
        this.prepare(frame, isSubframe);

        // Frames inside others are found again whenever the outer page loads.
        if (!this.followed.has(frame)) {
            this.followed.add(frame);
            frame.addEventListener('load', () => this.loaded(frame, isSubframe));
        }
    }

    private prepare(frame: FrameElement, isSubframe: boolean): Window | null {
        this.utils.checkOnlineFrameInOffline(frame, isSubframe);

        const { window, document } = this.utils.getContentWindowAndDocument(frame);
        if (window && document) {
            this.utils.redefineWindowOpen(frame, window, document);
        }
        if (document) {
            this.utils.treatFrameLinks(frame, document);
        }

        return window;
    }

    private loaded(frame: FrameElement, isSubframe: boolean): void {
        const window = this.prepare(frame, isSubframe);
        if (!window) {
            return;
        }

        frame.classList.remove('core-loading');
        NgZone.runOutsideAngular(() =>
            setTimeout(() => {
                try {
                    window.dispatchEvent(new Event('resize'));
                } catch {
                    // The frame shows a page of another site by now.
                }
            }, RESIZE_DELAY),
        );
    }
}
