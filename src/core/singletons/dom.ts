import { CoreCancellablePromise } from '../utils/cancellable-promise';
import { NgZone } from './angular';
import type { ListenerHandle } from './events';

const POLL_INTERVAL = 50;

/** As much of a share counts as all of it: on zoomed pages, boxes stick out of the window by a fraction of a pixel. */
const ALMOST = 0.99;

/** In CSS pixels. */
export interface CoreCoordinates {
    x: number;
    y: number;
}

export interface CoreScrollOptions {
    /** In milliseconds. */
    duration?: number;
    /** Pixels added to the point that it scrolls to. */
    addXAxis?: number;
    addYAxis?: number;
}

/** Finds, measures and awaits elements of the page. */
export class CoreDom {
    /** The nearest element that matches, at or above the node, also outside the shadow root that it is in. */
    static closest<T extends HTMLElement>(node: Node | null | undefined, selector: string): T | null {
        if (!node) {
            return null;
        }
        if (node instanceof ShadowRoot) {
            return CoreDom.closest(node.host, selector);
        }
        if (node instanceof HTMLElement && node.matches(selector)) {
            return node as T;
        }

        return CoreDom.closest(node.parentNode, selector);
    }

    /** The page that an element is on. It gets Ionic's class only when it is about to be shown. */
    static closestPage(node: Node | null | undefined): HTMLElement | null {
        return CoreDom.closest(node, 'ion-router-outlet > *, .ion-page');
    }

    /** Where the element's box begins, seen from the parent's box. */
    static getRelativeElementPosition(element: Element, parent: Element): CoreCoordinates {
        const box = element.getBoundingClientRect();
        const parentBox = parent.getBoundingClientRect();

        return { x: box.left - parentBox.left, y: box.top - parentBox.top };
    }

    /** Whether at least that share of the element's area is inside the container, by default the window. */
    static isElementInViewport(element: Element, ratio = 1, container?: Element): boolean {
        const { left, top, right, bottom, width, height } = element.getBoundingClientRect();
        const area = width * height;
        if (!area) {
            return false;
        }

        const outer = container?.getBoundingClientRect() ?? {
            left: 0,
            top: 0,
            right: window.innerWidth,
            bottom: window.innerHeight,
        };
        const visibleWidth = Math.max(Math.min(right, outer.right) - Math.max(left, outer.left), 0);
        const visibleHeight = Math.max(Math.min(bottom, outer.bottom) - Math.max(top, outer.top), 0);

        return (visibleWidth * visibleHeight) / area >= ratio * ALMOST;
    }

    /** Whether the element's own style shows it and it is in the page. With `checkSize` it also needs an area. */
    static isElementVisible(element: HTMLElement, checkSize = true): boolean {
        if (checkSize && (!element.clientWidth || !element.clientHeight)) {
            return false;
        }

        const style = getComputedStyle(element);
        if (style.opacity === '0' || style.display === 'none' || style.visibility === 'hidden') {
            return false;
        }

        return CoreDom.isElementInDom(element);
    }

    static isElementInDom(element: Element): boolean {
        return element.getRootNode({ composed: true }) === document;
    }

    /** Whether the element is scrolled to its end, give or take some pixels. Without an element there is nothing left. */
    static scrollIsBottom(scrollElement?: Element | null, margin = 0): boolean {
        if (!scrollElement) {
            return true;
        }

        const { scrollTop, clientHeight, scrollHeight } = scrollElement;

        // Browsers round the heights, but not the scroll position.
        return scrollTop + clientHeight >= scrollHeight - Math.max(margin, 1);
    }

    /** Calls back once, when the element sits in the slot that it names. */
    static onElementSlot(element: HTMLElement, callback: () => void): void {
        const { slot: name } = element;
        if (!name) {
            return;
        }
        if (element.assignedSlot?.name === name) {
            callback();

            return;
        }

        const content = CoreDom.getContent(element);
        const slot = content?.shadowRoot?.querySelector(`slot[name="${CSS.escape(name)}"]`);
        if (!slot) {
            return;
        }

        const listener = (): void => {
            if (element.assignedSlot?.name === name) {
                slot.removeEventListener('slotchange', listener);
                callback();
            }
        };
        slot.addEventListener('slotchange', listener);
    }

    /** Calls back when the window has got another size, after the last of a row of changes. */
    static onWindowResize(callback: (event?: Event) => void, debounceDelay = 20): ListenerHandle {
        const listening = new AbortController();
        let timer: ReturnType<typeof setTimeout> | undefined;

        const finish = async (event: Event): Promise<void> => {
            const { CoreDomUtils } = await import('../services/utils/dom');
            await CoreDomUtils.waitForResizeDone();
            if (!listening.signal.aborted) {
                callback(event);
            }
        };
        window.addEventListener(
            'resize',
            event => {
                clearTimeout(timer);
                timer = setTimeout(() => void finish(event), debounceDelay);
            },
            { signal: listening.signal },
        );

        return {
            off: () => {
                listening.abort();
                clearTimeout(timer);
            },
        };
    }

