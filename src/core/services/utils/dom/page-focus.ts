import { onOverlayClosed } from './page-readability';

/** How many elements are remembered. Menus open dialogs, which open others. */
const TRAIL_LENGTH = 5;

/** What had the focus last, newest first. */
let trail: HTMLElement[] = [];

/** What had the focus when a page was left. */
const openers = new WeakMap<EventTarget, HTMLElement>();

/**
 * Takes the focus along to the page that opens: to its title, which screen readers then read out, or on the way back to what
 * had opened the other page. Focus that is still on the screen stays, such as on a tab, in a list beside its item, or in a
 * field that the page has chosen itself.
 *
 * The screen kit can do so too, but returns to the first thing that ever opened a page, and takes it out of the keyboard's way.
 */
export function moveFocusWithPages(): void {
    document.addEventListener('focusin', () => {
        const focused = getFocused();
        trail = [focused, ...trail.filter(element => element !== focused)].slice(0, TRAIL_LENGTH);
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
        if (page.contains(document.activeElement)) {
            openers.set(page, getFocused());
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

/** Gives the focus back when what had it is gone. The next key would begin at the top of the page otherwise. */
export function restoreFocus(): void {
    const isLost = (): boolean => !document.activeElement || document.activeElement === document.body;

    for (const element of trail) {
        if (!isLost()) {
            return;
        }
        if (element.checkVisibility({ visibilityProperty: true })) {
            element.focus({ preventScroll: true });
        }
    }

    const page = [...document.querySelectorAll<HTMLElement>('.ion-page')].findLast(page => page.checkVisibility());
    if (page && isLost()) {
        focusTitle(page);
    }
}

function focusTitle(page: HTMLElement): void {
    const title = [...page.querySelectorAll('h1')].find(title => title.checkVisibility());
    const target = title ?? page;
    target.tabIndex = -1;
    target.focus({ preventScroll: true });

    if (!title) {
        // On a slow phone it comes later. Whoever has gone on meanwhile is left alone.
        const observer = new MutationObserver(() => {
            if (document.activeElement !== page) {
                observer.disconnect();
            } else if (page.querySelector('h1')) {
                observer.disconnect();
                focusTitle(page);
            }
        });
        observer.observe(page, { childList: true, subtree: true });
    }
}

/** The kit's buttons and items hold the real ones inside. */
function getFocused(): HTMLElement {
    let focused = document.activeElement;
    while (focused?.shadowRoot?.activeElement) {
        focused = focused.shadowRoot.activeElement;
    }

    return focused as HTMLElement;
}
