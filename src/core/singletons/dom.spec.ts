/*
 * Checks the helpers for elements, forms and the directives registry against real elements in the
 * page. Tests build their markup with `add` and use `settles` to show that a promise is still
 * waiting before they cause what it waits for. Many results depend on layout, observers and real
 * timers, so the order of changes and waits within a test matters. The first block empties the
 * body after each of its tests.
 */
import { defineCustomElement as defineCheckbox } from '@ionic/core/components/ion-checkbox.js';
import { defineCustomElement as defineToggle } from '@ionic/core/components/ion-toggle.js';
import { useApp } from '../../testing/unit/app';
import { CoreDom } from './dom';
import { CoreDirectivesRegistry } from './directives-registry';
import { CoreEvents } from './events';
import { CoreForms } from './forms';

const wait = (ms = 0): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));

/**
 * Gives false when the promise is still pending after that many milliseconds. The promise itself
 * goes on, so a test can await it later, and a rejection within that time fails the test.
 */
const settles = (promise: Promise<unknown>, within: number): Promise<boolean> =>
    Promise.race([promise.then(() => true), wait(within).then(() => false)]);

/**
 * Returns only the first element of the markup; siblings after it are dropped. The parent may also
 * be a shadow root or an element that isn't in the page yet.
 */
function add(html: string, parent: ParentNode = document.body): HTMLElement {
    const template = document.createElement('template');
    template.innerHTML = html;
    const element = template.content.firstElementChild as HTMLElement;
    parent.append(element);

    return element;
}