    /**
     * Scrolls the page's content to an element.
     *
     * @param selector Scrolls to the first match inside the element instead, and waits for it.
     * @returns Whether it could.
     */
    static async scrollToElement(
        element: HTMLElement,
        selector?: string,
        options: CoreScrollOptions = {},
    ): Promise<boolean> {
        try {
            const target = selector ? await CoreDom.waitToBeInsideElement(element, selector) : element;
            await CoreDom.waitToBeVisible(target, false);

            const content = CoreDom.getContent(target);
            if (!content) {
                return false;
            }

            const scrollElement = await content.getScrollElement();
            // A page that comes back has no places yet.
            await waitForSize(scrollElement);
            if (!CoreDom.isElementInDom(target)) {
                return false;
            }

            const { x, y } = CoreDom.getRelativeElementPosition(target, content);
            const { scrollLeft, scrollTop } = scrollElement;
            const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
            await content.scrollToPoint(
                x + scrollLeft + (options.addXAxis ?? 0),
                y + scrollTop + (options.addYAxis ?? 0),
                isCalm ? 0 : (options.duration ?? 200),
            );

            return true;
        } catch {
            return false;
        }
    }

    /** Moves an element out of the scrolling part of the page's content, into one of its named slots. */
    static slotOnContent(element: HTMLElement, slot = 'fixed'): CoreCancellablePromise<void> {
        element.slot = slot;
        if (element.parentElement?.nodeName === 'ION-CONTENT') {
            return CoreCancellablePromise.resolve();
        }

        const attached = CoreDom.waitToBeInDOM(element);

        return new CoreCancellablePromise<void>(
            resolve => {
                void attached.then(() => {
                    if (element.parentElement?.nodeName !== 'ION-CONTENT') {
                        CoreDom.getContent(element)?.appendChild(element);
                    }
                    resolve();
                });
            },
            () => attached.cancel(),
        );
    }

    static waitToBeInDOM(element: Element): CoreCancellablePromise<void> {
        return waitForChange(document.body, () => CoreDom.isElementInDom(element) || undefined);
    }

    /** Resolves with the first element inside the container that matches, as soon as there is one. */
    static waitToBeInsideElement<T extends HTMLElement>(
        container: HTMLElement,
        selector: string,
    ): CoreCancellablePromise<T> {
        const attached = CoreDom.waitToBeInDOM(container);
        let search: CoreCancellablePromise<T> | undefined;

        return new CoreCancellablePromise<T>(
            resolve => {
                void attached.then(() => {
                    search = waitForChange(container, () => container.querySelector<T>(selector) ?? undefined);
                    resolve(search);
                });
            },
            () => {
                attached.cancel();
                search?.cancel();
            },
        );
    }

    /**
     * Tells when at least that share of the element, by default all of it, comes into the window or leaves it.
     * Returns a function that ends the watch.
     */
    static watchElementInViewport(element: HTMLElement, callback: (visible: boolean) => void): () => void;
    static watchElementInViewport(
        element: HTMLElement,
        ratio: number,
        callback: (visible: boolean) => void,
    ): () => void;
    static watchElementInViewport(
        element: HTMLElement,
        ratioOrCallback: number | ((visible: boolean) => void),
        callback?: (visible: boolean) => void,
    ): () => void {
        const ratio = typeof ratioOrCallback === 'number' ? ratioOrCallback : 1;
        const notify = typeof ratioOrCallback === 'function' ? ratioOrCallback : callback;
        let wasVisible = CoreDom.isElementInViewport(element, ratio);

        const update = (isVisible: boolean): void => {
            if (isVisible !== wasVisible) {
                wasVisible = isVisible;
                NgZone.run(() => notify?.(isVisible));
            }
        };

        return NgZone.runOutsideAngular(() => {
            if (!('IntersectionObserver' in window)) {
                const timer = setInterval(() => update(CoreDom.isElementInViewport(element, ratio)), POLL_INTERVAL);

                return () => clearInterval(timer);
            }

            const observer = new IntersectionObserver(
                entries => {
                    const { isIntersecting, intersectionRatio } = entries[entries.length - 1];
                    update(isIntersecting && intersectionRatio >= ratio * ALMOST);
                },
                { threshold: ratio * ALMOST },
            );
            observer.observe(element);

            return () => observer.disconnect();
        });
    }

    static waitToBeInViewport(element: HTMLElement, ratio = 1): CoreCancellablePromise<void> {
        const visible = CoreDom.waitToBeVisible(element);
        let stopWatching: (() => void) | undefined;

        return new CoreCancellablePromise<void>(
            resolve => {
                void visible.then(() => {
                    if (CoreDom.isElementInViewport(element, ratio)) {
                        resolve();

                        return;
                    }

                    stopWatching = CoreDom.watchElementInViewport(element, ratio, isInViewport => {
                        if (isInViewport) {
                            stopWatching?.();
                            resolve();
                        }
                    });
                });
            },
            () => {
                visible.cancel();
                stopWatching?.();
            },
        );
    }

