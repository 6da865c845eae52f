/** Adds `Element.checkVisibility()` to browsers that lack it: Safari before 17.4. */
export default function addCheckVisibility(): void {
    // `??=` leaves a method that the browser already has.
    Element.prototype.checkVisibility ??= checkVisibility;
}

export function checkVisibility(this: Element, options: CheckVisibilityOptions = {}): boolean {
    // Without a box, as under `display: none`, the list of rectangles is empty.
    return (
        this.getClientRects().length > 0 &&
        !(options.visibilityProperty && getComputedStyle(this).visibility !== 'visible') &&
        !(options.opacityProperty && isTransparent(this))
    );
}

function isTransparent(element: Element | null): boolean {
    // Opacity isn't inherited: a child of a transparent parent still computes to 1, so the
    // ancestors are asked too.
    return !!element && (getComputedStyle(element).opacity === '0' || isTransparent(element.parentElement));
}
