import { ignoreErrors } from '@core/utils/promises';
import { onOverlayClosed } from './page-readability';
import { focusElement } from './waiting';

/** How many elements are remembered. Menus open dialogs, which open others. */
const TRAIL_LENGTH = 5;

const FIELDS = 'ion-checkbox, ion-input, ion-radio, ion-select, ion-textarea, core-rich-text-editor, select';

/** An element and all that it is in up to its page, from the inside out, each with the one after it and the one before. */
type Place = { part: Element; neighbours: (Element | null)[] }[];

/** What had the focus last, newest first. */
let trail: { element: HTMLElement; place: Place }[] = [];

/** What had the focus when a page was left. */
const openers = new WeakMap<EventTarget, HTMLElement>();

/**
 * Takes the focus along to the page that opens: to its title, which screen readers then read out, or on the way back to what
 * had opened the other page. Focus that is still on the screen stays, such as on a tab, in a list beside its item, or in a
 * field that the page has chosen itself.
 *
 * Ionic can do so too, but returns to the first thing that ever opened a page, and takes it out of the keyboard's way.
 */
export function moveFocusWithPages(): void {
    document.addEventListener('focusin', () => {
        const element = getFocused();
        const newest = { element, place: getPlace(document.activeElement) };
        trail = [newest, ...trail.filter(other => other.element !== element)].slice(0, TRAIL_LENGTH);
    });
    onOverlayClosed(restoreFocus);

    let leftPage: HTMLElement | undefined;
    /** Pages inside of the one that opens tell of themselves too. */
    let outlet: HTMLElement | null = null;

    // The events of pages don't bubble.
    const listen = (name: string, listener: (page: HTMLElement) => void): void =>
        document.addEventListener(name, ({ target }) => listener(target as HTMLElement), { capture: true });

    listen('ionViewWillLeave', page => {
        leftPage = page;
        outlet = page.parentElement;
        // A field of the next page may have the focus already.
        const opener = trail.find(({ place }) => page.contains(place.at(0)?.part ?? null));
        if (opener && document.activeElement !== document.body) {
            openers.set(page, opener.element);
        }
    });

    listen('ionViewDidEnter', page => {
        const focused = document.activeElement;
        if (page.parentElement !== outlet || (focused !== document.body && !leftPage?.contains(focused))) {
            return;
        }

        const opener = openers.get(page);
        if (opener?.checkVisibility()) {
            opener.focus({ preventScroll: true });

            return;
        }

        focusTitle(page);
    });
}

/** Names menus after what has opened them: Ionic doesn't, and screen readers would say nothing. */
export function nameMenus(): void {
    document.addEventListener('ionPopoverWillPresent', ({ target }) => {
        const menu = target as HTMLIonPopoverElement;
        if (menu.role || !menu.focusTrap) {
            return;
        }

        const opener = trail.at(0)?.element;
        const host = (opener?.getRootNode() as Partial<ShadowRoot> | undefined)?.host ?? opener;
        menu.role = 'dialog';
        menu.ariaLabel = opener?.ariaLabel ?? host?.textContent.trim() ?? null;
    });
}

/**
 * Gives the focus back when what had it is gone: to what had it before, or to the neighbour of what was deleted. The next key
 * would begin at the top of the page otherwise.
 */
export function restoreFocus(): void {
    const isLost = (): boolean => !document.activeElement || document.activeElement === document.body;

    for (const { element, place } of trail) {
        if (!isLost()) {
            return;
        }
        if (element.ariaHidden) {
            // A large title, whose place the one in the bar has taken since.
            break;
        }
        if (isVisible(element)) {
            element.focus({ preventScroll: true });
        } else if (!element.isConnected) {
            focusNeighbour(place);
        }
    }

    const page = [...document.querySelectorAll<HTMLElement>('.ion-page')].findLast(page => page.checkVisibility());
    if (page && isLost()) {
        focusTitle(page);
    }
}

