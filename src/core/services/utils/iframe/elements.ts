import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { CoreUrlUtils } from '../url';

export interface FrameContents {
    window: Window | null;
    document: Document | null;
}

/** What old embedded elements offer in place of a content window. */
interface EmbeddedWindow {
    getSVGDocument?(): Document | null;
    window?: Window;
    getWindow?(): Window | null;
}

/** The address that the element was given, whatever it shows now. */
export function getFrameAddress(element: FrameElement): string {
    const [attribute, address] = 'src' in element ? ['src', element.src] : ['data', element.data];

    // The browser completes an empty address to the app's own.
    return element.getAttribute(attribute) ? address : '';
}

export function setFrameAddress(element: FrameElement, url: string): void {
    element.setAttribute('src' in element ? 'src' : 'data', url);
}

export function getContents(element: FrameElement): FrameContents {
    if (!CoreUrlUtils.isLocalFileUrl(getFrameAddress(element))) {
        return { window: null, document: null };
    }

    let window = 'contentWindow' in element ? element.contentWindow : null;
    let document =
        tryTo(() => ('contentDocument' in element ? element.contentDocument : null)) ??
        // A page of another site may have taken the place of the file.
        tryTo(() => window?.document) ??
        null;

    const embedded = element as EmbeddedWindow;
    if (!window && !document && embedded.getSVGDocument) {
        document = tryTo(() => embedded.getSVGDocument?.()) ?? null;
    }
    window ??= document?.defaultView ?? embedded.window ?? embedded.getWindow?.() ?? null;

    return { window, document };
}

/** Whether a message comes from a frame inside a window, at any depth. The window itself doesn't count. */
export function isFrameInside(source: MessageEventSource | null, ancestor: Window): boolean {
    let frame = source && 'parent' in source ? source : null;

    while (frame && frame !== frame.parent) {
        frame = frame.parent;
        if (frame === ancestor) {
            return true;
        }
    }

    return false;
}

function tryTo<T>(read: () => T): T | undefined {
    try {
        return read();
    } catch {
        return undefined;
    }
}
