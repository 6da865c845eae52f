import type { IonContent } from '@ionic/angular/ion-content';
import { CoreDom } from '@core/singletons/dom';

/** The point of an element that counts. */
export enum VerticalPoint {
    TOP = 'top',
    MID = 'mid',
    BOTTOM = 'bottom',
}

export interface MeasureOptions {
    getWidth?: boolean;
    usePadding?: boolean;
    useMargin?: boolean;
    useBorder?: boolean;
    innerMeasure?: boolean;
}

/** The text of a size for a style; an empty one when the size can't be used. */
export function formatPixelsSize(size: string | number | undefined): string {
    if (typeof size === 'string') {
        if (size.includes('px') || size.includes('%') || size === 'auto' || size === 'initial') {
            return size;
        }

        size = parseInt(size, 10);
    }

    return Number.isFinite(size) ? `${size}px` : '';
}

export function getComputedStyleMeasure(style: CSSStyleDeclaration, property: string): number {
    return parseFloat(String(style[property as keyof CSSStyleDeclaration])) || 0;
}

export function getElementMeasure(element: HTMLElement, options: MeasureOptions): number {
    const { getWidth, usePadding, useMargin, useBorder, innerMeasure } = options;
    const measure = readMeasure(element, !!getWidth);
    if (!usePadding && !useMargin && !useBorder) {
        return measure;
    }

    const style = getComputedStyle(element);
    const sides = getWidth ? ['Left', 'Right'] : ['Top', 'Bottom'];
    const surround = sides.reduce(
        (sum, side) =>
            sum +
            (usePadding ? getComputedStyleMeasure(style, `padding${side}`) : 0) +
            (useMargin ? getComputedStyleMeasure(style, `margin${side}`) : 0) +
            (useBorder ? getComputedStyleMeasure(style, `border${side}Width`) : 0),
        0,
    );

    return innerMeasure ? Math.max(0, measure - surround) : measure + surround;
}

/** Left and top, counted from the nearest element of the class. */
export function getElementXY(
    element: HTMLElement,
    selector?: string,
    positionParentClass = 'inner-scroll',
): [number, number] | null {
    const measured = selector ? element.querySelector<HTMLElement>(selector) : element;
    const parent = measured?.closest<HTMLElement>(`.${CSS.escape(positionParentClass)}`);
    if (!measured || !parent) {
        return null;
    }

    const { x, y } = CoreDom.getRelativeElementPosition(measured, parent);

    return [Math.ceil(x), Math.ceil(y)];
}

export function isElementOutsideOfScreen(
    scrollElement: HTMLElement,
    element: HTMLElement,
    point = VerticalPoint.MID,
): boolean {
    const box = element.getBoundingClientRect();
    const position = {
        [VerticalPoint.TOP]: box.top,
        [VerticalPoint.MID]: Math.round((box.top + box.bottom) / 2),
        [VerticalPoint.BOTTOM]: box.bottom,
    }[point];

    return position > window.innerHeight || position < (scrollElement.getBoundingClientRect().top || 0);
}

/** A figure of a page's scrolling element; 0 when it can't be read. */
export async function getScrollFigure(
    content: Pick<IonContent, 'getScrollElement'> | undefined,
    figure: 'clientHeight' | 'scrollHeight' | 'scrollTop',
): Promise<number> {
    try {
        return (await content?.getScrollElement())?.[figure] || 0;
    } catch {
        return 0;
    }
}

function readMeasure(element: HTMLElement, getWidth: boolean): number {
    const read = (): number =>
        getWidth
            ? element.offsetWidth || (element as HTMLImageElement).width || element.clientWidth || 0
            : element.offsetHeight || (element as HTMLImageElement).height || element.clientHeight || 0;

    const measure = read();
    if (measure > 0 || getComputedStyle(element).display !== '') {
        return measure;
    }

    // An element that is not drawn has no size until it is.
    element.style.display = 'inline-block';
    const drawnMeasure = read();
    element.style.display = '';

    return drawnMeasure;
}
