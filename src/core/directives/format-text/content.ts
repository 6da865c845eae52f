import { cleanHtml, type SiteHtmlKind } from '@core/utils/clean-html';
import { nextTicks } from '@core/utils/timing';
import { markColors } from './colors';
import { showFontIcons } from './icons';

/** The only markup that the app itself puts into a text without tags. */
const OWN_MARKUP = /(<br\s*\/?>|<mark class="matchtext">|<\/mark>)/;

/** Turns a formatted text into elements. Nothing in them is fetched before they are put into the page. */
export async function createContent(text: string, kind?: SiteHtmlKind): Promise<DocumentFragment> {
    const content = await cleanHtml(text, kind);
    markColors(content);
    showFontIcons(content);

    return content;
}

/**
 * The same for a text that has lost its tags and got its entities back: all of it is text but for the app's own line ends
 * and marks. What somebody typed as "&lt;script&gt;" stays what it looks like.
 */
export function createPlainContent(text: string): DocumentFragment {
    const fragment = document.createDocumentFragment();
    let parent: Node = fragment;

    for (const part of text.split(OWN_MARKUP)) {
        if (part.startsWith('<br') && OWN_MARKUP.test(part)) {
            parent.appendChild(document.createElement('br'));
        } else if (part === '<mark class="matchtext">') {
            const mark = document.createElement('mark');
            mark.className = 'matchtext';
            fragment.appendChild(mark);
            parent = mark;
        } else if (part === '</mark>') {
            parent = fragment;
        } else if (part) {
            parent.appendChild(document.createTextNode(part));
        }
    }

    return fragment;
}

/** Characters that are laid out at once, up to the end of a block: lines that flow on would be laid out again. */
const PART_LENGTH = 30_000;
const BLOCKS = 'p, div, section, article, ul, ol, dl, table, figure, blockquote, pre, hr, h1, h2, h3, h4, h5, h6';

/**
 * Puts the content in the place of the element's own. The page stands still while a text is laid out, so a long one goes
 * in part by part. Resolves with whether all of it is shown: it breaks off when it is no longer wanted.
 */
export async function showInParts(
    element: HTMLElement,
    content: DocumentFragment,
    isWanted: () => boolean,
): Promise<boolean> {
    if ((content.textContent ?? '').length <= PART_LENGTH) {
        element.replaceChildren(content);

        return true;
    }

    // Sites put a whole text into a box.
    let box: ParentNode & Node = content;
    while (box.childNodes.length === 1 && box.firstElementChild?.matches('div')) {
        box = box.firstElementChild;
    }

    const nodes = [...box.childNodes];
    box.replaceChildren();
    const target = box === content ? element : box;
    element.replaceChildren(content);

    let part: Node[] = [];
    let length = 0;
    for (const node of nodes) {
        part.push(node);
        length += node.textContent?.length ?? 0;
        if (length >= PART_LENGTH && node instanceof Element && node.matches(BLOCKS)) {
            target.append(...part);
            part = [];
            length = 0;

            // Reading it lays the part out now, not together with the next ones.
            void element.offsetHeight;
            await nextTicks(1);
            if (!isWanted()) {
                return false;
            }
        }
    }
    target.append(...part);

    return true;
}

/** Lets the keyboard scroll tables and lines of code that are wider than the screen. */
export function reachWideParts(element: HTMLElement): void {
    for (const part of element.querySelectorAll<HTMLElement>('pre, table')) {
        if (part.scrollWidth > part.clientWidth) {
            part.tabIndex = 0;
        }
    }
}
