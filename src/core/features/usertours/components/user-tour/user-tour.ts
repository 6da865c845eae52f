import {
    type AfterViewInit,
    ChangeDetectorRef,
    Component,
    type ComponentRef,
    ElementRef,
    inject,
    type OnDestroy,
    type Type,
    ViewChild,
    ViewContainerRef,
} from '@angular/core';
import { Subject } from 'rxjs';
import { COLLAPSIBLE_HEADER_UPDATED } from '@core/directives/collapsible-header';
import { CoreMainMenuProvider } from '@core/features/mainmenu/services/mainmenu';
import { CoreDomUtils } from '@core/services/utils/dom';
import { coverPage } from '@core/services/utils/dom/back';
import { restoreFocus } from '@core/services/utils/dom/page-focus';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { BackPriority } from '@core/utils/back-button';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreUserToursFocusLayout } from '../../classes/focus-layout';
import type { UserTourAlignment, UserTourLayout, UserTourSide } from '../../classes/options';
import { CoreUserToursPopoverLayout } from '../../classes/popover-layout';
import { CoreUserTours } from '../../services/user-tours';

const ANIMATION_DURATION = 200;

/** A tap that was meant for the page doesn't close a tour that has just come, in milliseconds. */
const SAFETY_INTERVAL = 500;

/** Darkens the screen but for one control, and tells about it. */
@Component({
    selector: 'core-user-tours-user-tour',
    templateUrl: './user-tour.html',
    styleUrl: './user-tour.scss',
    host: {
        '(click)': 'dismissOnBackOrBackdrop($event.target)',
        '(keydown.escape)': 'dismissOnBackOrBackdrop()',
    },
})
export class CoreUserToursUserTourComponent implements UserTourLayout, AfterViewInit, OnDestroy {
    id = '';
    component!: Type<unknown>;
    componentProps?: Record<string, unknown>;
    focus?: HTMLElement;
    side?: UserTourSide;
    alignment?: UserTourAlignment;

    readonly beforeDismiss = new Subject<void>();
    readonly afterDismiss = new Subject<void>();

    /** Whether the user sees it. */
    active = false;

    @ViewChild('wrapper') protected wrapper!: ElementRef<HTMLElement>;
    @ViewChild('slot', { read: ViewContainerRef }) protected slot!: ViewContainerRef;

    protected focusStyles = '';
    protected popoverWrapperStyles = '';
    protected popoverWrapperArrowStyles = '';

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly wrapperElement = new CorePromisedValue<HTMLElement>();
    private readonly endings: (() => void)[] = [];
    private content?: ComponentRef<unknown>;
    private wrapperTransform = '';
    private lastActivatedTime = 0;
    private isDismissed = false;

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    ngAfterViewInit(): void {
        this.wrapperElement.resolve(this.wrapper.nativeElement);
    }

    ngOnDestroy(): void {
        this.deactivate();
    }

    async show(): Promise<void> {
        const wrapper = await this.wrapperElement;
        if (this.content || this.isDismissed) {
            return;
        }

        const content = this.slot.createComponent(this.component);
        this.content = content;
        Object.assign(content.instance as object, this.componentProps);
        content.changeDetectorRef.detectChanges();
        // Screen readers say this when the text gets the focus.
        const words = [...wrapper.querySelectorAll('h1, h2, h3, p')].map(({ textContent }) => textContent?.trim());
        wrapper.setAttribute('aria-label', words.join(' '));
        await CoreDomUtils.waitForImages(content.location.nativeElement);

        // It may have been hidden or closed meanwhile.
        if (this.content !== content || this.isDismissed) {
            return;
        }
        if (this.focus && !CoreDom.isElementVisible(this.focus)) {
            return this.dismiss(false);
        }

        this.calculateStyles();
        this.activate();
        this.changeDetector.detectChanges();
        wrapper.focus({ preventScroll: true });
        await this.playEnterAnimation();
    }

    /** Takes it away until the next `show`. */
    async hide(): Promise<void> {
        const { content } = this;

        this.content = undefined;
        if (this.active) {
            await this.playLeaveAnimation();
        }
        content?.destroy();
        if (!this.content) {
            this.deactivate();
        }
    }

