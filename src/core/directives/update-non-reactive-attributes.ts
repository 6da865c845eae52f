import { Directive, ElementRef, inject, type OnDestroy, type OnInit } from '@angular/core';

/** Updates the label of the real button inside an `ion-button`. Since version 9, Ionic does so too. */
@Directive({
    selector: 'ion-button',
})
export class CoreUpdateNonReactiveAttributesDirective implements OnInit, OnDestroy {
    protected readonly element: HTMLIonButtonElement = inject(ElementRef).nativeElement;
    protected readonly mutationObserver = new MutationObserver(() => this.copyLabel());
    private isDestroyed = false;

    async ngOnInit(): Promise<void> {
        await this.element.componentOnReady?.();
        if (!this.isDestroyed) {
            this.mutationObserver.observe(this.element, { attributes: true, attributeFilter: ['aria-label'] });
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.mutationObserver.disconnect();
    }

    private copyLabel(): void {
        const label = this.element.getAttribute('aria-label');

        // Ionic takes the label off its element once it has copied it: that is no wish to have none.
        if (label !== null) {
            this.element.shadowRoot?.querySelector('button')?.setAttribute('aria-label', label);
        }
    }
}