    /** Resolves when the element is in the page and shown. With `checkSize` it also needs an area. */
    static waitToBeVisible(element: HTMLElement, checkSize = true): CoreCancellablePromise<void> {
        const attached = CoreDom.waitToBeInDOM(element);
        let timer: ReturnType<typeof setInterval> | undefined;

        return new CoreCancellablePromise<void>(
            resolve => {
                void attached.then(() => {
                    if (CoreDom.isElementVisible(element, checkSize)) {
                        resolve();

                        return;
                    }

                    // Nothing tells about changes of style.
                    timer = NgZone.runOutsideAngular(() =>
                        setInterval(() => {
                            if (CoreDom.isElementVisible(element, checkSize)) {
                                clearInterval(timer);
                                resolve();
                            }
                        }, POLL_INTERVAL),
                    );
                });
            },
            () => {
                attached.cancel();
                clearInterval(timer);
            },
        );
    }

    /** The link that the browser follows on a click on the element. Anchors without an address don't count. */
    static closestLink(target: EventTarget | null): HTMLElement | null {
        return target instanceof Element ? target.closest('a[*|href], area[href]') : null;
    }

    /**
     * Makes an element that is no button work like one: by click, space and enter, and for screen readers.
     * It does nothing while its attribute `data-disabled-a11y-clicks` is "true".
     */
    static initializeClickableElementA11y(
        element: HTMLElement,
        callback: (event: MouseEvent | KeyboardEvent) => void,
    ): void {
        const isEnabled = (): boolean => !['true', '1'].includes(element.dataset['disabledA11yClicks'] ?? '');
        element.addEventListener('click', event => isEnabled() && callback(event));

        // The browser makes clicks of their keys.
        if (isButton(element)) {
            return;
        }

        let isPressed = false;
        const takeKey = (event: KeyboardEvent): boolean => {
            const isOwn = event.target === element && (event.key === ' ' || event.key === 'Enter');
            if (!isOwn || !isEnabled()) {
                return false;
            }

            event.preventDefault();
            event.stopPropagation();

            return true;
        };
        element.addEventListener('keydown', event => (isPressed = takeKey(event)));
        element.addEventListener('keyup', event => {
            // The key that closed an alert is released here, where the focus has returned to.
            const wasPressed = isPressed;
            isPressed = false;
            if (takeKey(event) && wasPressed) {
                callback(event);
            }
        });

        if (element.matches('a')) {
            return;
        }

        if (!element.hasAttribute('tabindex')) {
            const isDisabled = !isEnabled() || (element as HTMLElement & { disabled?: boolean }).disabled;
            element.setAttribute('tabindex', isDisabled ? '-1' : '0');
        }
        if (!element.hasAttribute('role')) {
            element.setAttribute('role', 'button');
        }
        element.classList.add('clickable');
    }

    private static getContent(element: HTMLElement): HTMLIonContentElement | null {
        return CoreDom.closest<HTMLIonContentElement>(element, 'ion-content');
    }
}

/** Whether an element is a button by itself. Ionic's have one inside, which takes the focus. */
function isButton(element: HTMLElement): boolean {
    const { button, href } = element as HTMLIonItemElement;

    return element.matches('button, ion-button, ion-fab-button') || (element.matches('ion-item') && !!(button || href));
}

/** Resolves when the element takes room on the screen. */
function waitForSize(element: HTMLElement): Promise<void> {
    return new Promise(resolve => {
        const observer = new ResizeObserver(() => {
            if (element.offsetHeight) {
                observer.disconnect();
                resolve();
            }
        });
        observer.observe(element);
    });
}

/** Resolves with what the function finds, now or when elements come or go inside the root. */
function waitForChange(root: HTMLElement, find: () => true | undefined): CoreCancellablePromise<void>;
function waitForChange<T>(root: HTMLElement, find: () => T | undefined): CoreCancellablePromise<T>;
function waitForChange<T>(root: HTMLElement, find: () => T | undefined): CoreCancellablePromise<T> {
    let observer: MutationObserver | undefined;

    return new CoreCancellablePromise<T>(
        resolve => {
            const found = find();
            if (found !== undefined) {
                resolve(found);

                return;
            }

            observer = NgZone.runOutsideAngular(
                () =>
                    new MutationObserver(() => {
                        const foundNow = find();
                        if (foundNow !== undefined) {
                            observer?.disconnect();
                            resolve(foundNow);
                        }
                    }),
            );
            observer.observe(root, { subtree: true, childList: true });
        },
        () => observer?.disconnect(),
    );
}
