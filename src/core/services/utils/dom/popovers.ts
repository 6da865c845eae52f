import type { PopoverOptions as KitPopoverOptions } from '@ionic/core';
import { PopoverController } from '@core/singletons/ionic';
import { wait } from '@core/utils/timing';

export type PopoverOptions = KitPopoverOptions & {
    /** Delivers the result when the popover has left the screen, instead of when it starts to. */
    waitForDismissCompleted?: boolean;
};

/** Smallest distance between a popover and the page's edges. */
const POPOVER_MD_BODY_PADDING = 12;
const POPOVER_IOS_BODY_PADDING = 5;

/** Milliseconds within which a page that scrolls has moved, and after which nobody waits for it any longer. */
const FRAMES = 40;
const LONGEST_SCROLL = 1000;

export async function openPopover<T>(options: PopoverOptions): Promise<T | undefined> {
    const { waitForDismissCompleted, ...popoverOptions } = { ...options, event: await holdStill(options.event) };
    const popover = await PopoverController.create(popoverOptions);
    const result = waitForDismissCompleted ? popover.onDidDismiss<T>() : popover.onWillDismiss<T>();

    await popover.present();
    if (getZoom(document.body) !== 1) {
        // Ionic places popovers by the window's size, which a zoomed page doesn't share.
        if (popover.classList.contains('ios')) {
            fixIOSPopoverPosition(popover, popoverOptions.event);
        } else {
            fixMDPopoverPosition(popover, popoverOptions.event);
        }
    }

    return (await result).data || undefined;
}

/** Waits while the page scrolls. When the target has left the screen by then, the popover opens in the middle. */
async function holdStill(event?: Event): Promise<Event | undefined> {
    const target = event?.target;
    if (!(target instanceof Element)) {
        return event;
    }

    const end = performance.now() + LONGEST_SCROLL;
    let box = target.getBoundingClientRect();
    for (let isMoving = true; isMoving && performance.now() < end;) {
        await wait(FRAMES);
        const { top } = box;
        box = target.getBoundingClientRect();
        isMoving = box.top !== top;
    }

    return box.bottom > 0 && box.top < innerHeight ? event : undefined;
}

export function fixMDPopoverPosition(popover: HTMLElement, event?: Event): void {
    fixPopoverPosition(popover, event, POPOVER_MD_BODY_PADDING);
}

export function fixIOSPopoverPosition(popover: HTMLElement, event?: Event): void {
    fixPopoverPosition(popover, event, POPOVER_IOS_BODY_PADDING);
}

/** Below its target, or above it where there is more room; always inside the page. */
function fixPopoverPosition(popover: HTMLElement, event: Event | undefined, padding: number): void {
    const content = (popover.shadowRoot ?? popover).querySelector<HTMLElement>('.popover-content, [part="content"]');
    if (!content) {
        return;
    }

    const isRTL = document.dir === 'rtl';
    const zoom = getZoom(document.body);
    const { clientWidth: bodyWidth, clientHeight: bodyHeight } = document.body;
    const { offsetWidth: width, offsetHeight: height } = content;

    // Boxes are measured on the screen, while lengths that are set count before the zoom.
    const box = (event?.target as Element | null)?.getBoundingClientRect?.();
    const target = box && {
        left: box.left / zoom,
        bottom: box.bottom / zoom,
        width: box.width / zoom,
        height: box.height / zoom,
    };

    let left = target ? target.left + (isRTL ? target.width - width : 0) : (bodyWidth - width) / 2;
    let top = target ? target.bottom : (bodyHeight - height) / 2;
    let originX = isRTL ? 'right' : 'left';
    let originY = 'top';

    if (left < padding) {
        left = padding;
        originX = 'left';
    } else if (left + width + padding > bodyWidth) {
        left = bodyWidth - width - padding;
        originX = 'right';
    }

    content.style.removeProperty('bottom');
    const targetHeight = target?.height ?? 0;
    if (top + targetHeight + height > bodyHeight) {
        if (top - height > 0) {
            top = Math.max(padding, top - height - targetHeight);
            originY = 'bottom';
            popover.classList.add('popover-bottom');
        } else {
            content.style.bottom = `${padding}px`;
        }
    }

    content.style.top = `${top}px`;
    content.style.left = `${left}px`;
    content.style.transformOrigin = `${originY} ${originX}`;
}

function getZoom(element: HTMLElement): number {
    return (element as HTMLElement & { currentCSSZoom?: number }).currentCSSZoom ?? 1;
}
