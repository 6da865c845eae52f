import { Directive, ElementRef, Input, type OnDestroy, type OnInit } from '@angular/core';
import { defineCustomElement as defineButton } from '@ionic/core/components/ion-button.js';
import { CoreColors } from '@core/singletons/colors';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { Translate } from '@core/singletons/translate';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import { darkModeChanges } from '@core/utils/dark-mode';
import { waitLoadingsDone } from '@core/utils/loadings';
import { getTextSize } from '@core/utils/text-size';
import { getUniqueId } from '@core/utils/values';

const DEFAULT_MAX_HEIGHT = 80;
const MIN_MAX_HEIGHT = 56;

/** What takes a click for itself, so that the block around it stays as it is. */
const CONTROLS = 'a[href], audio, button, input, ion-button, label, select, summary, textarea, video';

/**
 * Folds a block that is taller than a limit, and unfolds it with a tap:
 *
 *     <div [collapsible-item]="120">…</div>
 */
@Directive({
    selector: '[collapsible-item]',
})
export class CoreCollapsibleItemDirective implements OnInit, OnDestroy {
    /** The limit in pixels, for texts of the usual size. Null folds nothing. */
    @Input('collapsible-item') height: number | string | null = DEFAULT_MAX_HEIGHT;

    protected readonly element: HTMLElement;
    protected maxHeight = DEFAULT_MAX_HEIGHT;
    protected expandedHeight = 0;
    protected expanded = false;
    protected toggleExpandEnabled = false;
    protected loadingHeight = false;
    protected domPromise?: CoreCancellablePromise<void>;
    protected visiblePromise?: CoreCancellablePromise<void>;
    private toggle?: HTMLElement;

    /** Ends all listeners. */
    private readonly destroyed = new AbortController();

    // The text directive makes one by hand, on its own element.
    // eslint-disable-next-line @angular-eslint/prefer-inject
    constructor(element: ElementRef<HTMLElement>) {
        this.element = element.nativeElement;
        CoreDirectivesRegistry.register(this.element, this);
        this.element.id = `collapsible-item-${getUniqueId('CoreCollapsibleItemDirective')}`;
        this.listen(this.element, 'click', event => this.elementClicked(event));
        this.listen(this.element, 'scroll', () => this.revealFolded());
    }

    async ngOnInit(): Promise<void> {
        const maxHeight = readMaxHeight(this.height);
        if (maxHeight === undefined) {
            return;
        }

        this.maxHeight = maxHeight * getTextSize();
        this.element.classList.add('collapsible-item');

        await this.waitPageLoaded();
        await this.calculateHeight();
        if (this.destroyed.signal.aborted) {
            return;
        }

        const measure = (): void => void this.calculateHeight();
        const page = CoreDom.closestPage(this.element);
        if (page) {
            this.listen(page, 'ionViewDidEnter', measure);
        }
        // Pictures have no height before they come. Their event doesn't bubble.
        this.listen(this.element, 'load', measure, { capture: true });

        const resizeListener = CoreDom.onWindowResize(measure, 50);
        const darkModeListener = darkModeChanges.subscribe(() => this.setGradientColor());
        this.destroyed.signal.addEventListener('abort', () => {
            resizeListener.off();
            darkModeListener.unsubscribe();
        });
    }

    ngOnDestroy(): void {
        this.destroyed.abort();
        this.domPromise?.cancel();
        this.visiblePromise?.cancel();
    }

    /** Measures the block anew, for instance because it has got another content. */
    async calculateHeight(): Promise<void> {
        if (this.loadingHeight) {
            return;
        }

        this.loadingHeight = true;
        this.visiblePromise = CoreDom.waitToBeVisible(this.element);
        await this.visiblePromise;

        this.element.classList.add('collapsible-loading-height');
        await CoreDirectivesRegistry.waitDirectivesReady(this.element, 'core-format-text');
        // Boxes of a zoomed page are given in the window's pixels, offsets in the page's own.
        this.expandedHeight = this.element.offsetHeight;
        this.element.classList.remove('collapsible-loading-height');

        // What can't be measured is folded, to be on the safe side.
        this.setExpandButtonEnabled(!this.expandedHeight || this.expandedHeight >= this.maxHeight);
        this.setGradientColor();
        this.loadingHeight = false;
    }

