import { Directive, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import type { ListenerHandle } from '@core/singletons/events';
import { CoreMath } from '@core/singletons/math';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import { waitLoadingsDone } from '@core/utils/loadings';
import { getUniqueId, isFalseOrZero } from '@core/utils/values';

/**
 * Keeps a bar at the bottom of the page's content. It folds away while the user scrolls down, and comes back on the way up:
 *
 *     <ion-content>… <div collapsible-footer>…</div></ion-content>
 */
@Directive({ selector: '[collapsible-footer]', host: { slot: 'fixed' } })
export class CoreCollapsibleFooterDirective implements OnInit, OnDestroy {
    /** Whether the bar is whole also at the end of the content. */
    @Input() appearOnBottom?: boolean | string | number = false;

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly id = String(getUniqueId('CoreCollapsibleFooterDirective'));
    protected initialHeight = 48;
    /** What stays of the folded bar. */
    protected finalHeight = 0;
    protected previousHeight = 0;
    protected previousTop = 0;
    protected initialPaddingBottom = '0px';
    protected loadingHeight = false;
    protected content?: HTMLIonContentElement;
    protected domPromise?: CoreCancellablePromise<void>;
    protected slotPromise?: CoreCancellablePromise<void>;
    protected viewportPromise?: CoreCancellablePromise<void>;
    protected resizeListener?: ListenerHandle;
    /** Ends the listeners on the content and its page; there are none while another bar of the content has them. */
    private listening?: AbortController;
    private isDestroyed = false;

    async ngOnInit(): Promise<void> {
        this.appearOnBottom = this.appearOnBottom !== undefined && !isFalseOrZero(this.appearOnBottom);

        this.domPromise = CoreDom.waitToBeInDOM(this.element);
        await this.domPromise;
        this.content = CoreDom.closest<HTMLIonContentElement>(this.element, 'ion-content') ?? undefined;
        if (this.content) {
            this.content.dataset['collapsibleFooterId'] = this.id;
            await waitLoadingsDone(this.content);
        }
        await CoreDirectivesRegistry.waitDirectivesReady(this.element, 'core-format-text');
        if (this.isDestroyed) {
            return;
        }

        // Only now: what is inside a loading component waits there with the rest.
        this.slotPromise = CoreDom.slotOnContent(this.element);
        await this.slotPromise;
        await this.calculateHeight();
        if (!this.isDestroyed) {
            this.resizeListener = CoreDom.onWindowResize(() => void this.calculateHeight(), 50);
            await this.listenEvents();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.domPromise?.cancel();
        this.slotPromise?.cancel();
        this.viewportPromise?.cancel();
        this.resizeListener?.off();
        // It no longer stands where its template put it.
        this.element.remove();

        if (!this.listening || !this.content) {
            return;
        }

        this.listening.abort();
        this.content.classList.remove('has-collapsible-footer', 'core-footer-shadow');
        this.content.style.setProperty('--padding-bottom', this.initialPaddingBottom);

        if (this.content.dataset['collapsibleFooterId'] !== this.id) {
            // A newer bar came while this one was still there.
            const bar = this.content.querySelector(':scope > [slot="fixed"].is-active');
            void CoreDirectivesRegistry.resolve(bar, CoreCollapsibleFooterDirective)?.listenEvents();
        }
    }

    protected async calculateHeight(): Promise<void> {
        if (this.loadingHeight) {
            return;
        }

        this.loadingHeight = true;
        // The whole bar comes back.
        this.element.classList.remove('is-active');
        this.viewportPromise = CoreDom.waitToBeInViewport(this.element);
        await this.viewportPromise;
        this.initialHeight = this.element.offsetHeight || this.initialHeight;

        const moduleNavigation = this.element.querySelector<HTMLElement>('core-course-module-navigation');
        if (moduleNavigation) {
            this.element.classList.add('has-module-nav');
            this.finalHeight = this.initialHeight - moduleNavigation.offsetHeight;
        }

        this.content?.style.setProperty('--core-collapsible-footer-max-height', `${this.initialHeight}px`);
        this.element.classList.add('is-active');
        this.setBarHeight(this.initialHeight);
        this.loadingHeight = false;
    }

    /** Follows the scroll of the content, unless another bar does already. */
    protected async listenEvents(): Promise<void> {
        const content = this.content;
        if (!content || content.classList.contains('has-collapsible-footer')) {
            return;
        }

        this.listening = new AbortController();
        const { signal } = this.listening;
        content.classList.add('has-collapsible-footer');
        this.initialPaddingBottom = content.style.getPropertyValue('--padding-bottom') || this.initialPaddingBottom;
        content.style.setProperty(
            '--padding-bottom',
            `calc(${this.initialPaddingBottom} + var(--core-collapsible-footer-max-height, 0px))`,
        );

        const scrollElement = await content.getScrollElement();
        if (signal.aborted) {
            return;
        }

        content.scrollEvents = true;
        content.classList.toggle('core-footer-shadow', !CoreDom.scrollIsBottom(scrollElement));

        // It moves the bar only: nothing has to be drawn anew.
        NgZone.runOutsideAngular(() => {
            const onContent = (eventName: string, callback: () => void): void =>
                // Contents inside this one tell about their scroll here, too.
                content.addEventListener(eventName, event => event.target === content && callback(), { signal });

            onContent('ionScroll', () => this.onScroll(scrollElement));
            onContent('ionScrollEnd', () => this.finishMovement());
            content.addEventListener('keyup', event => event.key === 'Tab' && this.revealFocus(), { signal });
            CoreDom.closestPage(content)?.addEventListener('ionViewDidEnter', () => void this.calculateHeight(), {
                signal,
            });
        });
    }

    protected onScroll(scrollElement: HTMLElement): void {
        const { scrollTop } = scrollElement;
        const isWhole = scrollTop <= 0 || (this.appearOnBottom && CoreDom.scrollIsBottom(scrollElement));

        this.setBarHeight(
            isWhole
                ? this.initialHeight
                : CoreMath.clamp(
                      this.previousHeight - (scrollTop - this.previousTop),
                      this.finalHeight,
                      this.initialHeight,
                  ),
        );
        this.previousTop = scrollTop;
    }

    protected setBarHeight(height: number): void {
        this.element.classList.toggle('footer-collapsed', height <= this.finalHeight);
        this.element.classList.toggle('footer-expanded', height >= this.initialHeight);
        this.content?.style.setProperty('--core-collapsible-footer-height', `${height}px`);
        this.previousHeight = height;
    }

    /** A bar that is less than half there goes, any other comes back. */
    private finishMovement(): void {
        const { previousHeight, initialHeight, finalHeight } = this;

        if (previousHeight > finalHeight && previousHeight < initialHeight) {
            const isMostlyFolded = previousHeight - finalHeight < (initialHeight - finalHeight) / 2;
            this.setBarHeight(isMostlyFolded ? finalHeight : initialHeight);
        }
    }

    /** Scrolls a field that got the focus by keyboard out from behind the bar. */
    private revealFocus(): void {
        const focused = document.activeElement;

        if (
            focused &&
            !this.element.contains(focused) &&
            focused.getBoundingClientRect().bottom > this.element.getBoundingClientRect().top
        ) {
            focused.scrollIntoView({ block: 'center' });
        }
    }
}
