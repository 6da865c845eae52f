import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';

/** One stop of a way through something longer, such as a chapter. */
export interface NavigationBarItem<Item = unknown> {
    item: Item;
    title?: string;

    /** Whether it is being shown. */
    current: boolean;

    /** Whether there is anything to show. Others are passed over. */
    enabled: boolean;
}

/**
 * Leads to what comes before and after the item that is shown, and tells how far one is:
 *
 *     <core-navigation-bar [items]="items" (action)="show($event)" />
 */
@Component({
    selector: 'core-navigation-bar',
    imports: [BASIC_PARTS, CoreFormatTextDirective],
    templateUrl: './navigation-bar.html',
    styleUrl: './navigation-bar.scss',
})
export class CoreNavigationBarComponent<Item = unknown> {
    /** In the order of reading. */
    @Input() items: readonly NavigationBarItem<Item>[] = [];

    /** Emits the item to show. */
    @Output() readonly action = new EventEmitter<Item>();

    get index(): number {
        return this.items.findIndex(({ current }) => current);
    }

    get previous(): NavigationBarItem<Item> | undefined {
        return this.items.slice(0, Math.max(this.index, 0)).findLast(({ enabled }) => enabled);
    }

    get next(): NavigationBarItem<Item> | undefined {
        return this.items.slice(this.index + 1).find(({ enabled }) => enabled);
    }
}
