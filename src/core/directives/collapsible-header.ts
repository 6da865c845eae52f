/*
 * Ties the look of a page title to how far the content is scrolled. Once the page is entered and
 * loaded, the directive lays a movable copy over the large title, finds the content that scrolls
 * and listens to it. A scroll becomes a progress from 0 to 1, written to CSS properties, and
 * reaching or leaving 1 sets a class and triggers an event. With tabs, the tracked content changes
 * with the open one. One abort controller lasts as long as the directive, another as long as the
 * current content is tracked.
 */
import {
    Directive,
    ElementRef,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    type OnInit,
    type SimpleChange,
} from '@angular/core';
import { CoreTabsOutletComponent } from '@core/components/tabs-outlet/tabs-outlet';
import { CorePlatform } from '@core/services/platform';
import { focusTitle } from '@core/services/utils/dom/page-focus';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CoreMath } from '@core/singletons/math';
import { waitLoadingsDone } from '@core/utils/loadings';
import { CorePromisedValue } from '@core/utils/promised-value';
import { wait } from '@core/utils/timing';
import { isFalseOrZero } from '@core/utils/values';

/** The title of a page has moved into the bar at the top, or back. */
export const COLLAPSIBLE_HEADER_UPDATED = 'collapsible_header_updated';

/**
 * Types the payload for `CoreEvents`. The key must match the text of the constant above.
 */
declare module '@core/singletons/events' {
    interface CoreEventsData {
        collapsible_header_updated: { collapsed: boolean };
    }
}

const ENTER_TIMEOUT = 5000;
const COLLAPSED_CLASS = 'collapsible-header-page-is-collapsed';
const ORIGINAL_TITLE_CLASS = 'collapsible-header-original-title';
const FLOATING_TITLE_CLASS = 'collapsible-header-floating-title';
/**
 * The first match in the page is taken, so an outer content with this class is passed over in
 * favour of one nested in it.
 */
const CONTENT_SELECTOR = 'ion-content:not(.disable-scroll-y)';
const EXPANDED_SELECTOR = 'ion-item[collapsible]';

/**
 * Shows the title of a page large, and moves it into the bar at the top while the user scrolls. The large one stands at the
 * beginning of the content, or above tabs with a content each:
 *
 *     <ion-header collapsible>… <ion-title><h1>Title</h1></ion-title></ion-header>
 *     <ion-content>
 *         <ion-item collapsible><ion-label><h1>Title</h1></ion-label></ion-item>
 */
@Directive({ selector: 'ion-header[collapsible]' })
export class CoreCollapsibleHeaderDirective implements OnChanges, OnDestroy, OnInit {
    @Input() collapsible: boolean | string | number = true;

    /** Whether the title may be large now. */
    protected enabled = true;
    protected page?: HTMLElement;
    protected expandedHeader?: HTMLElement;
    protected content?: HTMLIonContentElement;
    protected readonly collapsedHeader: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly enteredPromise = new CorePromisedValue<void>();
    private readonly logger = CoreLogger.getInstance('CoreCollapsibleHeaderDirective');
    private setUp?: Promise<void>;
    private scrollElement?: HTMLElement;
    /** Ends the listeners on the content. */
    private tracking?: AbortController;
    private readonly destroyed = new AbortController();

    ngOnInit(): void {
        this.collapsedHeader.parentElement?.addEventListener('ionViewDidEnter', () => this.enteredPromise.resolve(), {
            once: true,
            signal: this.destroyed.signal,
        });
        // Later steps only ask whether the value is truthy, and the attribute text 'false' would
        // be.
        this.collapsible = this.enabled = !isFalseOrZero(this.collapsible);
        this.init().catch(error => this.logger.warn(error));
    }

    ngOnChanges({ collapsible }: Record<string, SimpleChange>): void {
        if (collapsible && !collapsible.firstChange) {
            this.changeCollapsible().catch(error => this.logger.warn(error));
        }
    }

    ngOnDestroy(): void {
        this.destroyed.abort();
        this.tracking?.abort();
    }

    /** Sets the header up, once. Only what had no large title yet is tried again. */
    protected init(): Promise<void> {
        // While the header is off nothing is stored, so switching it on later still sets it up.
        // Further calls get the same promise, and a setup that has failed for another reason than
        // a missing large title isn't repeated.
        this.setUp ??= this.collapsible ? this.initialize() : undefined;

        return this.setUp ?? Promise.resolve();
    }

    protected async initialize(): Promise<void> {
        const page = this.initializePage();
        await Promise.all([
            this.enteredPromise,
            waitFormatTextsRendered(this.collapsedHeader),
            this.initializeExpandedHeader(page),
        ]);
        // The directive may be gone after the wait. Observers made now would never be
        // disconnected, because the abort event they rely on has already passed.
        if (this.destroyed.signal.aborted) {
            return;
        }

        this.initializeFloatingTitle();
        this.listenEvents();
        await this.initializeContent(page);
    }

