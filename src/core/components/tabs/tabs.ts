/*
 * Holds the list of tabs in the order of the page and swaps the open one for another. Each tab
 * adds itself when it is created and takes itself out when destroyed; the base class is given
 * loadTab() to do the swap.
 */
import { Component } from '@angular/core';
import { CoreTabsBaseComponent } from '@core/classes/tabs';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import type { CoreTabComponent } from './tab';
import { CoreTabsBarComponent } from './tabs-bar';

/**
 * Shows one of several parts of a page, and a bar to choose from them:
 *
 *     <core-tabs [hideUntil]="loaded">
 *         <core-tab title="core.overview">…</core-tab>
 *         <core-tab title="core.reports" [enabled]="canSeeReports">…</core-tab>
 *     </core-tabs>
 */
@Component({
    selector: 'core-tabs',
    imports: [CoreLoadingComponent, CoreTabsBarComponent],
    template: `
        <core-loading [hideUntil]="hideUntil">
            @if (!hideTabs) {
                <core-tabs-bar [tabs]="getEnabledTabs()" [selected]="selected" [action]="tabAction" />
            }
            <ng-content />
        </core-loading>
    `,
    styles: `
        :host {
            display: block;
        }

        core-tabs-bar {
            position: sticky;
            z-index: 3;
            top: 0;
        }
    `,
})
export class CoreTabsComponent extends CoreTabsBaseComponent<CoreTabComponent> {
    addTab(tab: CoreTabComponent): void {
        // The bit is set when the second element comes after the first, which then sorts before
        // it.
        this.tabs.push(tab);
        // Tabs can come later than those behind them.
        this.tabs.sort((first, second) =>
            first.element.compareDocumentPosition(second.element) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1,
        );
    }

    /**
     * The tab must have been added before: for an index of -1, splice() would drop the last one.
     */
    removeTab(tab: CoreTabComponent): void {
        this.tabs.splice(this.tabs.indexOf(tab), 1);
    }

    protected override async loadTab(tab: CoreTabComponent): Promise<void> {
        // Needs "selected" to name the former tab still. At the first opening there is none to
        // close.
        this.tabs.find(({ id }) => id === this.selected)?.unselectTab();
        tab.selectTab();
    }
}
