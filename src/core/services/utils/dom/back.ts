import { isOverlayOpen } from './page-readability';

/** A part of the browser's Navigation API, which TypeScript doesn't know yet. */
interface NavigateEvent extends Event {
    navigationType: 'push' | 'replace' | 'reload' | 'traverse';

    /** By a button of the browser, not by a script. */
    userInitiated: boolean;
}

/** Leaves a modal that only its own buttons close by its `.core-modal-close`, which may ask first. What is below stays. */
export function leaveModalOnBack(processNextHandler: () => void): void {
    const modal = [...document.querySelectorAll<HTMLIonModalElement>('ion-modal:not(.overlay-hidden)')].at(-1);

    if (!modal || modal.backdropDismiss) {
        processNextHandler();

        return;
    }

    modal.querySelector<HTMLElement>('.core-modal-close')?.click();
}

/** Has the browser's way back close what lies above a page, and leave the page alone, as the button of a phone does. */
export function closeOverlaysOnBack(): void {
    const { navigation } = window as { navigation?: EventTarget };

    navigation?.addEventListener('navigate', event => {
        const { navigationType, userInitiated } = event as NavigateEvent;

        if (navigationType === 'traverse' && userInitiated && isOverlayOpen()) {
            event.preventDefault();
            document.dispatchEvent(new Event('backbutton'));
        }
    });
}