    protected initializePage(): HTMLElement {
        const page = this.collapsedHeader.parentElement;
        if (!page) {
            throw new Error("[collapsible-header] Couldn't get page");
        }

        this.page = page;
        page.classList.add('collapsible-header-page');

        // Without a limit, a page that is never entered would leave the setup pending in silence.
        // The rejection ends it and gets it logged.
        const timer = setTimeout(
            () =>
                this.enteredPromise.reject(
                    new Error('[collapsible-header] Waiting for the page to be entered timed out'),
                ),
            ENTER_TIMEOUT,
        );
        this.destroyed.signal.addEventListener('abort', () => clearTimeout(timer));

        return page;
    }

    protected async initializeExpandedHeader(page: HTMLElement): Promise<void> {
        await waitLoadingsDone(page);
        await CoreDirectivesRegistry.waitDirectivesReady(page, 'core-tabs, core-tabs-outlet');
        // What the open tabs show.
        await waitLoadingsDone(page);

        const expandedHeader = page.querySelector<HTMLElement>(EXPANDED_SELECTOR);
        if (!expandedHeader) {
            // `init` has stored its promise by now, because the waits above let it return first.
            // Clearing the field makes the next `init` begin anew. Until then the progress 1 shows
            // the title in the bar.
            this.setUp = undefined;
            this.enabled = false;
            this.setEnabled(false);
            this.awaitExpandedHeader(page).catch(error => this.logger.warn(error));
            throw new Error("[collapsible-header] Couldn't initialize expanded header");
        }

        this.expandedHeader = expandedHeader;
        expandedHeader.classList.add('collapsible-header-expanded');
        await waitFormatTextsRendered(expandedHeader);
    }

    /** A page that couldn't be loaded gets its large title when somebody tries again. */
    private async awaitExpandedHeader(page: HTMLElement): Promise<void> {
        const { signal } = this.destroyed;
        if (signal.aborted) {
            return;
        }

        const header = CoreDom.waitToBeInsideElement(page, EXPANDED_SELECTOR);
        signal.addEventListener('abort', () => header.cancel());
        await header;
        await this.changeCollapsible();
    }

    protected listenEvents(): void {
        // Inserting the copy is itself a change in the observed tree and leads here once more. It
        // ends there, because the copy then equals the title and nothing is inserted. Classes and
        // styles aren't observed, so setting them starts no new round.
        const titleObserver = new MutationObserver(() => this.initializeFloatingTitle());
        // Behind a spinner it has no size: what was scrolled meanwhile counts when it is there again.
        const sizeObserver = new ResizeObserver(() => {
            this.initializeFloatingTitle();
            this.onScroll();
        });
        if (this.expandedHeader) {
            titleObserver.observe(this.expandedHeader, { characterData: true, childList: true, subtree: true });
            sizeObserver.observe(this.expandedHeader);
        }

        const resizeListener = CoreDom.onWindowResize(() => this.initializeFloatingTitle(), 50);
        this.destroyed.signal.addEventListener('abort', () => {
            titleObserver.disconnect();
            sizeObserver.disconnect();
            resizeListener.off();
        });
    }

    /** Lays a copy over the large title. The copy moves to the bar; the title keeps its place. Screen readers read the bar's. */
    protected initializeFloatingTitle(): void {
        // The copy stands before the title, so a plain search for `h1` would find the copy. The
        // marked original is looked for first, then, on the first call, one without a mark.
        const title =
            this.expandedHeader?.querySelector<HTMLElement>(`h1.${ORIGINAL_TITLE_CLASS}`) ??
            this.expandedHeader?.querySelector<HTMLElement>(`h1:not(.${FLOATING_TITLE_CLASS})`);
        const barTitle = this.collapsedHeader.querySelector('h1');
        if (!title || !barTitle) {
            return;
        }

        title.classList.add(ORIGINAL_TITLE_CLASS);
        title.ariaHidden = 'true';
        // The focus mustn't stay on an element that is hidden from screen readers.
        if (this.page && document.activeElement === title) {
            focusTitle(this.page);
        }

        let copy = title.parentElement?.querySelector<HTMLElement>(`.${FLOATING_TITLE_CLASS}`);
        // Without a copy the left side is undefined, which differs from any markup, so the first
        // call makes one. An unchanged copy is kept and only measured again.
        if (copy?.innerHTML !== title.innerHTML) {
            copy?.remove();
            copy = title.cloneNode(true) as HTMLElement;
            copy.classList.replace(ORIGINAL_TITLE_CLASS, FLOATING_TITLE_CLASS);
            title.before(copy);
        }

        const side = CorePlatform.isRTL ? 'right' : 'left';
        // With the bar's title at 64 and the large one at 16, the shift is 48 pixels. Boxes
        // include the zoom and style lengths don't: at zoom 2 the difference is 96, and 96 / 2 is
        // 48 again. Fonts of 18 and 24 pixels give the scale 0.75. The original is measured and
        // not the copy, so it doesn't matter how far the copy has moved.
        const distance = barTitle.getBoundingClientRect()[side] - title.getBoundingClientRect()[side];
        copy.style.transformOrigin = `${side} bottom`;
        copy.style.setProperty('--collapsible-header-title-shift', `${distance / title.currentCSSZoom}px`);
        copy.style.setProperty(
            '--collapsible-header-title-scale',
            String(parseFloat(getComputedStyle(barTitle).fontSize) / parseFloat(getComputedStyle(title).fontSize)),
        );
    }