/** Leads to the first field of a form that the user has to mend, if any. */
export async function focusRefusedField(form: HTMLElement): Promise<void> {
    // What is wrong has yet to be drawn.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    const refusal = form.querySelector('.ng-invalid.ng-touched, .ion-invalid.ion-touched, p[role="alert"]');

    if (refusal?.checkVisibility()) {
        refusal.scrollIntoView({ block: 'center' });
        await ignoreErrors(focusElement(findField(refusal)));
    }
}

/** The words stand below their field, or at the top of a group. */
function findField(refusal: Element): HTMLElement | undefined {
    const siblings = [...(refusal.parentElement?.children ?? [])];
    const position = siblings.indexOf(refusal);
    const near = [refusal, ...siblings.slice(0, position).reverse(), ...siblings.slice(position + 1)];

    return near
        .map(element => (element.matches(FIELDS) ? element : element.querySelector(FIELDS)))
        .find(field => field instanceof HTMLElement);
}

function getPlace(element: Element | null): Place {
    const place: Place = [];
    // Dialogs have none: what is beside them is no neighbour.
    const end = element?.closest('ion-content, .ion-page:not(ion-app)');

    for (let part = element; end && part && part !== end; part = part.parentElement) {
        place.push({ part, neighbours: [part.nextElementSibling, part.previousElementSibling] });
    }

    return place;
}

/** To a control there that had the focus before, if any. Without a neighbour, the list itself gets it. */
function focusNeighbour(place: Place): void {
    for (const { part, neighbours } of place) {
        const near = [part, ...neighbours].filter(element => findTarget(element));
        const known = trail.find(
            other =>
                isVisible(other.element) && near.some(element => element?.contains(other.place.at(0)?.part ?? null)),
        );
        const target = known?.element ?? findTarget(near.at(0));

        if (target) {
            // Only what has no place in the keyboard's way needs one to take the focus.
            if (target.tabIndex < 0) {
                target.tabIndex = -1;
            }
            target.focus({ preventScroll: true });

            return;
        }
    }
}

/** Ionic's elements would take all that is in them out of the keyboard's way: so something inside of them is the target. */
function findTarget(element?: Element | null): HTMLElement | undefined {
    if (!(element instanceof HTMLElement) || !element.offsetHeight || !isVisible(element)) {
        return undefined;
    }
    if (!element.shadowRoot) {
        return element;
    }

    return (
        element.shadowRoot.querySelector<HTMLElement>('button:enabled, a[href]') ??
        [...element.children].flatMap(child => findTarget(child) ?? []).at(0)
    );
}

const isVisible = (element: HTMLElement): boolean => element.checkVisibility({ visibilityProperty: true });

/** Leads to the title that screen readers read, once it is there. */
export function focusTitle(page: HTMLElement): void {
    const title = findTitle(page);
    const target = title ?? page;
    target.tabIndex = -1;
    target.focus({ preventScroll: true });

    if (!title) {
        // On a slow phone it comes later, and is drawn later still. Whoever has gone on meanwhile is left alone.
        const observer = new MutationObserver(() => {
            if (document.activeElement !== page) {
                observer.disconnect();
            } else if (findTitle(page)) {
                observer.disconnect();
                focusTitle(page);
            }
        });
        observer.observe(page, { attributeFilter: ['class'], childList: true, subtree: true });
    }
}

/** Ionic's elements are invisible until they are complete, and what is in them can't be focused. */
function findTitle(page: HTMLElement): HTMLElement | undefined {
    // Beside a list that has the same title, the page begins with the name of what is open.
    const isSaidByList = page.querySelector(':scope > .core-title-of-list')?.checkVisibility() === false;
    const titles = page.querySelectorAll<HTMLElement>(isSaidByList ? 'h2' : 'h1');

    return [...titles].find(title => !title.ariaHidden && isVisible(title));
}

/** Ionic's buttons and items hold the real ones inside. */
function getFocused(): HTMLElement {
    let focused = document.activeElement;
    while (focused?.shadowRoot?.activeElement) {
        focused = focused.shadowRoot.activeElement;
    }

    return focused as HTMLElement;
}