describe('CoreDom', () => {
    useApp();
    afterEach(() => document.body.replaceChildren());

    it('finds the nearest match, also outside of shadow roots', () => {
        const host = add('<section class="a"><div class="host"></div></section>').firstElementChild as HTMLElement;
        // The paragraph lives in the shadow root of the host, where the browser's own `closest`
        // would stop. The search below has to step from the root to its host, and it starts once
        // from a text node, which has no `closest` at all.
        const inner = add('<p>Text</p>', host.attachShadow({ mode: 'open' }));

        expect(CoreDom.closest(inner.firstChild, '.host')).toBe(host);
        expect(CoreDom.closest(inner, '.a')).toBe(host.parentElement);
        expect(CoreDom.closest(inner, '.b')).toBeNull();
        expect(CoreDom.closest(null, 'p')).toBeNull();
        expect(CoreDom.isElementInDom(inner)).toBe(true);
    });

    // The ratio is the share of the element that must show. At -50px half of 100px is left, enough
    // for 0.5 but not for 1. The second row allows for rounding: 47.8 of 48px still count as
    // whole. An element without width is never inside, even at ratio 0, and one twice as wide as
    // the window can't be wholly inside.
    it.each([
        { style: 'left: 0; top: 0; width: 100px; height: 100px', ratio: 1, inside: true },
        { style: 'left: 0; bottom: -0.2px; width: 100px; height: 48px', ratio: 1, inside: true },
        { style: 'left: -50px; top: 0; width: 100px; height: 100px', ratio: 0.5, inside: true },
        { style: 'left: -50px; top: 0; width: 100px; height: 100px', ratio: 1, inside: false },
        { style: 'left: 0; top: -200px; width: 100px; height: 100px', ratio: 0.1, inside: false },
        { style: 'left: 110vw; top: 110vh; width: 100px; height: 100px', ratio: 0.1, inside: false },
        { style: 'left: 0; top: 0; width: 0; height: 100px', ratio: 0, inside: false },
        { style: 'left: 0; top: 0; width: 200vw; height: 100px', ratio: 1, inside: false },
    ])('tells whether $ratio of "$style" is in the window: $inside', ({ style, ratio, inside }) => {
        expect(CoreDom.isElementInViewport(add(`<div style="position: fixed; ${style}"></div>`), ratio)).toBe(inside);
    });

    it('waits until an element is in the page, and no longer once it is cancelled', async () => {
        const [element, other] = [document.createElement('p'), document.createElement('p')];
        const attached = CoreDom.waitToBeInDOM(element);
        const cancelled = CoreDom.waitToBeInDOM(other);
        cancelled.cancel();
        expect(await settles(attached, 20)).toBe(false);

        // Both elements enter the page in the same step, so the cancelling is all that sets the
        // two promises apart.
        add('<div></div>').append(element, other);
        await attached;
        // A cancelled wait stays pending for good measure of this check: had it been rejected,
        // `settles` would throw instead of giving false.
        expect(await settles(cancelled, 20)).toBe(false);
    });

    it('waits for an element inside another one, and until it is shown', async () => {
        const container = document.createElement('div');
        const search = CoreDom.waitToBeInsideElement(container, '.late');
        document.body.append(container);
        expect(await settles(search, 20)).toBe(false);

        // The element is found although it isn't displayed: being inside and being visible are
        // separate waits.
        const late = add('<p class="late" style="display: none">Text</p>', container);
        expect(await search).toBe(late);

        const visible = CoreDom.waitToBeVisible(late);
        expect(await settles(visible, 80)).toBe(false);
        late.style.display = '';
        await visible;
    });

    it.each(['with', 'without'])('watches an element come and go %s an intersection observer', async how => {
        // Kept so that the property can be put back as it was at the end; the run without the
        // observer has to do its work by other means.
        const observer = Object.getOwnPropertyDescriptor(window, 'IntersectionObserver') as PropertyDescriptor;
        if (how === 'without') {
            Reflect.deleteProperty(window, 'IntersectionObserver');
        }

        const element = add('<div style="position: fixed; left: 0; top: 0; width: 50px; height: 50px"></div>');
        const callback = vi.fn();
        const stop = CoreDom.watchElementInViewport(element, callback);
        await wait(100);
        // The state at the start is not reported, only changes of it.
        expect(callback).not.toHaveBeenCalled();

        const told: boolean[] = [];
        // The element starts in view, so the first change is to false. At -10px 40 of its 50px
        // still show, which is not enough to count as visible here.
        for (const isVisible of [false, true, false]) {
            element.style.top = isVisible ? '10px' : '-10px';
            told.push(isVisible);
            // Waits for each report before the next move, since quick moves could pass unnoticed.
            // The flat list also proves that each call gets just the one boolean.
            await vi.waitFor(() => expect(callback.mock.calls.flat()).toEqual(told));
        }

        stop();
        // The element was out of view last, so this move would be reported if the watch were still
        // on.
        element.style.top = '0';
        await wait(100);
        expect(callback).toHaveBeenCalledTimes(3);
        Object.defineProperty(window, 'IntersectionObserver', observer);
    });

    it('tells the last of a row of resizes, unless nobody listens any more', async () => {
        const [callback, stopped] = [vi.fn(), vi.fn()];
        const listener = CoreDom.onWindowResize(callback);
        const other = CoreDom.onWindowResize(stopped);
        window.dispatchEvent(new Event('resize'));
        window.dispatchEvent(new Event('resize'));
        // Switched off after the events but before the delayed call, which must then not come any
        // more.
        other.off();

        await vi.waitFor(() => expect(callback).toHaveBeenCalledOnce());
        expect(stopped).not.toHaveBeenCalled();
        listener.off();
    });

    it('scrolls only inside of a page', async () => {
        expect(await CoreDom.scrollToElement(add('<p>Text</p>'))).toBe(false);
    });

    it('scrolls to the place that an element has once its page is shown', async () => {
        const page = add(`<ion-content style="display: none; height: 200px; overflow: auto">
            <div style="height: 500px"></div><p style="margin: 0">Text</p></ion-content>`);
        const scrollToPoint = vi.fn();
        // Stands in for the methods of Ionic's component that the scroll relies on. The page is
        // its own scrolling element here.
        Object.assign(page, { getScrollElement: async () => page, scrollToPoint });
        const motion = vi.spyOn(window, 'matchMedia').mockReturnValueOnce({ matches: false } as MediaQueryList);
        const scroll = CoreDom.scrollToElement(page, 'p');
        // Without a layout the paragraph has no position, so the scroll must wait rather than go
        // to a wrong place.
        expect(await settles(scroll, 50)).toBe(false);

        page.style.display = 'block';
        expect(await scroll).toBe(true);
        // The block above the paragraph is 500px high and the paragraph has no margin, hence 500.
        // The last argument follows the media query: 200 when it doesn't match, 0 when it does.
        expect(scrollToPoint).toHaveBeenCalledExactlyOnceWith(0, 500, 200);

        motion.mockReturnValueOnce({ matches: true } as MediaQueryList);
        await CoreDom.scrollToElement(page, 'p');
        expect(scrollToPoint).toHaveBeenLastCalledWith(0, 500, 0);
        motion.mockRestore();
    });

    it('makes an element work like a button while it is enabled', () => {
        const element = add('<div>Open</div>');
        const callback = vi.fn();
        CoreDom.initializeClickableElementA11y(element, callback);
        /** Whether the browser still does something by itself, such as to scroll. */
        const press = (key: string): boolean =>
            ['keydown', 'keyup']
                .map(type => element.dispatchEvent(new KeyboardEvent(type, { key, cancelable: true })))
                .some(Boolean);

        element.click();
        // False means that both `keydown` and `keyup` were prevented; one of them let through
        // would give true. Together with the click, Enter and space make three calls, while other
        // keys are left to the browser.
        expect([press('Enter'), press(' '), press('a')]).toEqual([false, false, true]);
        expect(callback).toHaveBeenCalledTimes(3);
        expect([element.role, element.tabIndex, element.className]).toEqual(['button', 0, 'clickable']);

        // Set after the initialisation, so the attribute has to be read at each event and not just
        // once.
        element.dataset['disabledA11yClicks'] = 'true';
        element.click();
        press('Enter');
        expect(callback).toHaveBeenCalledTimes(3);

        // The text 'false' is truthy in JavaScript, so the value has to be compared as text for
        // clicks to work again.
        element.dataset['disabledA11yClicks'] = 'false';
        element.click();
        expect(callback).toHaveBeenCalledTimes(4);

        // These take the focus by themselves, or something inside them does.
        for (const html of ['<button>Open</button>', '<a href="#">Open</a>', '<ion-button>Open</ion-button>']) {
            const control = add(html);
            CoreDom.initializeClickableElementA11y(control, callback);
            expect([control.getAttribute('role'), control.getAttribute('tabindex'), control.className]).toEqual([
                null,
                null,
                '',
            ]);
        }
    });
});

