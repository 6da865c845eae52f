import {
    booleanAttribute,
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
} from '@angular/core';
import type { TabItem } from '@core/classes/tabs';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { getUniqueId } from '@core/utils/values';
import { CoreTabsComponent } from './tabs';

/**
 * A tab, and what is in it. What takes long to build can wait until the tab is opened:
 *
 *     <core-tab #people title="core.participants">
 *         @if (people.loaded) { … }
 *     </core-tab>
 */
@Component({
    selector: 'core-tab',
    template: '<ng-content />',
    styles: ':host:not(.selected) { display: none; }',
    host: {
        role: 'tabpanel',
        tabindex: '0',
        '[id]': 'id',
        'aria-hidden': 'true',
        '[attr.aria-labelledby]': "id + '-tab'",
        // The browser would show it as a tooltip.
        '[attr.title]': 'null',
    },
})
export class CoreTabComponent implements TabItem, OnDestroy, OnInit {
    @Input() id = `core-tab-${getUniqueId('CoreTabComponent')}`;

    /** A text or its language key. */
    @Input() title = '';
    @Input() icon?: string;
    @Input({ transform: (value: unknown) => value === undefined || booleanAttribute(value) }) enabled = true;

    /** Emits the tab each time it is opened. */
    @Output() readonly ionSelect = new EventEmitter<CoreTabComponent>();

    /** Whether it has been open. */
    loaded = false;

    readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly tabs = inject(CoreTabsComponent);

    ngOnInit(): void {
        this.tabs.addTab(this);
    }

    ngOnDestroy(): void {
        this.tabs.removeTab(this);
    }

    selectTab(): void {
        this.loaded = true;
        this.setSelected(true);
        this.ionSelect.emit(this);
    }

    unselectTab(): void {
        this.setSelected(false);
    }

    private setSelected(isSelected: boolean): void {
        this.element.classList.toggle('selected', isSelected);
        this.element.ariaHidden = String(!isSelected);
        this.showHideNavBarButtons(isSelected);
    }

    /** Buttons that the tab has put into the page's header are there only while it is open. */
    protected showHideNavBarButtons(show: boolean): void {
        for (const element of this.element.querySelectorAll('core-navbar-buttons')) {
            CoreDirectivesRegistry.resolve(element, CoreNavBarButtonsComponent)?.forceHide(!show);
        }
    }
}
