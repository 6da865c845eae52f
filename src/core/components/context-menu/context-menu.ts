import { Component, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { getUniqueId } from '@core/utils/values';
import type { CoreContextMenuItemComponent } from './context-menu-item';

/** A button in the page's header that lists actions. Menus of the same header become one. */
@Component({
    selector: 'core-context-menu',
    imports: [BASIC_PARTS],
    template: `
        <ion-button
            fill="clear"
            aria-haspopup="true"
            [attr.aria-label]="ariaLabel"
            [attr.aria-controls]="uniqueId"
            [hidden]="hideMenu"
            [core-action]="event => showContextMenu(event)"
        >
            <ion-icon slot="icon-only" [name]="icon" aria-hidden="true" />
        </ion-button>
        <ng-content />
    `,
})
export class CoreContextMenuComponent implements OnInit, OnDestroy {
    @Input() icon = 'fas-ellipsis-vertical';
    @Input('aria-label') ariaLabel = inject(TranslateService).instant('core.displayoptions');

    protected hideMenu = true;
    protected readonly uniqueId = `core-context-menu-${getUniqueId('CoreContextMenuComponent')}`;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    /** Its own items, and those of menus that were merged into it. */
    private readonly items = new Set<CoreContextMenuItemComponent>();

    /** The menu that lists this one's items in its place. */
    private parentMenu?: CoreContextMenuComponent;
    private isWithdrawn = false;

    /** What the menu lists, also while it is open: what a page offers can depend on data that are on their way. */
    private readonly visibleItems: CoreContextMenuItemComponent[] = [];
    private isPopoverOpen = false;

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    ngOnInit(): void {
        this.itemsChanged();
    }

    ngOnDestroy(): void {
        this.removeMergedItems();
    }

    addItem(item: CoreContextMenuItemComponent): void {
        this.items.add(item);
        if (this.parentMenu && !this.isWithdrawn) {
            this.parentMenu.addItem(item);
        }
        this.itemsChanged();
    }

    removeItem(item: CoreContextMenuItemComponent): void {
        this.items.delete(item);
        this.parentMenu?.removeItem(item);
        this.itemsChanged();
    }

    /** Shows the button while there is something to list. Items report during drawing, so it waits for the next round. */
    itemsChanged(): void {
        this.parentMenu?.itemsChanged();
        setTimeout(() => {
            this.listItems();
            this.hideMenu = !this.visibleItems.length;
        });
    }

    mergeContextMenus(mainMenu: CoreContextMenuComponent): void {
        this.parentMenu = mainMenu;
        this.restoreMergedItems();
    }

    removeMergedItems(): void {
        this.isWithdrawn = true;
        this.items.forEach(item => this.parentMenu?.removeItem(item));
    }

    restoreMergedItems(): void {
        this.isWithdrawn = false;
        this.items.forEach(item => this.parentMenu?.addItem(item));
    }

    async showContextMenu(event: Event): Promise<void> {
        if (this.isPopoverOpen) {
            return;
        }

        this.isPopoverOpen = true;
        this.listItems();
        try {
            const { CoreContextMenuPopoverComponent } = await import('./context-menu-popover');
            const item = await CoreDomUtils.openPopover<CoreContextMenuItemComponent>({
                id: this.uniqueId,
                event,
                component: CoreContextMenuPopoverComponent,
                componentProps: { items: this.visibleItems },
                htmlAttributes: { role: 'dialog', 'aria-label': this.ariaLabel },
                waitForDismissCompleted: true,
            });

            item?.onClosed.emit();
        } finally {
            this.isPopoverOpen = false;
        }
    }

    private listItems(): void {
        const items = [...this.items].filter(item => !item.hidden).sort((a, b) => b.priority - a.priority);

        this.visibleItems.splice(0, this.visibleItems.length, ...items);
    }
}
