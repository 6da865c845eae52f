/*
 * Finds elements by the text people see, and presses or fills them with synthetic events. A search
 * goes through the top containers in order; in each, `within` and `near` first settle where to
 * begin, then text matches are filtered by visibility, sorted with exact ones first, and lifted to
 * the element that a selector asks for. Walks towards the root use `getParentElement`, so they
 * also cross shadow trees. Presses and new values run in Angular's zone with waits between the
 * steps.
 */
import { Injectable } from '@angular/core';
import { NgZone } from '@core/singletons/angular';
import { makeSingleton } from '@core/singletons/singletons';
import { nextTick, wait } from '@core/utils/timing';
import { findMatches } from './text-search';
import { getTopContainers } from './top-containers';

/** How a driver names an element: the way people do. */
export interface ElementLocator {
    /** What stands on it, or its label. */
    text: string;

    /** Looks only inside of this element. */
    within?: ElementLocator;

    /** Begins beside this element. */
    near?: ElementLocator;

    /** Takes the nearest element around the text that matches. */
    selector?: string;
}

export interface ElementSearchOptions {
    onlyClickable: boolean;

    /** "split-view content" for what is open beside a list. */
    containerName: string;
}

export interface ElementTextMatch {
    element: HTMLElement;

    /** Whether the text is all that there is. */
    exact: boolean;
}

const NO_OPTIONS: ElementSearchOptions = { onlyClickable: false, containerName: '' };
const FIELDS = 'input, textarea, *[contenteditable="true"], ion-select, ion-datetime-button, ion-datetime';
const SCROLL_TIME = 300;
const PRESS_TIME = 300;

/** Finds what people could reach on the screen, and works it like they do. */
@Injectable({ providedIn: 'root' })
export class TestingBehatDomUtilsService {
    /**
     * Checks the element and then its ancestors, one by one, until the container is reached. The
     * container's own state isn't checked, and an element that doesn't lie below it counts as
     * hidden. Without a container, only the element itself is looked at.
     */
    isElementVisible(element: HTMLElement, container?: HTMLElement): boolean {
        if (element.getAttribute('aria-hidden') === 'true' || getComputedStyle(element).display === 'none') {
            return false;
        }
        // Slides that are swiped away stay laid out beside the window, so their position decides.
        // In a window 400 wide, a slide whose left edge is at 400 is out, and one at 399 is still
        // visible.
        if (element.classList.contains('core-slide')) {
            const { left, right } = element.getBoundingClientRect();

            if (right <= 0 || left >= window.innerWidth) {
                return false;
            }
        }
        if (!container) {
            return true;
        }

        const parent = this.getParentElement(element);

        return parent === container || (!!parent && this.isElementVisible(parent, container));
    }

    /**
     * The state often sits on an element around the text, such as a tab around its label, so the
     * search climbs. It stops before the container, whose own state doesn't count.
     */
    isElementSelected(element: HTMLElement, container: HTMLElement): boolean {
        // The attribute can also hold words such as `page`, so anything other than `false` counts
        // as current.
        const current = element.getAttribute('aria-current');

        if (
            (current !== null && current !== 'false') ||
            element.getAttribute('aria-selected') === 'true' ||
            element.getAttribute('aria-checked') === 'true' ||
            // Ionic's tabs have the attribute inside.
            element.matches('ion-tab-button.tab-selected')
        ) {
            return true;
        }

        const parent = this.getParentElement(element);

        return !!parent && parent !== container && this.isElementSelected(parent, container);
    }

    findElementBasedOnText(locator: ElementLocator, options = NO_OPTIONS): HTMLElement | undefined {
        return this.findElementsBasedOnText(locator, options)[0];
    }

    /** What is on top covers the rest. */
    findElementsBasedOnText(locator: ElementLocator, options = NO_OPTIONS): HTMLElement[] {
        // The first container with a match wins, and the ones after it are not searched.
        for (const container of getTopContainers(options.containerName)) {
            const elements = this.findElementsBasedOnTextInContainer(locator, container, options);
            if (elements.length) {
                return elements;
            }
        }

        return [];
    }

