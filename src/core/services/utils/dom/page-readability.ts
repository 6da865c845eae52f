const OVERLAYS = ['alert', 'action-sheet', 'loading', 'modal', 'popover'];
const SHOWN_OVERLAYS = OVERLAYS.map(name => `ion-${name}:not(.overlay-hidden)`).join();

interface Overlay extends HTMLElement {
    presented?: boolean;

    /** Whether a tap beside it closes it. */
    backdropDismiss?: boolean;
    dismiss(data?: unknown, role?: string): Promise<boolean>;
}

/** Whether a dialog, a menu or the like lies above the page. */
export function isPageCovered(): boolean {
    return !!document.querySelector(SHOWN_OVERLAYS);
}

/** The uppermost of them that can still be closed. One that fades away can't. */
export function getTopOverlay(): Overlay | undefined {
    return [...document.querySelectorAll<Overlay>(SHOWN_OVERLAYS)].findLast(({ presented }) => presented);
}

/** Whether a notice lies above them all. */
export function isNoticeOnTop(): boolean {
    const shown = document.querySelectorAll(`${SHOWN_OVERLAYS}, ion-toast:not(.overlay-hidden)`);

    return [...shown].at(-1)?.tagName === 'ION-TOAST';
}

/** Calls back each time that somebody has opened one of them. */
export function onOverlayOpened(callback: () => void): void {
    for (const name of ['Alert', 'ActionSheet', 'Modal', 'Popover']) {
        document.addEventListener(`ion${name}WillPresent`, callback);
    }
}

/** Calls back each time that one of them has gone. */
export function onOverlayClosed(callback: () => void, options?: AddEventListenerOptions): void {
    for (const name of ['Alert', 'ActionSheet', 'Loading', 'Modal', 'Popover']) {
        // The overlay itself goes right after its event.
        document.addEventListener(`ion${name}DidDismiss`, () => setTimeout(callback), options);
    }
}

/** Resolves when nothing lies above the element. */
export function untilUncovered(element: Element): Promise<void> {
    return new Promise(resolve => {
        const listening = new AbortController();
        const check = (): void => {
            const top = [...document.querySelectorAll(SHOWN_OVERLAYS)].at(-1);
            if (!top || top.contains(element)) {
                listening.abort();
                resolve();
            }
        };

        onOverlayClosed(check, listening);
        check();
    });
}

/**
 * Gives the page back to screen readers once nothing covers it. Ionic does so too, but of two overlays that close
 * together, each leaves it to the other.
 */
export function keepPageReadable(): void {
    onOverlayClosed(() => {
        if (!isPageCovered()) {
            // A page that is inert is covered by something else.
            document.querySelector('ion-app > ion-router-outlet:not([inert])')?.removeAttribute('aria-hidden');
            document.body.classList.remove('backdrop-no-scroll');
        }
    });
}
