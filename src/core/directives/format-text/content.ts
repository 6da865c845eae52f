import { markColors } from './colors';
import { showFontIcons } from './icons';

/** The only markup that the app itself puts into a text without tags. */
const OWN_MARKUP = /(<br\s*\/?>|<mark class="matchtext">|<\/mark>)/;
const WINDOW_OPEN_TAG = /<[^>]*window\.open\([^)]*\)[^>]*>/gim;

/** Has the handlers in a text open windows through the app. */
export function treatWindowOpen(text: string): string {
    return text.includes('window.open(')
        ? text.replace(WINDOW_OPEN_TAG, tag => tag.replaceAll('window.open(', 'window.openWindowSafely('))
        : text;
}

/**
 * Turns a formatted text into elements. A clean text has lost its tags and got its entities back, so all of it is text but
 * for the app's own line ends and marks: what somebody typed as "&lt;script&gt;" stays what it looks like.
 */
export function createContent(text: string, isClean: boolean): DocumentFragment {
    if (!isClean) {
        const template = document.createElement('template');
        template.innerHTML = text;
        markColors(template.content);
        showFontIcons(template.content);

        // Nothing in it is fetched before it is put into the page.
        return template.content;
    }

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

/** Lets the keyboard scroll tables and lines of code that are wider than the screen. */
export function reachWideParts(element: HTMLElement): void {
    for (const part of element.querySelectorAll<HTMLElement>('pre, table')) {
        if (part.scrollWidth > part.clientWidth) {
            part.tabIndex = 0;
        }
    }
}
