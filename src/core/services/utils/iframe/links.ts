import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { NgZone } from '@core/singletons/angular';
import { CoreUrlUtils } from '../url';
import { setFrameAddress } from './elements';
import { openWindow } from './windows';

/** A link in a frame that the app can't reach. */
export interface ClickedLink {
    /** The complete address. */
    href: string;
    target?: string;
}

type LinkHandler = (link: Element, frame: FrameElement, event: Event) => void;

/** Listens to the links of pages in frames. */
export class LinkListeners {
    private readonly documents = new WeakSet<Document>();

    constructor(private readonly linkClicked: LinkHandler) {}

    add(frame: FrameElement, document: Document): void {
        if (this.documents.has(document)) {
            return;
        }

        this.documents.add(document);
        document.addEventListener('click', event => this.treatClickedLink(frame, event), { capture: true });
    }

    /** Listens to the link itself, so that the page's own listeners on it are asked first. */
    private treatClickedLink(frame: FrameElement, event: Event): void {
        const link = findLink(event.target as Node | null);

        if (event.defaultPrevented || !link || link.treated) {
            return;
        }

        link.treated = true;
        link.addEventListener('click', click => NgZone.run(() => this.linkClicked(link, frame, click)));
    }
}

export function openLink(link: Element | ClickedLink, frame?: FrameElement, event?: Event): void {
    const { href, target } = 'nodeType' in link ? readLink(link) : link;
    const scheme = CoreUrlUtils.getUrlScheme(href);

    if (event?.defaultPrevented || !scheme || ['javascript', 'blob', 'data', 'about'].includes(scheme)) {
        return;
    }

    if (!CoreUrlUtils.isLocalFileUrl(href)) {
        event?.preventDefault();
        void openWindow(href, target === '_self' ? '' : (target ?? ''));
    } else if (target === '_blank') {
        event?.preventDefault();
        void openWindow(href, target);
    } else if (frame && (target === '_top' || (target === '_parent' && frame.ownerDocument === document))) {
        // For a package the whole window is the outermost frame, not the app.
        event?.preventDefault();
        setFrameAddress(getOutermostFrame(frame), href);
    }
}

function findLink(node: Node | null): (Element & { treated?: boolean }) | null {
    for (; node; node = node.parentNode) {
        if (node.nodeName === 'A' || node.nodeName === 'a') {
            return node as Element;
        }
    }

    return null;
}

/** Links in vector graphics have no address that can be read as a text. */
function readLink(link: Element): ClickedLink {
    const href = link.getAttribute('href') ?? link.getAttribute('xlink:href');

    return {
        href: href && URL.canParse(href, link.baseURI) ? new URL(href, link.baseURI).href : '',
        target: link.getAttribute('target') ?? undefined,
    };
}

function getOutermostFrame(frame: FrameElement): FrameElement {
    const parent = frame.ownerDocument === document ? null : frame.ownerDocument.defaultView?.frameElement;

    return parent ? getOutermostFrame(parent as FrameElement) : frame;
}
