import { ChangeDetectorRef, Directive, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { focusRefusedField, restoreFocus } from '@core/services/utils/dom/page-focus';
import { NgZone } from '@core/singletons/angular';
import { CoreDom } from '@core/singletons/dom';

const BUSY = 'core-busy';

/** A button in a list item is not the item: the innermost element answers a tap. */
const answeredEvents = new WeakSet<Event>();

/**
 * What an element does on a tap, and a form when it is sent. Until the action's promise is settled the element takes no other
 * tap, and shows it: two taps are one deed. What the action throws is told to the user. When the element has gone with what was
 * deleted, the keyboard goes on beside it; when fields of a form say that something is wrong, it goes to the first of them.
 *
 *     <ion-button [core-action]="() => save()">…</ion-button>
 *     <ion-item button [core-action]="event => openMenu(event, item)">…</ion-item>
 *     <form [core-action]="() => send()">…</form>
 */
@Directive({ selector: '[core-action]' })
export class CoreActionDirective implements OnInit {
    @Input({ alias: 'core-action', required: true }) action!: (event: Event) => unknown;

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly changeDetector = inject(ChangeDetectorRef);

    ngOnInit(): void {
        const run = (event: Event): Promise<void> => runAction(this.element, event, () => this.action(event));

        if (this.element instanceof HTMLFormElement) {
            const form = this.element;
            // On a busy device, Enter comes before the screen has followed what was typed. The browser ignores that key while the
            // form's button is disabled.
            form.addEventListener('keydown', ({ key }) => key === 'Enter' && this.changeDetector.detectChanges());
            form.addEventListener('submit', async event => {
                event.preventDefault();
                await run(event);
                await focusRefusedField(form);
            });
        } else {
            CoreDom.initializeClickableElementA11y(this.element, run);
        }
    }
}

/** Does what `core-action` does, for elements that get their listeners by hand. */
export async function runAction(element: HTMLElement, event: Event, action: () => unknown): Promise<void> {
    if (answeredEvents.has(event)) {
        return;
    }

    answeredEvents.add(event);
    if (element.classList.contains(BUSY)) {
        // The browser would follow a link by itself.
        event.preventDefault();

        return;
    }

    const hadFocus = element.contains(document.activeElement);
    element.classList.add(BUSY);
    try {
        await action();
    } catch (error) {
        void CoreDomUtils.showErrorModal(error);
    } finally {
        element.classList.remove(BUSY);
        if (hadFocus) {
            // What was deleted has gone with its button by then.
            NgZone.runOutsideAngular(() => setTimeout(() => element.isConnected || restoreFocus()));
        }
    }
}
