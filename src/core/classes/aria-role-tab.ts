import { CorePlatform } from '@core/services/platform';

export interface SelectableTab {
    id: string;
    /** What `keyDown` and `selectTab` know the tab by. */
    findIndex: string;
}

/**
 * Lets the keyboard work a list of tabs: arrows move to the neighbours, Home and End to the ends, and Enter and the space
 * bar select.
 *
 *     <button role="tab" [id]="tab.id + '-tab'" (keydown)="tabAction.keyDown(tab.id, $event)">
 */
export abstract class CoreAriaRoleTab<T = unknown> {
    constructor(protected readonly componentInstance: T) {}

    /** The tabs that can be reached, in the order of their buttons. */
    abstract getSelectableTabs(): SelectableTab[];

    abstract selectTab(findIndex: string, event?: Event): unknown;

    /** Whether the buttons stand side by side, not one below the other. */
    isHorizontal(): boolean {
        return true;
    }

    /** Takes a key that was pressed on a tab's button. */
    keyDown(findIndex: string, event: KeyboardEvent): void {
        if (event.altKey || event.ctrlKey || event.metaKey) {
            return;
        }
        if (event.key === 'Enter' || event.key === ' ') {
            // Otherwise the browser clicks the button as well.
            event.preventDefault();
            if (!event.repeat) {
                this.selectTab(findIndex, event);
            }

            return;
        }

        const tabs = this.getSelectableTabs();
        const target = this.findTarget(
            event.key,
            tabs.findIndex(tab => tab.findIndex === findIndex),
            tabs.length,
        );

        if (target !== undefined) {
            event.preventDefault();
            event.stopPropagation();
            this.getButton(tabs[target])?.focus();
        }
    }

    protected getButton(tab: SelectableTab): HTMLElement | null {
        return document.getElementById(`${tab.id}-tab`);
    }

    private findTarget(key: string, current: number, count: number): number | undefined {
        const [previous, next] = !this.isHorizontal()
            ? ['ArrowUp', 'ArrowDown']
            : CorePlatform.isRTL
              ? ['ArrowRight', 'ArrowLeft']
              : ['ArrowLeft', 'ArrowRight'];

        switch (key) {
            case previous:
                return (current - 1 + count) % count;
            case next:
                return (current + 1) % count;
            case 'Home':
                return 0;
            case 'End':
                return count - 1;
            default:
                return undefined;
        }
    }
}
