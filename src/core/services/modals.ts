import { Injectable, type Type } from '@angular/core';
import { CoreModalComponent } from '@core/classes/modal-component';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { ModalController } from '@core/singletons/ionic';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens components that hand a value back. */
@Injectable({ providedIn: 'root' })
export class CoreModalsService {
    /** Resolves with what the component closes with; an error that it closes with rejects. */
    async openSheet<T>(component: Type<CoreModalComponent<T>>): Promise<T> {
        const modal = await ModalController.create({
            component,
            cssClass: 'core-sheet-modal',
            breakpoints: [0, 1],
            initialBreakpoint: 1,
            backdropDismiss: false,
            canDismiss: (_, role) => Promise.resolve(role !== 'gesture'),
        });
        await modal.present();

        const content = modal.firstElementChild?.firstElementChild ?? modal.firstElementChild ?? modal;
        const instance =
            CoreDirectivesRegistry.resolve(modal.querySelector('.ion-page'), CoreModalComponent<T>) ??
            CoreDirectivesRegistry.require(content, CoreModalComponent<T>);

        try {
            return await instance.result;
        } finally {
            await modal.dismiss();
        }
    }
}

export const CoreModals = makeSingleton(CoreModalsService);
