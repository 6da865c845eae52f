import { NgTemplateOutlet } from '@angular/common';
import {
    type AfterViewInit,
    Component,
    ContentChild,
    Directive,
    inject,
    Input,
    type OnDestroy,
    TemplateRef,
    ViewChild,
} from '@angular/core';
import type { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import type { AnyLoader } from '@core/classes/loader/loader';
import { CoreShownRows } from '@core/classes/shown-rows';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';

/** What stands on the card of an item in a `core-item-list`. */
@Directive({ selector: '[coreItem]' })
export class CoreItemDirective<Item> {
    @Input({ required: true }) coreItemOf!: CoreListItemsManager<Item>;

    readonly template = inject<TemplateRef<{ $implicit: Item }>>(TemplateRef);

    /** Gives templates the item's type. */
    static ngTemplateContextGuard<Item>(
        _directive: CoreItemDirective<Item>,
        _context: unknown,
    ): _context is { $implicit: Item } {
        return true;
    }
}

/**
 * The content of a page with a list whose items open; on tablets with the opened one beside the list. What else the page puts
 * into it stands above the list.
 *
 *     <core-item-list [by]="loader" emptyIcon="fas-trophy" emptyText="addon.badges.nobadges">
 *         <ng-container *coreItem="let badge of badges"><ion-label>{{ badge.name }}</ion-label></ng-container>
 *     </core-item-list>
 */
@Component({
    selector: 'core-item-list',
    imports: [
        BASIC_PARTS,
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        NgTemplateOutlet,
    ],
    template: `
        <core-split-view [placeholderText]="card.coreItemOf.items.length ? selectText : ''">
            <ng-content />
            <core-loaded
                [by]="by"
                [isEmpty]="!card.coreItemOf.items.length && !by.hasMore"
                [emptyIcon]="emptyIcon"
                [emptyText]="emptyText"
            >
                <ion-list class="core-card-list">
                    @for (item of shownItems; track card.coreItemOf.getSource().getItemPath(item)) {
                        <ion-item
                            button
                            detail
                            class="ion-text-wrap"
                            [attr.aria-current]="item === card.coreItemOf.getSelectedItem() ? 'page' : null"
                            [core-action]="() => card.coreItemOf.select(item)"
                        >
                            <ng-container *ngTemplateOutlet="card.template; context: { $implicit: item }" />
                        </ion-item>
                    }
                </ion-list>
                <core-infinite-loading
                    [enabled]="rows.count < card.coreItemOf.items.length"
                    (action)="rows.showMore($event)"
                />
            </core-loaded>
        </core-split-view>
    `,
    styles: `
        :host {
            display: contents;
        }

        ion-item {
            // Some lists have hundreds.
            content-visibility: auto;
            contain-intrinsic-size: auto 88px;
        }
    `,
})
export class CoreItemListComponent<Item> implements AfterViewInit, OnDestroy {
    /** Loads the items. */
    @Input({ required: true }) by!: AnyLoader;

    /** Language key of what stands beside the list while no item is open. */
    @Input() selectText = '';

    /** What stands in place of an empty list. The text is a language key. */
    @Input({ required: true }) emptyIcon!: string;
    @Input({ required: true }) emptyText!: string;

    @ContentChild(CoreItemDirective) protected card!: CoreItemDirective<Item>;
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected readonly rows = new CoreShownRows();
    private isDestroyed = false;

    /** What comes in pages is drawn as it comes, and what is open beside the list is always there. */
    protected get shownItems(): Item[] {
        const { items } = this.card.coreItemOf;
        const selected = this.card.coreItemOf.getSelectedItem();
        const needed = this.by.hasMore ? items.length : items.findIndex(item => item === selected) + 1;

        this.rows.count = Math.max(this.rows.count, needed);

        return items.slice(0, this.rows.count);
    }

    async ngAfterViewInit(): Promise<void> {
        await this.by.begin();
        if (!this.isDestroyed) {
            await this.card.coreItemOf.start(this.splitView);
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.card.coreItemOf.destroy();
    }
}

/** For the `imports` of a page with such a list. */
export const ITEM_LIST_PARTS = [CoreItemDirective, CoreItemListComponent] as const;
