import { CoreAriaRoleTab, type SelectableTab } from '@core/classes/aria-role-tab';
import type { CoreMainMenuPage } from '../pages/menu/menu';

/** Lets the keyboard move along the bar of the main menu. */
export class CoreMainMenuRoleTab extends CoreAriaRoleTab<CoreMainMenuPage> {
    getSelectableTabs(): SelectableTab[] {
        const { tabs, morePageName } = this.componentInstance;

        return [
            ...tabs.filter(({ hide }) => !hide).map(({ id, page }) => ({ id: id || page, findIndex: page })),
            { id: morePageName, findIndex: morePageName },
        ];
    }

    override isHorizontal(): boolean {
        return this.componentInstance.tabsPlacement === 'bottom';
    }

    selectTab(tabId: string): void {
        void this.componentInstance.mainTabs?.select(tabId);
    }

    override keyDown(findIndex: string, event: KeyboardEvent): void {
        // The buttons of the bar select by themselves.
        if (event.key !== 'Enter' && event.key !== ' ') {
            super.keyDown(findIndex, event);
        }
    }

    /** Only the link inside Ionic's button can have the focus. */
    protected override getButton(tab: SelectableTab): HTMLElement | null {
        // Ionic gives its buttons ids of its own, for some of them after ours.
        const button = super.getButton(tab) ?? document.getElementById(`tab-button-${tab.findIndex}`);

        return button?.shadowRoot?.querySelector('a') ?? null;
    }
}