    /** Unfolds or folds the block; without a value, it does what it didn't do last time. */
    toggleExpand(expand = !this.expanded): void {
        this.expanded = expand;
        this.element.scrollTo(0, 0);
        this.element.classList.toggle('collapsible-collapsed', !expand);
        this.setHeight(expand ? undefined : this.maxHeight);

        const text = this.toggle?.querySelector('.collapsible-toggle-text');
        if (text) {
            text.textContent = Translate.instant(expand ? 'core.showless' : 'core.showmore');
            this.toggle?.setAttribute('aria-expanded', String(expand));
        }
    }

    elementClicked(event: Event): void {
        if (event.defaultPrevented || !this.toggleExpandEnabled || this.isMeantForContent(event)) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        this.toggleExpand();
    }

    protected async waitPageLoaded(): Promise<void> {
        this.domPromise = CoreDom.waitToBeInDOM(this.element);
        await this.domPromise;

        const page = CoreDom.closestPage(this.element);
        if (page) {
            await waitLoadingsDone(page);
        }
    }

    protected setExpandButtonEnabled(enable: boolean): void {
        this.toggleExpandEnabled = enable;
        this.element.classList.toggle('collapsible-enabled', enable);

        if (!enable || (this.toggle && this.element.contains(this.toggle))) {
            this.setHeight(enable && !this.expanded ? this.maxHeight : undefined);

            return;
        }

        this.toggle = this.createToggle();
        this.element.append(this.toggle);
        this.toggleExpand(this.expanded);
    }

    protected setHeight(height = this.expandedHeight): void {
        if (height > 0) {
            this.element.style.setProperty('--collapsible-height', `${height}px`);
        } else {
            this.element.style.removeProperty('--collapsible-height');
        }
    }

    /** The folded text fades into the colour that is behind it. */
    protected setGradientColor(): void {
        if (!this.toggleExpandEnabled) {
            return;
        }

        for (let element: Element | null = this.element; element; element = element.parentElement) {
            const [red, green, blue, alpha] = CoreColors.getColorRGBA(getComputedStyle(element).backgroundColor);
            if (alpha) {
                this.element.style.setProperty('--background-gradient-rgb', `${red},${green},${blue}`);

                return;
            }
        }
    }

    /** The Tab key and the browser's search reach into the folded part, and then the browser scrolls there. */
    private revealFolded(): void {
        if (this.toggleExpandEnabled && !this.expanded && this.element.scrollTop > 0) {
            this.toggleExpand(true);
            if (this.element.contains(document.activeElement)) {
                document.activeElement?.scrollIntoView({ block: 'nearest' });
            }
        }
    }

    private createToggle(): HTMLElement {
        defineButton();
        const toggle = document.createElement('ion-button');
        toggle.className = 'collapsible-toggle';
        toggle.setAttribute('fill', 'clear');

        const text = document.createElement('span');
        text.className = 'collapsible-toggle-text sr-only';
        const arrow = document.createElement('span');
        arrow.className = 'collapsible-toggle-arrow';
        toggle.append(text, arrow);

        return toggle;
    }

    /** Whether the user works with something in the block, or has just selected a part of its text. */
    private isMeantForContent({ target }: Event): boolean {
        const control = target instanceof Element ? target.closest(CONTROLS) : null;
        if (control && control !== this.element && this.element.contains(control)) {
            return control !== this.toggle;
        }

        const selection = getSelection();

        return selection?.type === 'Range' && selection.containsNode(this.element, true);
    }

    private listen(
        element: Element,
        eventName: string,
        callback: (event: Event) => void,
        options?: AddEventListenerOptions,
    ): void {
        element.addEventListener(eventName, callback, { ...options, signal: this.destroyed.signal });
    }
}

function readMaxHeight(height: number | string | null | undefined): number | undefined {
    const number = height === '' ? DEFAULT_MAX_HEIGHT : typeof height === 'string' ? parseInt(height, 10) : height;
    if (typeof number !== 'number' || isNaN(number)) {
        return undefined;
    }

    return number < MIN_MAX_HEIGHT ? DEFAULT_MAX_HEIGHT : number;
}
