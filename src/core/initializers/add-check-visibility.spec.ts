/*
 * Compares the substitute with the browser's own `checkVisibility()`, so it has to run in a
 * browser that has the method and lays out elements.
 */
import { checkVisibility } from './add-check-visibility';

describe('the substitute for checkVisibility()', () => {
    afterEach(() => document.body.replaceChildren());

    it.each(['', 'display: none', 'display: contents', 'visibility: hidden', 'opacity: 0', 'position: fixed'])(
        'agrees with the browser on an element with "%s" and on its child',
        style => {
            const parent = document.body.appendChild(document.createElement('div'));
            const child = parent.appendChild(document.createElement('div'));
            parent.style.cssText = style;

            // The two can differ: with `display: contents` the parent has no box but its child
            // does.
            for (const element of [parent, child]) {
                for (const options of [undefined, { visibilityProperty: true }, { opacityProperty: true }]) {
                    expect(checkVisibility.call(element, options)).toBe(element.checkVisibility(options));
                }
            }
        },
    );
});
