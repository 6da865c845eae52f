import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { hiddenAddresses } from '@core/utils/hidden-addresses';

/** The address that the element was given, whatever it shows now. */
export function getFrameAddress(element: FrameElement): string {
    const [attribute, address] = 'src' in element ? ['src', element.src] : ['data', element.data];

    // The browser completes an empty address to the app's own.
    return element.getAttribute(attribute) ? address : (hiddenAddresses.get(element) ?? '');
}

/** Shows a page in a frame of the document without writing its address into the element. */
export function showHiddenAddress(frame: HTMLIFrameElement, url: string): void {
    hiddenAddresses.set(frame, url);
    // That of a page that was shown before.
    frame.removeAttribute('src');
    frame.contentWindow?.location.replace(url);
}

/** Shows another page in the element. One that stays in the document makes a step on the browser's way back of it. */
export function setFrameAddress(element: FrameElement, url: string): void {
    const place = document.createComment('frame');

    element.replaceWith(place);
    element.setAttribute('src' in element ? 'src' : 'data', url);
    place.replaceWith(element);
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
