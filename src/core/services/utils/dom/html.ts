import { type KeyValueChanges, SimpleChange } from '@angular/core';
import { CoreTextUtils } from '../text';
import { CoreUrlUtils } from '../url';

/** Characters that can't name an attribute. A name made of nothing else breaks the template compiler. */
const BROKEN_ATTRIBUTE_NAME = /^[\x00-\x20\x7F-\x9F"'>/=]+$/;

const CSS_URL = /url\(\s*["']?([^)]+)\)/gi;
const CSS_ADDRESS = /^\s*["']?([^"']+?)\s*["']?\s*$/;

export function convertToElement(html: string): HTMLElement {
    return CoreTextUtils.convertToElement(html);
}

export function fixHtml(template: HTMLTemplateElement, html: string): string {
    template.innerHTML = html;

    for (const element of template.content.querySelectorAll('*')) {
        for (const { name } of [...element.attributes]) {
            if (BROKEN_ATTRIBUTE_NAME.test(name)) {
                element.removeAttribute(name);
            }
        }
    }

    return template.innerHTML;
}

export function removeElementFromHtml(html: string, selector: string, removeAll?: boolean): string {
    const container = convertToElement(html);
    const matches = [...container.querySelectorAll(selector)];
    (removeAll ? matches : matches.slice(0, 1)).forEach(element => element.remove());

    return container.innerHTML;
}

export function restoreSourcesInHtml(
    html: string,
    paths: Record<string, string>,
    anchorFn?: (anchor: HTMLElement, href: string) => void,
): string {
    const container = convertToElement(html);
    const findPath = (url: string | null): string | undefined =>
        url ? paths[CoreTextUtils.decodeURIComponent(CoreUrlUtils.removeUrlParams(url))] : undefined;

    for (const media of container.querySelectorAll('img, video, audio, source, track')) {
        const src = findPath(media.getAttribute('src'));
        if (src) {
            media.setAttribute('src', src);
        }

        const poster = media.tagName === 'VIDEO' && media.getAttribute('poster');
        const newPoster = poster && paths[CoreTextUtils.decodeURIComponent(poster)];
        if (newPoster) {
            media.setAttribute('poster', newPoster);
        }
    }

    for (const anchor of container.querySelectorAll<HTMLElement>('a[href]')) {
        const href = findPath(anchor.getAttribute('href'));
        if (href) {
            anchor.setAttribute('href', href);
            anchorFn?.(anchor, href);
        }
    }

    return container.innerHTML;
}

/** The new text can hold several classes. */
export function replaceClassesInElement(element: HTMLElement, map: Record<string, string>): void {
    for (const [oldClass, newClass] of Object.entries(map)) {
        for (const match of element.querySelectorAll(`.${CSS.escape(oldClass)}`)) {
            match.setAttribute('class', (match.getAttribute('class') ?? '').replace(oldClass, newClass));
        }
    }
}

/** Addresses in a style sheet, in order, repeats included. What the sheet itself holds as data has none. */
export function extractUrlsFromCSS(code: string): string[] {
    return [...code.matchAll(CSS_URL)]
        .map(([, address]) => CSS_ADDRESS.exec(address)?.[1])
        .filter((address): address is string => !!address && !/^data:/i.test(address));
}

export function moveChildren(oldParent: HTMLElement, newParent: HTMLElement, prepend?: boolean): Node[] {
    const children = [...oldParent.childNodes];
    if (!prepend) {
        newParent.append(...children);

        return children;
    }

    // Not `prepend`: Ionic has a version of its own, which fails on elements that it has yet to draw.
    const start = new Range();
    const fragment = new DocumentFragment();
    start.setStart(newParent, 0);
    fragment.append(...children);
    start.insertNode(fragment);

    return children;
}

export function wrapElement(element: HTMLElement, wrapper: HTMLElement): void {
    element.replaceWith(wrapper);
    wrapper.append(element);
}

/** What a key-value differ found, in the form that components receive their changes. */
export function createChangesFromKeyValueDiff(changes: KeyValueChanges<string, unknown>): Record<string, SimpleChange> {
    const result: Record<string, SimpleChange> = {};

    changes.forEachAddedItem(({ key, previousValue, currentValue }) => {
        result[key] = new SimpleChange(previousValue, currentValue, true);
    });
    changes.forEachChangedItem(({ key, previousValue, currentValue }) => {
        result[key] = new SimpleChange(previousValue, currentValue, false);
    });
    changes.forEachRemovedItem(({ key, previousValue, currentValue }) => {
        result[key] = new SimpleChange(previousValue, currentValue, false);
    });

    return result;
}
