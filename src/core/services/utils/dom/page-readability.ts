const OVERLAYS = ['alert', 'action-sheet', 'loading', 'modal', 'popover'];

/**
 * Gives the page back to screen readers once nothing covers it. The screen kit does so too, but of two overlays that close
 * together, each leaves it to the other.
 */
export function keepPageReadable(): void {
    const shown = OVERLAYS.map(name => `ion-${name}:not(.overlay-hidden)`).join();
    const check = (): void => {
        if (!document.querySelector(shown)) {
            // A page that is inert is covered by something else.
            document.querySelector('ion-app > ion-router-outlet:not([inert])')?.removeAttribute('aria-hidden');
            document.body.classList.remove('backdrop-no-scroll');
        }
    };

    for (const name of ['Alert', 'ActionSheet', 'Loading', 'Modal', 'Popover']) {
        // The overlay itself goes right after its event.
        document.addEventListener(`ion${name}DidDismiss`, () => setTimeout(check));
    }
}
