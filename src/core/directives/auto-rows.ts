import {
    type AfterViewInit,
    Directive,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
} from '@angular/core';

/** A form that has just been filled or emptied takes this long to show its new height. */
const SETTLE_TIME = 300;

/** Makes a text field as high as its text. */
@Directive({ selector: 'textarea[core-auto-rows], ion-textarea[core-auto-rows]' })
export class CoreAutoRowsDirective implements AfterViewInit, OnChanges, OnDestroy {
    /** The field's text. */
    @Input('core-auto-rows') value?: string;

    /** The height changed. */
    @Output() readonly onResize = new EventEmitter<void>();

    protected height = 0;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private width = 0;

    // Lines break elsewhere in a field that has become wider, such as on a page that slides in.
    private readonly observer = new ResizeObserver(() => {
        if (this.element.clientWidth !== this.width) {
            this.width = this.element.clientWidth;
            this.resize();
        }
    });

    ngAfterViewInit(): void {
        setTimeout(() => this.resize(), SETTLE_TIME);
        this.observer.observe(this.element);
    }

    ngOnDestroy(): void {
        this.observer.disconnect();
    }

    ngOnChanges(): void {
        this.resize();
        // What the user types is in the field already.
        if (!this.value || this.getField()?.value !== this.value) {
            setTimeout(() => this.resize(), SETTLE_TIME);
        }
    }

    protected resize(): void {
        const field = this.getField();
        if (!field) {
            return;
        }

        // The field must shrink first: its text never takes less room than it has.
        field.style.height = '1px';
        const height = field.scrollHeight;
        // A field that is not on the screen yet has no height to measure.
        field.style.height = height ? `${height}px` : '';

        if (height !== this.height) {
            this.height = height;
            this.onResize.emit();
        }
    }

    private getField(): HTMLTextAreaElement | null {
        return this.element instanceof HTMLTextAreaElement ? this.element : this.element.querySelector('textarea');
    }
}
