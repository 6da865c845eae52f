/*
 * Looks for a text below a container, going depth first through light and shadow trees. An element
 * is compared only when nothing inside it matched, which is why an ancestor that merely contains
 * the same words isn't reported too. Labels are tried before text content, and both sides of a
 * comparison have their white space collapsed first, while upper and lower case stay distinct.
 */
import type { ElementTextMatch } from './behat-dom';

const CLICKABLE =
    'a, button, ion-button, ion-back-button, ion-tab-button, ion-item, [role="button"], [role="link"], ' +
    '[role="tab"], [role="option"], [role="menuitem"], [tabindex="0"], label, input, ion-select, ion-checkbox, ' +
    'ion-radio, ion-toggle, ion-chip, .clickable';

/** Finds the innermost elements that carry a text or are labelled with it, also in shadow trees. */
export function findMatches(container: HTMLElement, text: string, onlyClickable: boolean): ElementTextMatch[] {
    const wanted = normalize(text);
    const matches: ElementTextMatch[] = [];

    const visit = (root: ParentNode): boolean => {
        let hasMatch = false;

        for (const element of getChildren(root)) {
            if (element.matches('script, style, .ion-page-hidden, [aria-hidden="true"]')) {
                continue;
            }

            // Both trees are visited before some() looks at the results. Stopping at the first hit
            // would lose the matches in the shadow tree of an element that also has one among its
            // children.
            const isInside = [element, element.shadowRoot].map(node => !!node && visit(node)).some(Boolean);
            const match = isInside ? undefined : getMatch(element, wanted);
            if (match && (!onlyClickable || isClickable(element))) {
                matches.push(match);
            }
            // A match that isn't clickable still counts here although it wasn't added, so the
            // ancestors aren't compared in its place. A text within a button needs no such help,
            // as isClickable looks upwards by itself.
            hasMatch ||= isInside || !!match;
        }

        return hasMatch;
    };

    // The container is never visited itself, so its own label is kept for when nothing inside it
    // gave a result.
    const own = getLabelMatch(container, wanted);
    visit(container);
    if (container.shadowRoot) {
        visit(container.shadowRoot);
    }

    return matches.length || !own ? matches : [own];
}

/** Ionic's elements hide what they are made of from `children`. */
function getChildren(root: ParentNode): HTMLElement[] {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT);
    const children: HTMLElement[] = [];

    for (let child = walker.firstChild(); child; child = walker.nextSibling()) {
        children.push(child as HTMLElement);
    }

    return children;
}

function getMatch(element: HTMLElement, wanted: string): ElementTextMatch | undefined {
    const label = getLabelMatch(element, wanted);
    // This includes the text of descendants, so words split over several of them are found on
    // their common parent: for "Hello <b>World</b>", a search for "Hello World" gives the element
    // around both. Shadow trees aren't part of it and are visited separately.
    const text = normalize(element.textContent ?? '');

    return label ?? (text.includes(wanted) ? { element, exact: text === wanted } : undefined);
}

function getLabelMatch(element: HTMLElement, wanted: string): ElementTextMatch | undefined {
    const labelledBy = element.getAttribute('aria-labelledby');
    const labels = [
        element.getAttribute('aria-label'),
        element.getAttribute('title'),
        element.getAttribute('placeholder'),
        element.getAttribute('alt'),
        element instanceof HTMLInputElement ? element.labels?.[0]?.textContent : undefined,
        labelledBy && document.getElementById(labelledBy)?.textContent,
    ].map(label => normalize(label ?? ''));
    // An exact label wins over an earlier one that only contains the text. With "Save changes" as
    // aria-label and "Save" as title, a search for "Save" is exact.
    const label =
        labels.find(candidate => candidate === wanted) ?? labels.find(candidate => candidate.includes(wanted));

    return label ? { element, exact: label === wanted } : undefined;
}

/** Whether a press does something, here or on what lies around. */
function isClickable(element: HTMLElement): boolean {
    // closest() stops at the edge of a shadow tree, so the question is passed on to the host,
    // through as many nested trees as there are.
    const root = element.getRootNode();

    return (
        (!!element.closest(CLICKABLE) && !element.closest('[disabled], [aria-disabled="true"]')) ||
        (root instanceof ShadowRoot && isClickable(root.host as HTMLElement))
    );
}

function normalize(text: string): string {
    return text.replace(/\s+/g, ' ').trim();
}
