import { Directive, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { CoreDom } from '@core/singletons/dom';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import type { UserTourHandle, UserTourOptions } from '../classes/options';
import { CoreUserTours } from '../services/user-tours';

export interface UserTourDirectiveOptions extends Omit<UserTourOptions, 'focus'> {
    /** Picks the part of the control that stays bright. By default all of it. */
    getFocusedElement?(element: HTMLElement): HTMLElement;
}

/** Shows a tour about a control the first time that it is in view: `<button [userTour]="tour">`. */
@Directive({
    selector: '[userTour]',
})
export class CoreUserTourDirective implements OnInit, OnDestroy {
    @Input() userTour?: UserTourDirectiveOptions;

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private inViewport?: CoreCancellablePromise<void>;
    private tour?: Promise<UserTourHandle | null>;

    ngOnInit(): void {
        if (!this.userTour) {
            return;
        }

        const { getFocusedElement, ...options } = this.userTour;

        this.inViewport = CoreDom.waitToBeInViewport(this.element);
        void this.inViewport.then(() => {
            const focus = getFocusedElement?.(this.element) ?? this.element;

            this.tour = CoreUserTours.showIfPending({ ...options, focus });
        });
    }

    ngOnDestroy(): void {
        this.inViewport?.cancel();
        // The control may go before its tour has come.
        void this.tour?.then(tour => tour?.cancel());
    }
}
