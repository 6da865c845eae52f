import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { CoreIframeUtils } from '@core/services/utils/iframe';
import { adapt } from './adapt';

export const IFRAME_UTILS = adapt(CoreIframeUtils, {
    // Plug-ins say as well whether the frame is inside another one. The app treats both alike.
    treatFrame: (frames, element?: FrameElement) => frames.treatFrame(element),
    treatFrameLinks: (frames, element: FrameElement) => frames.treatFrame(element),
    redefineWindowOpen: (frames, element: FrameElement) => frames.treatFrame(element),
    checkOnlineFrameInOffline: (frames, element: FrameElement) => frames.checkOnlineFrameInOffline(element),
    linkClicked(frames, link: { href: string; target?: string }, _element?: FrameElement, event?: Event) {
        event?.preventDefault();
        frames.linkClicked({ href: link.href, target: link.target });
    },
    getContentWindowAndDocument(_, element: FrameElement) {
        const window = 'contentWindow' in element ? element.contentWindow : null;
        // Pages of other origins keep theirs to themselves.
        const document = 'contentDocument' in element ? element.contentDocument : null;

        return { window, document };
    },
});
