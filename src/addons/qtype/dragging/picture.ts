import type { CoreCoordinates } from '@core/singletons/dom';

/**
 * The picture of a question, with elements at points of it. Their places are told in pixels of the picture's own size and
 * shrink with it on small screens.
 */
export class QuestionPicture {
    readonly area = document.createElement('div');
    private readonly image: HTMLImageElement | null;

    /**
     * @param extent How far the points reach. It stands for the picture's size as long as that isn't known.
     * @param onLoad Runs when it is known.
     */
    constructor(
        root: HTMLElement,
        private readonly extent: CoreCoordinates,
        signal: AbortSignal,
        onLoad?: () => void,
    ) {
        this.image = root.querySelector<HTMLImageElement>('img.dropbackground');
        this.area.className = 'qtype-picture';
        this.image?.replaceWith(this.area);
        this.area.append(...(this.image ? [this.image] : []));

        this.measure();
        this.image?.addEventListener(
            'load',
            () => {
                this.measure();
                onLoad?.();
            },
            { signal },
        );
    }

    get width(): number {
        return this.image?.naturalWidth || Number(this.image?.getAttribute('width')) || this.extent.x;
    }

    get height(): number {
        return this.image?.naturalHeight || Number(this.image?.getAttribute('height')) || this.extent.y;
    }

    put(element: HTMLElement, x: number, y: number): void {
        element.style.setProperty('--x', String(x));
        element.style.setProperty('--y', String(y));
        if (element.parentElement !== this.area) {
            this.area.append(element);
        }
    }

    /** What lies there, in the picture's own pixels. Nothing beside the picture. */
    getPoint({ x, y }: CoreCoordinates): CoreCoordinates | undefined {
        const { left, top, width, height } = this.area.getBoundingClientRect();
        const point = { x: ((x - left) / width) * this.width, y: ((y - top) / height) * this.height };

        return x >= left && x <= left + width && y >= top && y <= top + height ? this.clamp(point) : undefined;
    }

    /** The nearest whole point that is on the picture. */
    clamp({ x, y }: CoreCoordinates): CoreCoordinates {
        return {
            x: Math.round(Math.max(0, Math.min(this.width, x))),
            y: Math.round(Math.max(0, Math.min(this.height, y))),
        };
    }

    private measure(): void {
        this.area.style.setProperty('--picture-width', String(this.width));
        this.area.style.setProperty('--picture-height', String(this.height));
    }
}
