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
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreDomUtils } from '@core/services/utils/dom';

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
 *     <core-item-list [read]="read" emptyIcon="fas-trophy" emptyText="addon.badges.nobadges">
 *         <ng-container *coreItem="let badge of badges"><ion-label>{{ badge.name }}</ion-label></ng-container>
 *     </core-item-list>
 */
@Component({
    selector: 'core-item-list',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSplitViewComponent,
        LIST_PARTS,
        NgTemplateOutlet,
        PAGE_PARTS,
    ],
    template: `
        <core-split-view [placeholderText]="card.coreItemOf.items.length ? selectText : ''">
            <ion-refresher slot="fixed" [disabled]="!loaded" (ionRefresh)="refresh($event.target)">
                <ion-refresher-content [attr.aria-label]="'core.refresh' | translate" />
            </ion-refresher>
            <ng-content />
            <core-loading [hideUntil]="loaded">
                @if (card.coreItemOf.items.length) {
                    <ion-list class="core-card-list">
                        @for (item of card.coreItemOf.items; track card.coreItemOf.getSource().getItemPath(item)) {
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
                } @else if (hasFailed) {
                    <core-load-error [retry]="() => refresh()" />
                } @else if (loaded) {
                    <core-empty-box [icon]="emptyIcon" [message]="emptyText | translate" />
                }
            </core-loading>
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
    /** Loads the items; with true, after it has forgotten what was read before. */
    @Input({ required: true }) read!: (isRefresh: boolean) => Promise<unknown>;

    /** Language key of what stands beside the list while no item is open. */
    @Input() selectText = '';

    /** What stands in place of an empty list. The text is a language key. */
    @Input({ required: true }) emptyIcon!: string;
    @Input({ required: true }) emptyText!: string;

    /** Language key of what the user is told when the reason of a failure has no words. */
    @Input() errorText = 'core.errorloadingcontent';

    @ContentChild(CoreItemDirective) protected card!: CoreItemDirective<Item>;
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    loaded = false;
    protected hasFailed = false;
    private isDestroyed = false;

    async ngAfterViewInit(): Promise<void> {
        await this.load(() => this.read(false));
        if (!this.isDestroyed) {
            await this.card.coreItemOf.start(this.splitView);
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.card.coreItemOf.destroy();
    }

    async refresh(refresher?: HTMLIonRefresherElement): Promise<void> {
        await this.load(() => this.read(true));
        await refresher?.complete();
    }

    /** Tells the user when the items can't be read. */
    async load(read: () => Promise<unknown>): Promise<void> {
        try {
            await read();
            this.hasFailed = false;
        } catch (error) {
            this.hasFailed = true;
            if (!this.isDestroyed) {
                void CoreDomUtils.showErrorModalDefault(error, this.errorText, true);
            }
        } finally {
            this.loaded = true;
        }
    }
}

/** For the `imports` of a page with such a list. */
export const ITEM_LIST_PARTS = [CoreItemDirective, CoreItemListComponent] as const;
