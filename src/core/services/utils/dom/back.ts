import { getTopOverlay, isNoticeOnTop } from './page-readability';

/** A part of the browser's Navigation API, which TypeScript doesn't know yet. */
interface NavigateEvent extends Event {
    navigationType: 'push' | 'replace' | 'reload' | 'traverse';

    /** By a button of the browser, not by a script. */
    userInitiated: boolean;
}

/**
 * Closes what the screen kit leaves open: a dialog with a notice above it, and a modal that only its own buttons close, by its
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

/** Has the browser's way back close what lies above a page, and leave the page alone, as the button of a phone does. */
export function closeOverlaysOnBack(): void {
    const { navigation } = window as { navigation?: EventTarget };

    navigation?.addEventListener('navigate', event => {
        const { navigationType, userInitiated } = event as NavigateEvent;

        if (navigationType === 'traverse' && userInitiated && getTopOverlay()) {
            event.preventDefault();
            document.dispatchEvent(new Event('backbutton'));
        }
    });
}

/** Has the Escape key close a dialog also below a notice. The screen kit tries to close the notice, which can't be closed that way. */
export function closeOverlaysOnEscape(): void {
    document.addEventListener('keydown', closeBelowNotice);
}

export function closeBelowNotice({ key }: KeyboardEvent): void {
    const overlay = key === 'Escape' && isNoticeOnTop() ? getTopOverlay() : undefined;

    if (overlay?.backdropDismiss) {
        void overlay.dismiss(undefined, 'backdrop');
    }
}
