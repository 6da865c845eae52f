import type { ModalOptions as KitModalOptions } from '@ionic/core';
import { NavigationStart } from '@angular/router';
import { filter } from 'rxjs';
import { isOpeningFirstPart } from '@core/services/navigator/first-part';
import { Router } from '@core/singletons/angular';
import { ModalController } from '@core/singletons/ionic';

export type ModalOptions = KitModalOptions & {
    /** Delivers the result when the modal has left the screen, instead of when it starts to. */
    waitForDismissCompleted?: boolean;

    /** False keeps the modal open while the app goes to another page. */
    closeOnNavigate?: boolean;
};

/** Opens modals: one at a time of each component. */
export class Modals {
    private readonly displayedModals = new Map<unknown, Promise<HTMLIonModalElement>>();

    async open<T>(options: ModalOptions): Promise<T | undefined> {
        const { waitForDismissCompleted, closeOnNavigate = true, ...modalOptions } = options;
        const displayed = this.displayedModals.get(options.component);
        const creation = displayed ?? ModalController.create(modalOptions);

        if (!displayed) {
            this.displayedModals.set(options.component, creation);
        }

        let modal: HTMLIonModalElement;
        try {
            modal = await creation;
        } catch (error) {
            this.release(options.component, creation);
            throw error;
        }

        // Taken first: a modal that closes at once still delivers its result.
        const result = waitForDismissCompleted ? modal.onDidDismiss<T>() : modal.onWillDismiss<T>();

        const navigation =
            !displayed && closeOnNavigate
                ? Router.events
                      .pipe(filter(event => event instanceof NavigationStart && !isOpeningFirstPart()))
                      .subscribe(() => modal.dismiss())
                : undefined;
        if (!displayed) {
            await modal.present();
        }

        const { data } = await result;
        navigation?.unsubscribe();
        this.release(options.component, creation);

        return data || undefined;
    }

    private release(component: unknown, creation: Promise<HTMLIonModalElement>): void {
        // A newer modal of the same component can be open by now.
        if (this.displayedModals.get(component) === creation) {
            this.displayedModals.delete(component);
        }
    }
}
