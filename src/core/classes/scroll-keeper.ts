import { NgZone } from '@core/singletons/angular';

/** How far from its end a view still counts as being there, in pixels. */
const END_MARGIN = 5;

/**
 * Keeps what somebody reads where it is while rows come, go or grow above and below. Whoever is at the end stays there. Not
 * every browser does it, and none does at the very start of a view.
 */
export class ScrollKeeper {
    isAtEnd = true;

    /** The topmost row in sight, and how far it is from the top. */
    private anchor?: { row: Element; distance: number };
    private height = 0;
    private viewHeight = 0;
    private readonly observer = new ResizeObserver(() => this.restore());

    /**
     * @param rows Their element. Those that stand for others, which come beside them, have the class "core-missing-rows".
     * @param scrolled Called outside the zone, for each move of the user, and when rows have come or grown.
     */
    constructor(
        private readonly view: HTMLElement,
        private readonly rows: HTMLElement,
        private readonly scrolled?: () => void,
    ) {
        view.style.setProperty('overflow-anchor', 'none');
        // Arrow keys scroll it also where there is nothing to press.
        view.tabIndex = 0;
        NgZone.runOutsideAngular(() => view.addEventListener('scroll', this.remember, { passive: true }));
        this.observer.observe(view);
        this.observer.observe(rows);
    }

    destroy(): void {
        this.observer.disconnect();
        this.view.removeEventListener('scroll', this.remember);
    }

    scrollToEnd(): void {
        this.isAtEnd = true;
        this.restore();
    }

    /** Brings a row to the middle, and keeps it there while others come. */
    scrollTo(row: Element): void {
        row.scrollIntoView({ block: 'center' });
        this.isAtEnd = false;
        this.anchor = { row, distance: this.getDistance(row) };
        [this.height, this.viewHeight] = [this.rows.offsetHeight, this.view.clientHeight];
    }

    /** Whether the user reads what comes after the row. */
    isPast(row: Element): boolean {
        const { anchor, isAtEnd } = this;

        return isAtEnd || (!!anchor && row.compareDocumentPosition(anchor.row) === Node.DOCUMENT_POSITION_FOLLOWING);
    }

    private readonly remember = (): void => {
        const { view } = this;

        // What has just come moves the rows only when the observer hears of it.
        if (this.rows.offsetHeight !== this.height || view.clientHeight !== this.viewHeight) {
            return;
        }

        this.isAtEnd = view.scrollHeight - view.clientHeight - view.scrollTop <= END_MARGIN;
        const row = this.findTopRow();
        this.anchor = row && { row, distance: this.getDistance(row) };
        this.scrolled?.();
    };

    private restore(): void {
        const { view, anchor } = this;

        if (this.isAtEnd) {
            view.scrollTop = view.scrollHeight;
        } else if (anchor?.row.isConnected) {
            view.scrollTop += this.getDistance(anchor.row) - anchor.distance;
        }
        [this.height, this.viewHeight] = [this.rows.offsetHeight, view.clientHeight];
        // Whoever is still at the start of the view can't move any further.
        this.scrolled?.();
    }

    private findTopRow(): Element | undefined {
        const { children } = this.rows;
        let [first, last] = [0, children.length - 1];

        while (first < last) {
            const middle = (first + last) >> 1;
            if (this.getDistance(children[middle]) < 0) {
                first = middle + 1;
            } else {
                last = middle;
            }
        }

        // What is read moves away from it when others come between.
        return children[first + Number(children[first]?.matches('.core-missing-rows') ?? false)];
    }

    private getDistance(row: Element): number {
        return row.getBoundingClientRect().top - this.view.getBoundingClientRect().top;
    }
}