    findElementsBasedOnTextInContainer(
        { text, within, near, selector }: ElementLocator,
        topContainer: HTMLElement,
        options: ElementSearchOptions,
    ): HTMLElement[] {
        let top: HTMLElement | undefined = topContainer;

        // When `within` fits nothing, or several separate elements, `top` is undefined and the
        // result is empty rather than a search of the whole container.
        if (within) {
            top = this.findOnly(within, topContainer, options);
        }

        let container: HTMLElement | null | undefined = top;
        if (near && top) {
            // A neighbour may be plain text even when the element sought must be clickable, so
            // that option is switched off for it.
            const neighbour = this.findOnly(near, top, { ...options, onlyClickable: false });

            container = neighbour && this.getParentElement(neighbour);
        }

        // Starts at the neighbour's parent and widens by one ancestor at a time until something
        // matches. With a "Delete" button in each row of a list and `near` naming the text of row
        // 2, the walk reaches row 2 before the whole list, so that row's button is found.
        while (container && top) {
            const searched: HTMLElement = container;
            // Matches without a fitting ancestor inside the searched element drop out. Two matches
            // can be lifted to the same element, which then appears twice in the list.
            const elements = this.findElementsBasedOnTextWithin(searched, text, options).flatMap(element =>
                selector ? (this.getClosestMatching(element, selector, searched) ?? []) : element,
            );
            if (elements.length || searched === top) {
                return elements;
            }

            // The climb ends below `top`, which is searched only when the walk starts there, as it
            // does without `near`.
            const parent = this.getParentElement(searched);
            container = parent === top ? null : parent;
        }

        return [];
    }

    /**
     * The sort is stable, so matches of the same kind keep the order of the text search. For
     * "Save", an element with just that text comes before one with "Save draft", and callers that
     * take the first get it.
     */
    findElementsBasedOnTextWithin(container: HTMLElement, text: string, options: ElementSearchOptions): HTMLElement[] {
        return this.findElementsBasedOnTextWithinWithExact(container, text, options)
            .sort((a, b) => Number(b.exact) - Number(a.exact))
            .map(({ element }) => element);
    }

    findElementsBasedOnTextWithinWithExact(
        container: HTMLElement,
        text: string,
        { onlyClickable }: ElementSearchOptions,
    ): ElementTextMatch[] {
        return findMatches(container, text, onlyClickable).filter(({ element }) =>
            this.isElementVisible(element, container),
        );
    }

    /**
     * Tries the element itself first and the container last; beyond it nothing is considered.
     */
    getClosestMatching(element: HTMLElement, selector: string, container: HTMLElement): HTMLElement | undefined {
        for (let current: HTMLElement | null = element; current; current = this.getParentElement(current)) {
            if (current.matches(selector)) {
                return current;
            }
            if (current === container) {
                break;
            }
        }

        return undefined;
    }

    /** Leads out of shadow trees. */
    getParentElement(element: HTMLElement): HTMLElement | null {
        // At the top of a shadow tree `parentElement` is null although a host exists, so the host
        // is taken. Null is left for the root of the document.
        const root = element.getRootNode();

        return element.parentElement ?? (root instanceof ShadowRoot ? (root.host as HTMLElement) : null);
    }

    /** Leaves out what lies inside of another element of the list. */
    getTopAncestors(elements: HTMLElement[]): HTMLElement[] {
        const unique = [...new Set(elements)];

        // Of a button and a span inside it, only the button stays. Removing duplicates first lets
        // a single element that was found twice count as one.
        return unique.filter(element => !unique.some(other => other !== element && other.contains(element)));
    }

    getCurrentTopContainerElements(containerName: string): HTMLElement[] {
        return getTopContainers(containerName);
    }

    findField(field: string): HTMLElement | undefined {
        // Works where the matching text belongs to the field or lies inside it, since the selector
        // climbs from the match.
        const element = this.findElementBasedOnText({ text: field, selector: FIELDS });
        if (element) {
            return element;
        }

        // Otherwise the text is taken for a label, and its `for` attribute leads to the field. A
        // label without the attribute, or with an id that the document doesn't have, gives
        // undefined.
        const label = this.findElementBasedOnText({ text: field, selector: 'label' });
        const id = label?.getAttribute('for');

        return (id && document.getElementById(id)) || undefined;
    }

