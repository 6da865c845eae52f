/**
 * Works out which parts of the page can be acted on now. Overlays, user tours, the main menu and
 * the app's root are collected, hidden ones are dropped and the rest is ordered by z-index,
 * highest first. From there the list is either cut after the first element with a backdrop or, for
 * the split view, searched for a single outlet.
 */
const OVERLAYS = ['ion-alert', 'ion-popover', 'ion-action-sheet', 'ion-modal', 'ion-toast'];
const TOP_CONTAINERS = [
    ...OVERLAYS.map(name => `${name}.hydrated`),
    'core-user-tours-user-tour.is-active',
    'page-core-mainmenu',
    'ion-app',
].join();
const HIDDEN = '.ion-page-hidden';

/** Where people can act now: from what is on top down to the first thing that covers the rest. */
export function getTopContainers(containerName: string): HTMLElement[] {
    const candidates = [...document.querySelectorAll<HTMLElement>(TOP_CONTAINERS)]
        // An alert can stay in the page for a while after it was answered.
        .filter(element => !(element.matches('ion-alert') && element.style.pointerEvents === 'none'))
        .filter(element => !element.closest(HIDDEN))
        .sort((a, b) => getZIndex(b) - getZIndex(a));

    if (containerName === 'split-view content') {
        return findSplitViewOutlet(candidates);
    }

    const containers: HTMLElement[] = [];
    for (const candidate of candidates) {
        // The toast's box is in its shadow tree. Until that is there, the toast itself is used.
        const toast = candidate.matches('ion-toast')
            ? candidate.shadowRoot?.querySelector<HTMLElement>('.toast-container')
            : undefined;

        containers.push(toast ?? candidate);
        // The covering element is already in the list, and only what lies below is left out. With
        // a toast at 40, an alert with a visible backdrop at 30 and the app at 0, the result is
        // the toast and the alert.
        if (coversRest(candidate)) {
            break;
        }
    }

    return containers;
}

function coversRest(element: HTMLElement): boolean {
    return (
        element.classList.contains('backdrop') ||
        [...element.children, ...(element.shadowRoot?.children ?? [])].some(
            child => child.matches('ion-backdrop') && getComputedStyle(child).display !== 'none',
        )
    );
}

function findSplitViewOutlet(candidates: HTMLElement[]): HTMLElement[] {
    for (const candidate of candidates.filter(({ classList }) => classList.contains('ion-page'))) {
        // Pages can be nested, so the first visible one inside is preferred, and the candidate
        // stands in when it has none.
        const page =
            [...candidate.querySelectorAll<HTMLElement>('.ion-page')].find(element => !element.closest(HIDDEN)) ??
            candidate;
        const outlet = [...page.querySelectorAll<HTMLElement>('ion-router-outlet')].find(element =>
            element.closest('core-split-view'),
        );

        if (outlet) {
            return [outlet];
        }
    }

    return [];
}

function getZIndex(element: HTMLElement): number {
    // A z-index of "auto" becomes NaN, which would upset the sorting, so it counts as 0.
    return Number(getComputedStyle(element).zIndex) || 0;
}
