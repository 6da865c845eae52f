import { Directive, ElementRef, EventEmitter, inject, type OnDestroy, type OnInit, Output } from '@angular/core';
import type { Gesture, GestureDetail } from '@ionic/core';
import { GestureController } from '@core/singletons/ionic';

const HOLD_DURATION = 500;

/** Tells when somebody holds an element still for half a second. */
@Directive({ selector: '[longPress]' })
export class CoreLongPressDirective implements OnInit, OnDestroy {
    @Output() readonly longPress = new EventEmitter<GestureDetail>();

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected pressGesture?: Gesture;
    protected timeout?: ReturnType<typeof setTimeout>;

    constructor() {
        this.element.setAttribute('tappable', '');
    }

    ngOnInit(): void {
        this.pressGesture = GestureController.create(
            {
                el: this.element,
                gestureName: 'longpress',
                threshold: 0,
                disableScroll: true,
                onStart: detail => {
                    this.timeout = setTimeout(() => this.longPress.emit(detail), HOLD_DURATION);
                },
                onMove: () => this.clear(),
                onEnd: () => this.clear(),
            },
            true,
        );
        this.pressGesture.enable();
    }

    ngOnDestroy(): void {
        this.pressGesture?.destroy();
        this.clear();
    }

    protected clear(): void {
        clearTimeout(this.timeout);
    }
}
