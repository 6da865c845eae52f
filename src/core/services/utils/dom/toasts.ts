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

export async function showToast(options: ToastOptions): Promise<HTMLIonToastElement> {
    const { duration = DEFAULT_DURATION } = options;
    const configured: Record<string, number | undefined> = CoreConstants.CONFIG.toastDurations;

    const toast = await ToastController.create({
        ...options,
        duration: configured[duration] ?? (typeof duration === 'number' ? duration : DEFAULT_DURATION),
        position: options.position ?? 'bottom',
    });
    await toast.present();

    return toast;
}
