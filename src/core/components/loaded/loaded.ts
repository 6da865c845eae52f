import { NgTemplateOutlet } from '@angular/common';
import {
    booleanAttribute,
    Component,
    ElementRef,
    type EmbeddedViewRef,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    type TemplateRef,
    ViewChild,
} from '@angular/core';
import type { AnyLoader } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';

/**
 * Shows what a `CoreLoader` loads, and has it begin: a spinner, then the content; or that it failed, with a way to try again.
 * A page gets its refresher from it, and a list its empty state and its next pages.
 *
 *     <core-loaded [by]="loader" emptyIcon="fas-note-sticky" emptyText="addon.notes.nonotes">
 *         @for (note of notes.items; track note.id) { … }
 *     </core-loaded>
 */
@Component({
    selector: 'core-loaded',
    imports: [
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        NgTemplateOutlet,
        PAGE_PARTS,
    ],
    template: `
        <ng-template #refresherTemplate>
            <ion-refresher slot="fixed" [disabled]="!refresher" (ionRefresh)="by.refresh($event.target)">
                <ion-refresher-content [attr.aria-label]="'core.refresh' | translate" />
            </ion-refresher>
        </ng-template>
        <core-loading
            [hideUntil]="!by.isWaiting"
            [message]="waitingText | translate"
            [fullscreen]="!isInline || spacious"
        >
            @if (by.hasFailed) {
                <core-load-error
                    [byHand]="by.isLoaded && !by.isFallBack"
                    [inline]="hasContent || (isInline && !spacious)"
                    [message]="by.failure"
                    [retry]="isQuiet => by.retry(isQuiet)"
                />
            }
            <div class="core-loaded-content" [hidden]="!hasContent">
                @if (more === 'top') {
                    <ng-container [ngTemplateOutlet]="moreTemplate" />
                }
                <ng-content />
                @if ((isEmpty && by.isLoaded) || by.isEmpty) {
                    <core-empty-box [icon]="emptyIcon" [message]="emptyText | translate" />
                }
                @if (more === 'bottom') {
                    <ng-container [ngTemplateOutlet]="moreTemplate" />
                }
            </div>
        </core-loading>
        <ng-template #moreTemplate>
            <core-infinite-loading
                [enabled]="by.hasMore"
                [error]="by.hasMoreFailed"
                [position]="more"
                (action)="by.loadMore($event)"
            />
        </ng-template>
    `,
    styleUrl: './loaded.scss',
})
export class CoreLoadedComponent implements OnDestroy, OnInit {
    @Input({ required: true }) by!: AnyLoader;

    /** Language key of what stands beside the spinner. */
    @Input() waitingText = 'core.loading';

    /** What stands in place of an empty list. The text is a language key. */
    @Input() emptyIcon = 'fas-inbox';
    @Input() emptyText = '';

    /** Whether the site has nothing to show, where the loader has no list that knows it. */
    @Input({ transform: booleanAttribute }) isEmpty = false;

    /** Where the next pages of the list come: above it, if it begins with the newest and shows that last. */
    @Input() more: 'bottom' | 'top' = 'bottom';

    /** Whether it is but a piece of a page, such as a block. The parts of a loader are anyway. */
    @Input({ transform: booleanAttribute }) inline = false;

    /** Whether it is a piece that is most of its page: while there is nothing else, it takes the page's room. */
    @Input({ transform: booleanAttribute }) spacious = false;

    /** False where the page around has a refresher of its own. */
    @Input({ transform: booleanAttribute }) refresher = true;

    @ViewChild('refresherTemplate', { static: true }) protected refresherTemplate!: TemplateRef<unknown>;

    private readonly outer = inject(CoreLoadedComponent, { optional: true, skipSelf: true });
    private readonly inner = new Set<CoreLoadedComponent>();
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private refresherView?: EmbeddedViewRef<unknown>;
    private readonly view = new IntersectionObserver(entries => this.by.setSeen(!!entries.at(-1)?.isIntersecting));

    protected get isInline(): boolean {
        return this.inline || this.by.isPart;
    }

    /** When all that stands in for the content has failed, too, one notice says it. */
    protected get hasContent(): boolean {
        const { isFallBack, isLoaded } = this.by;
        const isBare =
            isFallBack && !!this.inner.size && [...this.inner].every(({ by }) => by.hasFailed && !by.isLoaded);

        return isLoaded && !isBare;
    }

    ngOnInit(): void {
        this.outer?.inner.add(this);
        if (this.by.isPart) {
            return;
        }

        this.view.observe(this.element);
        if (this.isInline) {
            return;
        }

        if (this.refresher) {
            this.addRefresher();
        }
        void this.by.begin();
    }

    ngOnDestroy(): void {
        this.outer?.inner.delete(this);
        this.view.disconnect();
        this.refresherView?.rootNodes.forEach((node: ChildNode) => node.remove());
        this.refresherView?.destroy();
    }

    /** Ionic wants it right below the page's content. */
    private addRefresher(): void {
        const view = (this.refresherView = this.refresherTemplate.createEmbeddedView(undefined));

        view.detectChanges();
        this.element.closest('ion-content')?.prepend(...view.rootNodes);
    }
}
