import { Component, Input, type Type } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreDomUtils } from '@core/services/utils/dom';
import { PopoverController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';

const NOTICE_ID = 'core-connection-notice';

/** What the learner reads when answers could not be saved on the site. */
@Component({
    selector: 'core-connection-notice',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-item lines="none" class="ion-text-wrap" role="alert">
            <ion-label>{{ message | translate }}</ion-label>
        </ion-item>
    `,
})
export class CoreConnectionNoticeComponent {
    /** Language key. */
    @Input({ required: true }) message!: string;
}

/**
 * The notice at a button of the screen. It comes by itself while somebody works: so it takes neither the focus nor a tap,
 * and goes with the next one.
 */
export class CoreConnectionNotice {
    private isShown = false;

    /**
     * @param buttonSelector The button that opens the notice again.
     * @param getMessage Gives a language key.
     */
    constructor(
        private readonly buttonSelector: string,
        private readonly getMessage: (areAnswersKept: boolean) => string,
    ) {}

    /** @param event Where the learner has tapped. Without one it stands at its button. */
    async show(screen: HTMLElement, areAnswersKept: boolean, event?: Event): Promise<void> {
        const target = screen.querySelector(this.buttonSelector);
        if (this.isShown || (!event && !target)) {
            return;
        }

        const hide = (): void => this.hide();
        this.isShown = true;
        if (!event) {
            keepFocus();
        }
        document.addEventListener('pointerdown', hide, { capture: true });
        try {
            await CoreDomUtils.openPopover({
                id: NOTICE_ID,
                cssClass: 'core-passing-popover',
                component: CoreConnectionNoticeComponent as Type<unknown>,
                componentProps: { message: this.getMessage(areAnswersKept) },
                event: event ?? ({ target } as unknown as Event),
                keyboardClose: false,
                focusTrap: false,
                showBackdrop: false,
            });
        } finally {
            document.removeEventListener('pointerdown', hide, { capture: true });
            this.isShown = false;
        }
    }

    hide(): void {
        if (this.isShown) {
            void ignoreErrors(PopoverController.dismiss(undefined, undefined, NOTICE_ID));
        }
    }
}

/** The next popover takes the focus away before it is there. Whoever is typing has to go on without losing a letter. */
function keepFocus(): void {
    const focused = document.activeElement as HTMLElement | null;

    document.addEventListener('ionPopoverWillPresent', () => focused?.focus({ preventScroll: true }), { once: true });
}
