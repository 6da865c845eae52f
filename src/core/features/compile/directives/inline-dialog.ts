import { Directive, ElementRef, inject, Input, type OnChanges, type SimpleChanges } from '@angular/core';
import { defineCustomElement as defineActionSheet } from '@ionic/core/components/ion-action-sheet.js';
import { defineCustomElement as defineAlert } from '@ionic/core/components/ion-alert.js';
import { defineCustomElement as defineLoading } from '@ionic/core/components/ion-loading.js';
import { defineCustomElement as defineToast } from '@ionic/core/components/ion-toast.js';

/**
 * Makes Ionic's dialogs work inline in a plug-in's template, whose bindings reach the custom elements directly.
 *
 * Ionic's own Angular components aren't used here: its tabs import them all, so the bundler would load these four with the main
 * menu (measured: 20 kB compressed).
 */
@Directive({ selector: 'ion-action-sheet, ion-alert, ion-loading, ion-toast' })
export class CoreInlineDialogDirective implements OnChanges {
    // Templates may write these as plain attributes, which the elements only understand when spelled with dashes.
    @Input() backdropDismiss?: unknown;
    @Input() cssClass?: unknown;
    @Input() isOpen?: unknown;
    @Input() keyboardClose?: unknown;
    @Input() positionAnchor?: unknown;
    @Input() showBackdrop?: unknown;
    @Input() subHeader?: unknown;
    @Input() swipeGesture?: unknown;

    private readonly element = inject<ElementRef<Record<string, unknown>>>(ElementRef).nativeElement;

    static {
        [defineActionSheet, defineAlert, defineLoading, defineToast].forEach(define => define());
    }

    ngOnChanges(changes: SimpleChanges): void {
        for (const [name, { currentValue }] of Object.entries(changes)) {
            this.element[name] = currentValue;
        }
    }
}