describe('CoreForms', () => {
    it('reads the values of named fields', () => {
        const form = add(`<form>
            <input name="text" value="a"><textarea name="area">b</textarea><input value="unnamed">
            <input type="checkbox" name="on" checked><input type="checkbox" name="off">
            <input type="radio" name="radio" value="1"><input type="radio" name="radio" value="2" checked>
            <select name="one"><option value="x"></option></select>
            <select name="many" multiple><option selected>1</option><option>2</option><option selected>3</option></select>
            <input type="submit" name="submit" value="Send">
        </form>`) as HTMLFormElement;

        // The field without a name and the submit button are left out. Check boxes give booleans,
        // radio buttons the chosen value, and a multiple choice its values joined by commas.
        expect(CoreForms.getDataFromForm(form)).toEqual({
            text: 'a',
            area: 'b',
            on: true,
            off: false,
            radio: '2',
            one: 'x',
            many: '1,3',
        });
    });

    it('reads the check boxes and toggles of Ionic', async () => {
        defineCheckbox();
        defineToggle();
        const form = add(`<form>
            <ion-checkbox name="ticked" checked>A</ion-checkbox><ion-checkbox name="empty">B</ion-checkbox>
            <ion-toggle name="on" checked>C</ion-toggle><ion-toggle name="off">D</ion-toggle>
            <ion-checkbox name="own" value="boots" checked>E</ion-checkbox>
        </form>`) as HTMLFormElement;

        // Ionic's components set themselves up asynchronously, so the values may not be right at
        // the first try. A ticked box with a value of its own gives that value instead of true.
        await vi.waitFor(() =>
            expect(CoreForms.getDataFromForm(form)).toEqual({
                ticked: true,
                empty: false,
                on: true,
                off: false,
                own: 'boots',
            }),
        );
    });

    it('tells which form was sent', () => {
        const form = document.createElement('form');
        const callback = vi.fn();
        const listener = CoreEvents.on(CoreEvents.FORM_ACTION, callback, 'A');
        CoreForms.triggerFormSubmittedEvent({ nativeElement: form }, true, 'A');
        // Without an element there is no form to tell of, so no event may follow: the list below
        // holds the submit alone.
        CoreForms.triggerFormCancelledEvent(undefined, 'A');
        listener.off();

        expect(callback.mock.calls).toEqual([[{ form, action: 'submit', online: true, siteId: 'A' }]]);
    });
});

describe('CoreDirectivesRegistry', () => {
    class Spinner {
        done = false;

        async ready(): Promise<void> {
            await wait(10);
            this.done = true;
        }
    }
    // Has no `ready`, so waiting for the directives must pass over it without failing.
    class Tooltip {}

    it('finds what is on an element, and waits for it', async () => {
        const root = add('<div><p></p><p></p></div>');
        const [first, second] = root.children;
        const spinner = new Spinner();
        CoreDirectivesRegistry.register(first, new Spinner());
        // Takes the place of the spinner registered before it, because an element keeps one
        // instance per class. The tooltip is of another class and joins it.
        CoreDirectivesRegistry.register(first, spinner);
        CoreDirectivesRegistry.register(first, new Tooltip());

        expect(CoreDirectivesRegistry.resolve(first, Spinner)).toBe(spinner);
        expect(CoreDirectivesRegistry.resolve(second, Spinner)).toBeNull();
        expect(CoreDirectivesRegistry.resolve(undefined, Spinner)).toBeNull();
        expect(() => CoreDirectivesRegistry.require(second, Spinner)).toThrow();

        // Without a class it waits for whatever is on the matching elements. The second paragraph
        // has nothing registered and adds nothing to wait for.
        await CoreDirectivesRegistry.waitDirectivesReady(root, 'p');
        expect(spinner.done).toBe(true);
    });
});
