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
        const { CoreSheetModalComponent } = await import('@core/components/sheet-modal/sheet-modal');
        const modal = await ModalController.create({
            component: CoreSheetModalComponent,
            componentProps: { component },
            cssClass: 'core-modal-transparent',
            showBackdrop: false,
            backdropDismiss: false,
        });
        // The user can answer while the sheet is still on its way.
        const isThere = new Promise(resolve => modal.addEventListener('ionModalWillPresent', resolve, { once: true }));
        const isShown = modal.present();
        await isThere;

        const content = modal.querySelector('.sheet-modal--wrapper > *') ?? modal;
        const { result } = CoreDirectivesRegistry.require(content, CoreModalComponent<T>);

        try {
            return await result;
        } finally {
            await isShown;
            await modal.dismiss();
        }
    }
}

export const CoreModals = makeSingleton(CoreModalsService);
