import {
    booleanAttribute,
    Component,
    ElementRef,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    type OnInit,
    type SimpleChanges,
} from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { restoreFocus } from '@core/services/utils/dom/page-focus';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { beginLoading, endLoading } from '@core/utils/calm';
import { CorePromisedValue } from '@core/utils/promised-value';

/** Waits that follow each other within this time, in ms, are one to who waits. */
const SAME_WAIT = 1000;

/** How long a spinner stays invisible, in ms. The style sheet knows it too. */
const DELAY = 250;

/** When the last spinner went that somebody had seen. */
let lastSeen = -SAME_WAIT;

/**
 * Shows a spinner until the page's content is there, then the content.
 *
 *     <core-loading [hideUntil]="loaded">…</core-loading>
 */
@Component({
    selector: 'core-loading',
    imports: [BASIC_PARTS],
    template: `
        @if (!hideUntil) {
            <div class="core-loading-container" role="status" aria-live="polite">
                <ion-spinner aria-hidden="true" />
                <p class="core-loading-message">{{ message ?? ('core.loading' | translate) }}</p>
            </div>
        }
        <div class="core-loading-content" [hidden]="!hideUntil">
            <ng-content />
        </div>
    `,
    styleUrl: './loading.scss',
    host: {
        '[class.core-loading-loaded]': 'hideUntil',
        '[class.core-loading-inline]': '!fullscreen',
        '[class.core-loading-continued]': 'isContinued',
    },
})
export class CoreLoadingComponent implements OnChanges, OnDestroy, OnInit {
    /** Whether the content can be shown. */
    @Input({ transform: booleanAttribute }) hideUntil = false;

    @Input() message?: string;

    /** False keeps the spinner in a line of its own instead of the middle of the page. */
    @Input({ transform: booleanAttribute }) fullscreen = true;

    /** What a page loads after itself goes on with the page's spinner. A gap between the two would flicker. */
    protected readonly isContinued = performance.now() - lastSeen < SAME_WAIT;

    private readonly start = performance.now();
    private readonly loaded = new CorePromisedValue<void>();
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    /** Whether the spinner has taken the place of what had the focus. */
    private hidesFocus = false;

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    ngOnChanges({ hideUntil }: SimpleChanges): void {
        if (!this.hideUntil) {
            this.hidesFocus ||= this.element.contains(document.activeElement);

            return;
        }

        endLoading(this);

        if (hideUntil && !hideUntil.firstChange) {
            this.noteEnd();
        }
        // The content is on the screen after this round of drawing.
        setTimeout(() => {
            this.loaded.resolve();
            if (this.hidesFocus) {
                this.hidesFocus = false;
                restoreFocus();
            }
        });
    }

    ngOnInit(): void {
        if (!this.hideUntil) {
            beginLoading(this);
        }
    }

    ngOnDestroy(): void {
        endLoading(this);
        if (!this.hideUntil) {
            this.noteEnd();
        }
        // Whoever waits for the page must not wait for ever.
        this.loaded.resolve();
    }

    private noteEnd(): void {
        if (this.isContinued || performance.now() - this.start > DELAY) {
            lastSeen = performance.now();
        }
    }

    /** Resolves once the content is shown. */
    async ready(): Promise<void> {
        await this.loaded;
    }
}
