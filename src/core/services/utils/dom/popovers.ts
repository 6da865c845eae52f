import type { PopoverOptions as KitPopoverOptions } from '@ionic/core';
import { PopoverController } from '@core/singletons/ionic';

export type PopoverOptions = KitPopoverOptions & {
    /** Delivers the result when the popover has left the screen, instead of when it starts to. */
    waitForDismissCompleted?: boolean;
};

/** Smallest distance between a popover and the page's edges. */
const POPOVER_MD_BODY_PADDING = 12;
const POPOVER_IOS_BODY_PADDING = 5;

export async function openPopover<T>(options: PopoverOptions): Promise<T | undefined> {
    const { waitForDismissCompleted, ...popoverOptions } = options;
    const popover = await PopoverController.create(popoverOptions);
    const result = waitForDismissCompleted ? popover.onDidDismiss<T>() : popover.onWillDismiss<T>();

    await popover.present();
    if (getZoom(document.body) !== 1) {
        // The kit places popovers by the window's size, which a zoomed page doesn't share.
        if (popover.classList.contains('ios')) {
            fixIOSPopoverPosition(popover, options.event);
        } else {
            fixMDPopoverPosition(popover, options.event);
        }
    }

    return (await result).data || undefined;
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
