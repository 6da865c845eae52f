import { Component, Input, type Type } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreDomUtils } from '@core/services/utils/dom';
import { PopoverController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';

const NOTICE_ID = 'core-connection-notice';

/** The message that answers could not be saved on the site. */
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
 * Shows that message in a popover at a button of the screen. The popover can open while the learner is working, so it
 * doesn't take the focus or block taps. The next tap closes it.
 */
export class CoreConnectionNotice {
    private isShown = false;

    /**
     * @param buttonSelector Selects the button that opens the notice again.
     * @param getMessage Returns the language key of the message.
     */
    constructor(
        private readonly buttonSelector: string,
        private readonly getMessage: (areAnswersKept: boolean) => string,
    ) {}

    /** @param event The tap to show the notice at. Without it, the notice is shown at its button. */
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

/** Ionic removes the focus before it presents a popover. Restore it, so that a learner who is typing loses no input. */
function keepFocus(): void {
    const focused = document.activeElement as HTMLElement | null;

    document.addEventListener('ionPopoverWillPresent', () => focused?.focus({ preventScroll: true }), { once: true });
}
