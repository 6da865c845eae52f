/*
 * Draws the entries it is given as switches or as buttons and links, and answers taps on the
 * latter. A tap first goes to the entry's listener, if there is one, and then closes the
 * surrounding popover unless the entry is to stay open. The tapped entry travels along with the
 * dismissal, so that the menu which opened the popover can emit onClosed on it.
 */
import { Component, ElementRef, inject, Input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreLinkDirective } from '@core/directives/link';
import type { CoreContextMenuItemComponent } from './context-menu-item';

/** The list that a context menu opens. */
@Component({
    selector: 'core-context-menu-popover',
    imports: [BASIC_PARTS, CoreLinkDirective, FORM_PARTS, FormsModule, LIST_PARTS],
    template: `
        <ion-list>
            @for (item of items; track item) {
                @if (item.isToggle) {
                    <ion-item lines="none" class="ion-text-wrap">
                        <ion-toggle [(ngModel)]="item.toggle" (ionChange)="item.toggleChanged($event)">
                            {{ item.content }}
                        </ion-toggle>
                    </ion-item>
                } @else {
                    <!-- eslint-disable no-restricted-syntax -- core-link answers taps on an address: closing comes besides -->
                    <ion-item
                        button
                        lines="none"
                        class="ion-text-wrap"
                        core-link
                        [detail]="false"
                        [capture]="item.captureLink"
                        [autoLogin]="item.autoLogin"
                        [showBrowserWarning]="item.showBrowserWarning"
                        [href]="item.href || undefined"
                        [attr.aria-label]="item.ariaAction === item.content ? null : item.ariaAction"
                        [attr.data-disabled-a11y-clicks]="!item.href"
                        (click)="itemClicked($event, item)"
                    >
                        @if (item.iconAction) {
                            <ion-icon slot="start" [name]="item.iconAction" aria-hidden="true" />
                        }
                        <ion-label>{{ item.content }}</ion-label>
                        @if (item.badge) {
                            <ion-badge slot="end">{{ item.badge }}</ion-badge>
                        }
                    </ion-item>
                }
            }
        </ion-list>
    `,
})
export class CoreContextMenuPopoverComponent {
    /**
     * The menu passes its own array and refills it in place, so the open list follows changes
     * without getting a new one.
     */
    @Input() items: CoreContextMenuItemComponent[] = [];

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private isClosing = false;

    async itemClicked(event: Event, item: CoreContextMenuItemComponent): Promise<void> {
        if (this.isClosing) {
            // A second tap.
            return;
        }

        // Anything but true or 'true' keeps the list open. It is read before the listener runs, so
        // a change the listener makes to closeOnClick doesn't affect this tap.
        const mustClose = item.closeOnClick === true || item.closeOnClick === 'true';

        // With a listener the tap goes no further as an event. The listener receives a function
        // that closes the list, which an entry with closeOnClick off can call once its work is
        // done.
        if (item.hasAction) {
            event.preventDefault();
            event.stopPropagation();
            item.action.emit(() => void this.close(item));
        }
        if (mustClose) {
            await this.close(item);
        }
    }

    private async close(item: CoreContextMenuItemComponent): Promise<void> {
        // Set before the wait, so that taps during the closing animation are ignored by
        // itemClicked.
        this.isClosing = true;
        await this.element.closest('ion-popover')?.dismiss(item);
    }
}
