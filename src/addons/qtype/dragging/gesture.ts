import { type CoreCoordinates, CoreDom } from '@core/singletons/dom';

/** Pixels that a finger moves before a tap becomes a drag. */
const THRESHOLD = 6;

/** How near to the edge of the page a drag scrolls it, and how fast at most, in pixels per frame. */
const EDGE = 72;
const SPEED = 14;

export interface DragListener {
    /** What follows the pointer when somebody begins to drag the element. Nothing, if it can't be moved now. */
    onStart(source: HTMLElement): HTMLElement | undefined;
    onMove(point: CoreCoordinates): void;
    onDrop(point: CoreCoordinates): void;
    /** However it ended. */
    onEnd(): void;
}

/**
 * Lets people drag the elements that match, by mouse, finger or pen. Taps and keys go on to the elements. They need
 * `touch-action: none`, or a finger scrolls the page instead.
 *
 * @param lift How far above the finger the point lies that counts, so that the finger doesn't hide it.
 */
export function listenToDrags(
    root: HTMLElement,
    selector: string,
    listener: DragListener,
    signal: AbortSignal,
    lift = 0,
): void {
    let drag: Drag | undefined;

    const end = (): void => {
        drag?.end();
        drag = undefined;
    };

    root.addEventListener(
        'pointerdown',
        event => {
            const source = (event.target as Element).closest<HTMLElement>(selector);
            if (!drag && source && event.isPrimary && event.button === 0) {
                drag = new Drag(source, event, listener, event.pointerType === 'mouse' ? 0 : lift);
            }
        },
        { signal },
    );
    // The element that is dragged may be drawn anew, and what it would have heard goes elsewhere.
    document.addEventListener('pointermove', event => drag?.move(event), { signal });
    document.addEventListener(
        'pointerup',
        event => {
            if (drag?.drop(event)) {
                // The browser takes it for a tap as well.
                const stop = (click: Event): void => click.stopPropagation();
                root.addEventListener('click', stop, { capture: true, once: true });
                setTimeout(() => root.removeEventListener('click', stop, { capture: true }));
            }
            end();
        },
        { signal },
    );
    document.addEventListener('pointercancel', end, { signal });
    document.addEventListener(
        'keydown',
        event => {
            if (event.key === 'Escape') {
                end();
            }
        },
        { signal },
    );
    // Pictures and links have a dragging of their own.
    root.addEventListener('dragstart', event => event.preventDefault(), { signal });
    signal.addEventListener('abort', end);
}

class Drag {
    private readonly start: CoreCoordinates;
    private pointer: CoreCoordinates;
    private shadow?: HTMLElement;
    private frame = 0;
    private scroller?: Element | null;

    constructor(
        private readonly source: HTMLElement,
        private readonly down: PointerEvent,
        private readonly listener: DragListener,
        private readonly lift: number,
    ) {
        this.start = this.pointer = { x: down.clientX, y: down.clientY };
    }

    move(event: PointerEvent): void {
        if (event.pointerId !== this.down.pointerId) {
            return;
        }

        this.pointer = { x: event.clientX, y: event.clientY };
        if (!this.shadow && Math.hypot(this.pointer.x - this.start.x, this.pointer.y - this.start.y) >= THRESHOLD) {
            this.begin();
        }
        this.follow();
    }

    /** Returns whether something was dragged. */
    drop(event: PointerEvent): boolean {
        if (event.pointerId !== this.down.pointerId || !this.shadow) {
            return false;
        }

        this.move(event);
        this.listener.onDrop(this.getPoint());

        return true;
    }

    end(): void {
        if (this.shadow) {
            cancelAnimationFrame(this.frame);
            this.shadow.remove();
            this.shadow = undefined;
            this.listener.onEnd();
        }
    }

    private begin(): void {
        // First: what is under the finger may be drawn anew.
        this.source.setPointerCapture(this.down.pointerId);
        const shadow = this.listener.onStart(this.source);
        if (!shadow) {
            return;
        }

        // Above all of the page, which would cut it off.
        shadow.popover = 'manual';
        shadow.setAttribute('aria-hidden', 'true');
        shadow.classList.add('qtype-drag-shadow');
        (this.source.parentElement ?? document.body).append(shadow);
        shadow.showPopover();
        this.shadow = shadow;

        void this.findScroller();
        this.frame = requestAnimationFrame(() => this.scroll());
    }

    private getPoint(): CoreCoordinates {
        return { x: this.pointer.x, y: this.pointer.y - this.lift };
    }

    private follow(): void {
        if (this.shadow) {
            const point = this.getPoint();
            this.shadow.style.translate = `${point.x}px ${point.y}px`;
            this.listener.onMove(point);
        }
    }

    private async findScroller(): Promise<void> {
        this.scroller =
            (await CoreDom.closest<HTMLIonContentElement>(this.source, 'ion-content')?.getScrollElement()) ??
            document.scrollingElement;
    }

    /** The place may be further up or down than the screen is high. */
    private scroll(): void {
        const { scroller } = this;
        if (scroller) {
            const box = scroller.getBoundingClientRect();
            const top = Math.max(box.top, 0);
            const bottom = Math.min(box.bottom, window.innerHeight);
            const { y } = this.pointer;
            const push = y < top + EDGE ? (y - top) / EDGE - 1 : y > bottom - EDGE ? 1 - (bottom - y) / EDGE : 0;
            const before = scroller.scrollTop;

            scroller.scrollTop += Math.round(Math.max(-1, Math.min(1, push)) * SPEED);
            if (scroller.scrollTop !== before) {
                this.follow();
            }
        }
        this.frame = requestAnimationFrame(() => this.scroll());
    }
}
