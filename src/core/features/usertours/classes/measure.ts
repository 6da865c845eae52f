export interface Box {
    top: number;
    left: number;
    width: number;
    height: number;
    windowWidth: number;
    windowHeight: number;
}

/** Where an element is in the window, in the lengths that styles use: a zoomed page multiplies those. */
export function measure(element: HTMLElement): Box {
    const zoom = (element as HTMLElement & { currentCSSZoom?: number }).currentCSSZoom ?? 1;
    const { top, left, width, height } = element.getBoundingClientRect();

    return {
        top: top / zoom,
        left: left / zoom,
        width: width / zoom,
        height: height / zoom,
        windowWidth: window.innerWidth / zoom,
        windowHeight: window.innerHeight / zoom,
    };
}