    /** Ends it. Without `acknowledge` it comes again another time. */
    async dismiss(acknowledge = true): Promise<void> {
        if (this.isDismissed) {
            return;
        }

        this.isDismissed = true;
        this.beforeDismiss.next();
        if (this.active) {
            await this.playLeaveAnimation();
        }
        this.element.remove();
        this.deactivate();

        try {
            if (acknowledge) {
                await CoreUserTours.acknowledge(this.id);
            }
        } finally {
            this.afterDismiss.next();
        }
    }

    protected dismissOnBackOrBackdrop(target?: EventTarget | null): void {
        const isTooEarly = Date.now() - this.lastActivatedTime < SAFETY_INTERVAL;

        if (this.active && !isTooEarly && !(target as Element | null)?.closest('.user-tour-wrapper')) {
            void this.dismiss();
        }
    }

    private calculateStyles(): void {
        if (!this.focus) {
            return;
        }
        if (!this.side || !this.alignment) {
            throw new Error('Cannot create a focused user tour without side and alignment');
        }

        const popover = new CoreUserToursPopoverLayout(this.focus, this.side, this.alignment);

        this.focusStyles = new CoreUserToursFocusLayout(this.focus).inlineStyles;
        this.popoverWrapperStyles = popover.wrapperInlineStyles;
        this.popoverWrapperArrowStyles = popover.wrapperArrowInlineStyles;
        this.wrapperTransform = String(popover.wrapperStyles['transform'] ?? '');
    }

    private activate(): void {
        if (this.active) {
            return;
        }

        this.active = true;
        // At once: what is hidden can't get the focus.
        this.element.classList.add('is-active');
        this.element.classList.toggle('has-focus', !!this.focus);
        this.lastActivatedTime = Date.now();

        this.endings.push(
            restoreFocus,
            coverPage(this.element, BackPriority.TOUR, () => this.dismissOnBackOrBackdrop()),
        );

        if (this.focus) {
            this.followFocus(this.focus);
        }
    }

    private followFocus(focus: HTMLElement): void {
        const update = (): void => {
            this.calculateStyles();
            this.changeDetector.markForCheck();
        };
        const listeners = [
            CoreEvents.on(COLLAPSIBLE_HEADER_UPDATED, update),
            CoreEvents.on(CoreMainMenuProvider.MAIN_MENU_VISIBILITY_UPDATED, update),
            CoreDom.onWindowResize(update),
        ];
        this.endings.push(() => listeners.forEach(listener => listener.off()));

        // A title that gets its second line late moves the buttons beside it.
        const sizes = new ResizeObserver(() => CoreDom.isElementVisible(focus) && NgZone.run(update));
        for (let parent = focus.parentElement; parent; parent = parent.parentElement) {
            sizes.observe(parent);
        }
        this.endings.push(() => sizes.disconnect());

        const page = CoreDom.closest<HTMLIonContentElement>(focus, 'ion-content');
        if (page) {
            page.scrollEvents = true;
            this.listen(page, 'ionScrollEnd', update);
        }
    }

    private listen(target: EventTarget, type: string, listener: (event: Event) => void): void {
        target.addEventListener(type, listener);
        this.endings.push(() => target.removeEventListener(type, listener));
    }

    private deactivate(): void {
        this.active = false;
        this.element.classList.remove('is-active');
        this.endings.splice(0).forEach(end => end());
        this.changeDetector.markForCheck();
    }

    private playEnterAnimation(): Promise<void> {
        return this.animate([0, 1], [1.2, 1]);
    }

    private playLeaveAnimation(): Promise<void> {
        return this.animate([1, 0], [1, 1.2]);
    }

    private async animate(opacity: number[], scale: number[]): Promise<void> {
        if (!('animate' in this.element) || matchMedia('(prefers-reduced-motion: reduce)').matches) {
            return;
        }

        const options: KeyframeAnimationOptions = { duration: ANIMATION_DURATION, easing: 'ease-out' };
        const transform = scale.map(factor => `scale(${factor}) ${this.wrapperTransform}`);
        const animations = [
            this.element.animate({ opacity }, options),
            this.wrapper.nativeElement.animate({ transform }, options),
        ];

        // An animation is cancelled when its element goes: then it is over, too.
        await Promise.allSettled(animations.map(({ finished }) => finished));
    }
}