    async ensureElementVisible(element: HTMLElement): Promise<DOMRect> {
        const before = element.getBoundingClientRect();
        element.scrollIntoView(false);

        // A frame later, an unchanged position means that no scrolling was needed, and the extra
        // wait is skipped.
        await new Promise(resolve => requestAnimationFrame(resolve));
        const after = element.getBoundingClientRect();
        if (after.y !== before.y) {
            await wait(SCROLL_TIME);
        }

        return after;
    }

    /** Sends what a finger does: some buttons listen to the press, others to the click. */
    pressElement(element: HTMLElement): Promise<void> {
        return NgZone.run(async () => {
            const parent = this.getParentElement(element);
            // Ionic's buttons keep a native button in their shadow tree, and the text search can
            // end there. The events then go to the host element. Only the direct parent is
            // considered.
            const target = parent?.matches('ion-button, ion-back-button') ? parent : element;
            const { left, top, width, height } = await this.ensureElementVisible(target);
            // The events point at the middle: a target at left 100 with a width of 40 gets an x of
            // 120.
            const options = {
                bubbles: true,
                cancelable: true,
                view: window,
                clientX: left + width / 2,
                clientY: top + height / 2,
            };

            target.dispatchEvent(new MouseEvent('mousedown', options));
            // Keeps the press down for a while, for listeners that react to its length.
            await wait(PRESS_TIME);
            target.dispatchEvent(new MouseEvent('mouseup', options));
            // Dispatched mouse events don't cause a click by themselves, so it is sent separately.
            target.click();
        });
    }

    /** Cuts the old value and pastes the new one. */
    setElementValue(element: HTMLElement, value: string): Promise<void> {
        return NgZone.run(async () => {
            // Elements without a `value`, such as editable ones, are read and written through
            // their HTML.
            const hasValue = 'value' in element;
            const isSelect = element.matches('ion-select');
            const current = hasValue ? String(element.value ?? '') : element.innerHTML;
            const usedValue = isSelect ? value.trim() : value;
            const write = (text: string): void => {
                // A select gets the value of the option whose content equals the wanted text. It
                // ignores `text`, so the cut and the paste choose the same option. Without such an
                // option the value stays as it was.
                if (isSelect) {
                    const option = [...element.querySelectorAll('ion-select-option')].find(
                        candidate => candidate.innerHTML.trim() === usedValue,
                    );
                    if (option) {
                        Object.assign(element, { value: option.value });
                    }
                } else if (hasValue) {
                    Object.assign(element, { value: text });
                } else {
                    element.innerHTML = text;
                }
            };
            const input = async (text: string, inputType: string): Promise<void> => {
                const event = new InputEvent('input', {
                    bubbles: true,
                    cancelable: true,
                    view: window,
                    inputType,
                    data: text || null,
                });

                await nextTick();
                // Written before the event goes out, so that listeners already read the new value.
                write(text);
                element.dispatchEvent(event);
            };

            // An empty field gets no cut, and an empty new value gets no paste: going from "abc"
            // to nothing sends a single `deleteByCut` event.
            if (current) {
                await input('', 'deleteByCut');
            }
            if (usedValue) {
                await input(usedValue, 'insertFromPaste');
            }
        });
    }

    /** Nothing when several match that don't lie in each other: nobody could say which one is meant. */
    private findOnly(
        locator: ElementLocator,
        container: HTMLElement,
        options: ElementSearchOptions,
    ): HTMLElement | undefined {
        // Nested matches are first reduced to the outermost, so a link and the text inside it
        // still count as one.
        const elements = this.getTopAncestors(this.findElementsBasedOnTextInContainer(locator, container, options));

        return elements.length === 1 ? elements[0] : undefined;
    }
}

export const TestingBehatDomUtils = makeSingleton(TestingBehatDomUtilsService);
