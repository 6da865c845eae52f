import {
    type AfterContentChecked,
    type AfterViewInit,
    booleanAttribute,
    Directive,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    numberAttribute,
    type OnDestroy,
    Output,
} from '@angular/core';
import type { BackButtonEvent } from '@ionic/core';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { BackPriority } from '@core/utils/back-button';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreAriaRoleTab, type SelectableTab } from './aria-role-tab';

export interface TabItem {
    id?: string;
    /** Only enabled tabs have a button. */
    enabled?: boolean;
    /** A text or its language key. */
    title?: string;
    icon?: string;
    class?: string;
}

/** Base of tabs with a bar of buttons. It knows which one is open, and opens others; subclasses show what is in them. */
@Directive()
export abstract class CoreTabsBaseComponent<T extends TabItem = TabItem>
    implements AfterContentChecked, AfterViewInit, OnDestroy
{
    /** Position of the tab that opens first. */
    @Input({ transform: numberAttribute }) selectedIndex = 0;

    /** Whether the tabs can be shown. */
    @Input({ transform: booleanAttribute }) hideUntil = false;

    /** Emits the tab that has been opened. */
    @Output() readonly ionChange = new EventEmitter<T>();

    tabs: T[] = [];
    selected?: string;

    readonly tabAction = new CoreTabsRoleTab(this);
    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly onReadyPromise = new CorePromisedValue<void>();
    protected isCurrentView = true;
    protected firstSelectedTab?: string;
    protected selectHistory: string[] = [];
    /** The tab that is about to be shown. */
    protected loadingTab?: string;
    private shownTabs = '';
    private readonly destroyed = new AbortController();

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    /** A single tab needs no bar. */
    get hideTabs(): boolean {
        return this.getEnabledTabs().length <= 1;
    }

    ngAfterContentChecked(): void {
        // Owners change the list in place, too.
        const shownTabs = this.hideUntil
            ? this.getEnabledTabs()
                  .map(tab => tab.id)
                  .join()
            : '';

        if (shownTabs !== this.shownTabs) {
            this.shownTabs = shownTabs;
            void this.init();
        }
    }

    ngAfterViewInit(): void {
        const page = CoreDom.closestPage(this.element);
        const options = { signal: this.destroyed.signal };
        page?.addEventListener('ionViewDidEnter', () => this.ionViewDidEnter(), options);
        page?.addEventListener('ionViewDidLeave', () => this.ionViewDidLeave(), options);
        this.isCurrentView = !page?.classList.contains('ion-page-hidden');

        document.addEventListener(
            'ionBackButton',
            event => this.isCurrentView && this.backButtonClicked(event as BackButtonEvent),
            options,
        );
    }

    ngOnDestroy(): void {
        this.destroyed.abort();
        // Whoever waits for the page must not wait for ever.
        this.onReadyPromise.resolve();
    }

    /** Called when the page has been entered. Pages may call it themselves: it counts once. */
    ionViewDidEnter(): void {
        if (!this.isCurrentView) {
            this.isCurrentView = true;
            void this.pageEntered();
            void this.init();
        }
    }

    ionViewDidLeave(): void {
        if (this.isCurrentView) {
            this.isCurrentView = false;
            this.pageLeft();
        }
    }

    /** Resolves when the first tab is open. */
    async ready(): Promise<void> {
        await this.onReadyPromise;
    }

    async selectTab(tabId: string | number, event?: Event): Promise<void> {
        // Templates can give numbers.
        const index = this.tabs.findIndex(({ id }) => String(id) === String(tabId));

        if (index >= 0) {
            await this.selectByIndex(index, event);
        }
    }

    /** Opens the tab at a position in `tabs`. */
    async selectByIndex(index: number, event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();

        const tab = this.tabs[index] ?? (this.selected === undefined ? this.tabs[0] : undefined);
        if (!tab?.enabled || tab.id === undefined || tab.id === this.selected || tab.id === this.loadingTab) {
            return;
        }

        this.loadingTab = tab.id;
        try {
            const isShown = await this.loadTab(tab);
            if (this.loadingTab === tab.id && isShown !== false) {
                this.tabSelected(tab);
            }
        } finally {
            if (this.loadingTab === tab.id) {
                this.loadingTab = undefined;
            }
            this.onReadyPromise.resolve();
        }
    }

    getEnabledTabs(): T[] {
        return this.tabs.filter(tab => tab.enabled);
    }

    /** Shows what is in the tab. False if that was not possible. */
    protected abstract loadTab(tab: T): Promise<boolean | void>;

    /** Opens a tab if none is open that can be. */
    protected async init(): Promise<void> {
        // The round of drawing under way has to end first.
        await Promise.resolve();

        const tabs = this.getEnabledTabs();
        if (!this.hideUntil || !this.isCurrentView || tabs.some(tab => tab.id === this.selected)) {
            return;
        }

        const tab = this.calculateInitialTab();
        if (tab?.id !== undefined) {
            this.firstSelectedTab = tab.id;
            await this.selectTab(tab.id);
        }
    }

    protected calculateInitialTab(): T | undefined {
        const tab = this.tabs[this.selectedIndex];

        return tab?.enabled ? tab : this.getEnabledTabs()[0];
    }

    protected tabSelected(tab: T): void {
        this.selected = tab.id;
        this.selectHistory.push(tab.id ?? '');
        this.ionChange.emit(tab);
    }

    protected async pageEntered(): Promise<void> {
        // For subclasses.
    }

    protected pageLeft(): void {
        // For subclasses.
    }

    /** Goes back through the tabs that were open, then to the first one. */
    protected backButtonClicked(event: BackButtonEvent): void {
        event.detail.register(BackPriority.TAB, processNextHandler => {
            const previous = this.selectHistory[this.selectHistory.length - 2];

            if (previous !== undefined) {
                this.selectHistory = this.selectHistory.filter(id => id !== this.selected && id !== previous);
                void this.selectTab(previous);
            } else if (this.firstSelectedTab !== undefined && this.firstSelectedTab !== this.selected) {
                this.selectHistory = [];
                void this.selectTab(this.firstSelectedTab);
            } else {
                processNextHandler();
            }
        });
    }
}

/** Lets the keyboard work the bar. */
class CoreTabsRoleTab extends CoreAriaRoleTab<Pick<CoreTabsBaseComponent, 'getEnabledTabs' | 'selectTab'>> {
    override selectTab(tabId: string, event?: Event): Promise<void> {
        return this.componentInstance.selectTab(tabId, event);
    }

    override getSelectableTabs(): SelectableTab[] {
        return this.componentInstance.getEnabledTabs().map(({ id = '' }) => ({ id, findIndex: id }));
    }
}