    protected async initializeContent(page: HTMLElement): Promise<void> {
        const outlet = CoreDirectivesRegistry.resolve(
            page.querySelector('core-tabs-outlet'),
            CoreTabsOutletComponent,
        )?.getOutlet();

        if (!outlet) {
            const content = page.querySelector<HTMLIonContentElement>(CONTENT_SELECTOR);
            if (!content) {
                throw new Error("[collapsible-header] Couldn't get content");
            }

            return this.trackContentScroll(content);
        }

        const update = (): Promise<void> =>
            this.updateContent(outlet.activatedView?.element.querySelector<HTMLIonContentElement>(CONTENT_SELECTOR));
        // Subscribed before the first update, so that a tab opened during its wait isn't missed.
        const activations = outlet.activateEvents.subscribe(() => void update());
        this.destroyed.signal.addEventListener('abort', () => activations.unsubscribe());

        await update();
    }

    protected async updateContent(content?: HTMLIonContentElement | null): Promise<void> {
        // Null and undefined both mean that there is no content. The same content is left alone,
        // so it doesn't get a second listener.
        if ((content ?? undefined) === this.content) {
            return;
        }

        this.tracking?.abort();
        this.content = undefined;
        this.scrollElement = undefined;
        if (content) {
            await this.trackContentScroll(content);
        }
    }

    protected async trackContentScroll(content: HTMLIonContentElement): Promise<void> {
        this.content = content;
        // Made before the wait, so that another tab or the end of the directive can abort it
        // meanwhile. The signal is held locally, because the field may belong to a newer content
        // afterwards.
        this.tracking = new AbortController();
        const { signal } = this.tracking;
        const isAbove = !content.contains(this.expandedHeader ?? null);
        this.expandedHeader?.classList.toggle('collapsible-header-above-content', isAbove);
        content.classList.toggle('collapsible-header-content', isAbove);

        const scrollElement = await content.getScrollElement();
        if (signal.aborted) {
            return;
        }

        this.scrollElement = scrollElement;
        // The content may be scrolled already, like a tab that was open before. Its position
        // counts at once, without waiting for an event.
        this.onScroll();
        // It moves titles only: nothing has to be drawn anew. Ionic's own event misses what is scrolled before the content has been
        // drawn with `scrollEvents`.
        NgZone.runOutsideAngular(() => scrollElement.addEventListener('scroll', () => this.onScroll(), { signal }));
    }

    /** The title is in the bar when as much has been scrolled as the large one is high. */
    protected onScroll(): void {
        const height = this.expandedHeader?.offsetHeight;
        // A hidden title has the height 0: the last state stays, and nothing is divided by 0.
        if (!this.enabled || !height || !this.scrollElement) {
            return;
        }

        // An elastic scroll can give positions below 0. With a height of 60, -10 gives 0, 30 gives
        // 0.5, and 200 is cut to 60 and gives exactly 1, which the comparison in `setProgress`
        // needs.
        const offset = CoreMath.clamp(this.scrollElement.scrollTop, 0, height);
        this.page?.style.setProperty('--collapsible-header-height', `${height}px`);
        this.content?.style.setProperty('--collapsible-header-offset', `${offset}px`);
        this.setProgress(offset / height);
    }

    protected setProgress(progress: number): void {
        this.page?.style.setProperty('--collapsible-header-progress', String(progress));
        this.setCollapsed(progress === 1);
    }

    protected setEnabled(enable: boolean): void {
        // Once the user has scrolled, the position tells what to show.
        if (!enable || !this.scrollElement?.scrollTop) {
            this.setProgress(enable ? 0 : 1);
        }
    }

    protected setCollapsed(collapsed: boolean): void {
        // Triggers on a real change only: going from 0.2 to 0.5, or staying at 1, tells nobody.
        if (this.page && this.page.classList.contains(COLLAPSED_CLASS) !== collapsed) {
            this.page.classList.toggle(COLLAPSED_CLASS, collapsed);
            CoreEvents.trigger(COLLAPSIBLE_HEADER_UPDATED, { collapsed });
        }
    }

    /**
     * Serves a changed input and also a large title that has appeared late. In the second case the
     * input is a boolean already and keeps its value, while `enabled` is restored from it and
     * `init` tries the setup again.
     */
    private async changeCollapsible(): Promise<void> {
        this.collapsible = this.enabled = !isFalseOrZero(this.collapsible);
        await this.init();
        // What is drawn together with the change can still move the content.
        await wait(200);
        this.setEnabled(this.enabled);
    }
}

function waitFormatTextsRendered(element: Element): Promise<void> {
    return CoreDirectivesRegistry.waitDirectivesReady(element, 'core-format-text');
}
