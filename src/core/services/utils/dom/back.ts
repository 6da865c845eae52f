import type { BackButtonEvent } from '@ionic/core';
import { CoreHistory } from '../../navigator/history';
import { getTopOverlay, isNoticeOnTop, isPageCovered, onOverlayClosed, onOverlayOpened } from './page-readability';

/**
 * Closes what Ionic leaves open: a dialog with a notice above it, and a modal that only its own buttons close, by its
 * `.core-modal-close`, which may ask first. While the app does something that has to be waited for, nothing is left.
 */
export function leaveOverlayOnBack(processNextHandler: () => void): void {
    const overlay = getTopOverlay();

    if (!overlay) {
        processNextHandler();
    } else if (overlay.backdropDismiss) {
        void overlay.dismiss(undefined, 'backdrop');
    } else {
        overlay.querySelector<HTMLElement>('.core-modal-close')?.click();
    }
}

/** Elements above a page that aren't Ionic's, such as a tour. */
const otherCovers = new Set<Element>();

/** Has the browser's way back close what lies above a page, and leave the page alone, as the button of a phone does. */
export function closeOverlaysOnBack(): void {
    CoreHistory.closeOverlay = () => {
        const isCovered = otherCovers.size > 0 || !!getTopOverlay();
        if (isCovered) {
            document.dispatchEvent(new Event('backbutton'));
        }

        return isCovered;
    };

    onOverlayOpened(() => CoreHistory.addStop());
    onOverlayClosed(removeStopIfUncovered);
}

/**
 * Does the same for an element that isn't Ionic's.
 *
 * @param priority One of `BackPriority`.
 * @returns Call it when the element has closed.
 */
export function coverPage(element: Element, priority: number, close: () => void): () => void {
    const closeOnBack = (event: Event): void => (event as BackButtonEvent).detail.register(priority, close);

    otherCovers.add(element);
    CoreHistory.addStop();
    document.addEventListener('ionBackButton', closeOnBack);

    return () => {
        document.removeEventListener('ionBackButton', closeOnBack);
        otherCovers.delete(element);
        removeStopIfUncovered();
    };
}

function removeStopIfUncovered(): void {
    if (!otherCovers.size && !isPageCovered()) {
        CoreHistory.removeStop();
    }
}

/** Has the Escape key close a dialog also below a notice. Ionic tries to close the notice, which can't be closed that way. */
export function closeOverlaysOnEscape(): void {
    document.addEventListener('keydown', closeBelowNotice);
}

export function closeBelowNotice({ key }: KeyboardEvent): void {
    const overlay = key === 'Escape' && isNoticeOnTop() ? getTopOverlay() : undefined;

    if (overlay?.backdropDismiss) {
        void overlay.dismiss(undefined, 'backdrop');
    }
}
