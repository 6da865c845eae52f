import {
    booleanAttribute,
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    ViewChild,
} from '@angular/core';
import { IonInfiniteScroll } from '@ionic/angular/ion-infinite-scroll';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { BASIC_PARTS } from '@core/components/parts';

/** Asks for more when the end of a list (or its start) comes close. */
@Component({
    selector: 'core-infinite-loading',
    imports: [BASIC_PARTS, CoreLoadErrorComponent, IonInfiniteScroll],
    template: `
        @if (enabled) {
            @if (loadingMore) {
                <ion-spinner [attr.aria-label]="'core.loading' | translate" />
            } @else if (error) {
                <core-load-error inline [retry]="() => loadMore()" />
            } @else {
                <ion-button fill="clear" [core-action]="() => loadMore()">{{ 'core.showmore' | translate }}</ion-button>
            }
            <ion-infinite-scroll
                [threshold]="threshold"
                [position]="position"
                [disabled]="error"
                (ionInfinite)="loadMore()"
            />
        }
    `,
    styles: `
        :host:has(ion-button, ion-spinner) {
            display: flex;
            flex-direction: column;
            align-items: center;
            min-height: var(--core-touch);
            padding: var(--core-space-1);
        }

        ion-infinite-scroll {
            position: absolute;
            /* Without a height it doesn't follow the scrolling. */
            height: 1px;
        }
    `,
})
export class CoreInfiniteLoadingComponent implements OnChanges, OnDestroy {
    /** Whether there is more to load. */
    @Input({ transform: booleanAttribute }) enabled = false;

    /** Whether the last load failed, which is said here: then only people, or a new connection, ask again. */
    @Input({ transform: booleanAttribute }) error = false;

    @Input() position: 'top' | 'bottom' = 'bottom';

    /** Asks for more. The host calls the function that it gets when its load is over, well or not. */
    @Output() readonly action = new EventEmitter<() => void>();

    @ViewChild(IonInfiniteScroll) protected infiniteScroll?: IonInfiniteScroll;

    readonly hostElement: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly threshold = '15%';
    protected loadingMore = false;

    /** The end of a list that is shorter than the screen comes close without any scrolling. */
    private readonly view = new IntersectionObserver(entries => {
        if (entries.at(-1)?.isIntersecting && this.enabled && !this.error && this.position === 'bottom') {
            this.loadMore();
        }
    });

    ngOnChanges(): void {
        if (!this.enabled) {
            this.loadingMore = false;
        }
        this.lookAgain();
    }

    ngOnDestroy(): void {
        this.view.disconnect();
    }

    protected loadMore(): void {
        if (this.loadingMore) {
            return;
        }

        this.loadingMore = true;
        this.action.emit(() => this.complete());
    }

    private complete(): void {
        this.loadingMore = false;
        void this.infiniteScroll?.complete();
        this.lookAgain();
    }

    private lookAgain(): void {
        this.view.unobserve(this.hostElement);
        this.view.observe(this.hostElement);
    }
}
