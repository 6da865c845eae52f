import {
    ApplicationRef,
    Component,
    createComponent,
    ElementRef,
    EnvironmentInjector,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
} from '@angular/core';
import { CoreContextMenuComponent } from '@core/components/context-menu/context-menu';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreLogger } from '@core/singletons/logger';

const BUTTON_HIDDEN_CLASS = 'core-navbar-button-hidden';

/**
 * Puts buttons into the header of the page around it, from however deep inside:
 *
 *     <core-navbar-buttons slot="end"><ion-button>…</ion-button></core-navbar-buttons>
 */
@Component({
    selector: 'core-navbar-buttons',
    template: '<ng-content />',
    styles: ':host:not(.core-navbar-buttons-in-page) { display: none !important; }',
})
export class CoreNavBarButtonsComponent implements OnInit, OnDestroy {
    /** Hides all its buttons. */
    @Input()
    set hidden(value: boolean | string | undefined) {
        this.allButtonsHidden = value === '' || value === true || value === 'true';
        this.showHideAllElements();
    }

    protected allButtonsHidden = false;
    protected forceHidden = false;
    protected movedChildren: Node[] = [];
    protected mergedContextMenu?: CoreContextMenuComponent;
    protected createdMainContextMenuElement?: HTMLElement;
    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly logger = CoreLogger.getInstance('CoreNavBarButtonsComponent');
    private readonly appRef = inject(ApplicationRef);
    private readonly injector = inject(EnvironmentInjector);
    private isDestroyed = false;

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    async ngOnInit(): Promise<void> {
        try {
            const header = await this.searchHeader();
            if (!this.isDestroyed) {
                this.place(header);
            }
        } catch (error) {
            this.logger.error(error);
            this.stayInPage();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        for (const child of this.movedChildren) {
            if (child !== this.createdMainContextMenuElement) {
                child.parentNode?.removeChild(child);
            }
        }
        this.mergedContextMenu?.removeMergedItems();
    }

    /** Hides the buttons whatever `hidden` says: tabs show only the buttons of the open one. */
    forceHide(value: boolean): void {
        this.forceHidden = value;
        this.showHideAllElements();
    }

    protected place(header: HTMLElement): void {
        const slot = this.element.getAttribute('slot') ?? this.element.parentElement?.getAttribute('slot');
        const selector = slot ? `ion-buttons[slot="${CSS.escape(slot)}"]` : 'ion-buttons';
        const container = header.querySelector<HTMLElement>(selector);
        if (!container) {
            this.logger.warn('The header was found, but it has no buttons of the right kind', selector);
            this.stayInPage();

            return;
        }

        this.mergeContextMenus(container);
        this.movedChildren = CoreDomUtils.moveChildren(this.element, container, this.element.hasAttribute('prepend'));
        // Tabs tell only those that are there when they are opened or closed.
        this.forceHidden ||= !!this.element.closest('core-tab:not(.selected)');
        this.showHideAllElements();

        // The menu is the last button, but for the user's own.
        const menu = container.querySelector('core-context-menu');
        const userMenu = container.querySelector('core-user-menu-button');
        if (menu && userMenu) {
            userMenu.before(menu);
        } else {
            menu?.parentElement?.append(menu);
        }
    }

    /** Without a place in a header the buttons can be used where they are. */
    private stayInPage(): void {
        this.element.classList.add('core-navbar-buttons-in-page');
        this.movedChildren = [...this.element.childNodes];
        this.showHideAllElements();
    }

    protected mergeContextMenus(container: HTMLElement): void {
        const menuElement = this.element.querySelector<HTMLElement>('core-context-menu');
        if (!menuElement) {
            return;
        }

        const mainMenuElement = container.querySelector<HTMLElement>('core-context-menu');
        const mainMenu = mainMenuElement
            ? CoreDirectivesRegistry.resolve(mainMenuElement, CoreContextMenuComponent)
            : this.createMainContextMenu(container);
        const menu = CoreDirectivesRegistry.resolve(menuElement, CoreContextMenuComponent);

        if (mainMenu && menu) {
            this.mergedContextMenu = menu;
            menu.mergeContextMenus(mainMenu);
            menuElement.remove();
        }
    }

    /** The header's menu outlives the part of the page that asked for it, so it belongs to the app and not to this component. */
    protected createMainContextMenu(container: HTMLElement): CoreContextMenuComponent {
        const menu = createComponent(CoreContextMenuComponent, { environmentInjector: this.injector });
        this.appRef.attachView(menu.hostView);
        // An icon that is in the page before it has its picture looks for one by its name, and shows that it has found none.
        NgZone.run(() => menu.changeDetectorRef.detectChanges());
        this.createdMainContextMenuElement = menu.location.nativeElement as HTMLElement;
        this.element.append(this.createdMainContextMenuElement);
        onRemoved(container, () => menu.destroy());

        return menu.instance;
    }

    /** The header of the innermost page around it that shows one. */
    protected async searchHeader(): Promise<HTMLElement> {
        await CoreDom.waitToBeInDOM(this.element);

        let current: HTMLElement | null = this.element;
        while (current?.parentElement) {
            const page = CoreDom.closestPage(current.parentElement);
            const header = findHeader(page) ?? findHeader(current.closest('ion-content')?.parentElement);
            if (header) {
                return header;
            }

            current = page;
        }

        throw new Error('Header not found.');
    }

    protected showHideAllElements(): void {
        const isHidden = this.forceHidden || this.allButtonsHidden;

        for (const child of this.movedChildren) {
            if (child instanceof HTMLElement && child !== this.createdMainContextMenuElement) {
                this.showHideElement(child, isHidden);
            }
        }

        if (isHidden) {
            this.mergedContextMenu?.removeMergedItems();
        } else {
            this.mergedContextMenu?.restoreMergedItems();
        }
    }

    protected showHideElement(element: HTMLElement, isHidden: boolean): void {
        element.classList.toggle(BUTTON_HIDDEN_CLASS, isHidden);
    }
}

function findHeader(page?: HTMLElement | null): HTMLElement | undefined {
    return [...(page?.children ?? [])].find(
        (child): child is HTMLElement => child.tagName === 'ION-HEADER' && getComputedStyle(child).display !== 'none',
    );
}

/** Calls back when the element leaves the document, by itself or with what is around it. */
function onRemoved(element: HTMLElement, callback: () => void): void {
    const observer = new MutationObserver(() => {
        if (!element.isConnected) {
            observer.disconnect();
            callback();
        }
    });

    for (let parent = element.parentElement; parent; parent = parent.parentElement) {
        observer.observe(parent, { childList: true });
    }
}
