import type { ToastOptions as KitToastOptions } from '@ionic/core';
import { CoreConstants } from '@core/constants';
import { ToastController } from '@core/singletons/ionic';

export enum ToastDuration {
    SHORT = 'short',
    LONG = 'long',
    /** Stays until it is dismissed. */
    STICKY = 'sticky',
}

export type ToastOptions = Omit<KitToastOptions, 'duration'> & {
    /** A name, or milliseconds. */
    duration?: ToastDuration | number;
};

const DEFAULT_DURATION = 2000;

/** The menu, the way on, the field of those who go on writing, the button for the next one. */
const BARS = 'core-course-module-navigation, ion-fab, ion-footer, ion-tab-bar';

export async function showToast(options: ToastOptions): Promise<HTMLIonToastElement> {
    const { duration = DEFAULT_DURATION } = options;
    const configured: Record<string, number | undefined> = CoreConstants.CONFIG.toastDurations;

    const toast = await ToastController.create({
        ...options,
        duration: configured[duration] ?? (typeof duration === 'number' ? duration : DEFAULT_DURATION),
        position: options.position ?? 'bottom',
    });
    leaveBarsFree(toast);
    await toast.present();

    return toast;
}

/** Keeps a notice above what is at the bottom of the page, also of the one that opens meanwhile. */
function leaveBarsFree(toast: HTMLElement): void {
    const listening = new AbortController();
    const update = (): void => {
        const tops = [...document.querySelectorAll(BARS)]
            .filter(bar => bar.checkVisibility({ visibilityProperty: true }))
            .map(bar => bar.getBoundingClientRect().top)
            // The menu of a tablet is at its side.
            .filter(top => top > innerHeight / 2);

        toast.style.setProperty('--core-bars-height', `${innerHeight - Math.min(innerHeight, ...tops)}px`);
    };

    document.addEventListener('ionViewDidEnter', update, { capture: true, signal: listening.signal });
    toast.addEventListener('ionToastDidDismiss', () => listening.abort());
    update();
}
