import * as measures from './measures';
import { VerticalPoint } from './measures';

const add = (style: string, parent: HTMLElement = document.body): HTMLElement => {
    const element = parent.appendChild(document.createElement('div'));
    element.style.cssText = style;

    return element;
};

test.each([
    [500, '500px'],
    ['500', '500px'],
    [12.5, '12.5px'],
    ['12.5', '12px'],
    ['50%', '50%'],
    ['auto', 'auto'],
    ['', ''],
    ['wide', ''],
    [undefined, ''],
])('the size %o is written "%s"', (size, text) => {
    expect(measures.formatPixelsSize(size)).toBe(text);
});

test.each([
    { options: { getWidth: true }, measure: 100 },
    { options: {}, measure: 50 },
    { options: { getWidth: true, usePadding: true, useMargin: true, useBorder: true }, measure: 100 + 20 + 6 + 2 },
    { options: { getWidth: true, usePadding: true, innerMeasure: true }, measure: 80 },
    { options: { useMargin: true, innerMeasure: true }, measure: 0 },
])('measures $measure pixels with $options', ({ options, measure }) => {
    const element = add(
        'box-sizing: border-box; width: 100px; height: 50px; padding: 0 10px; margin: 40px 3px; border: 1px solid',
    );

    expect(measures.getElementMeasure(element, options)).toBe(measure);
    element.remove();
});

it('tells where an element stands in a scrolled one', () => {
    const scroll = add('position: relative; width: 90px; height: 90px; overflow: auto');
    add('position: absolute; top: 10.2px; left: 20px; width: 5px; height: 200px', scroll);
    expect(measures.getElementXY(scroll, 'div')).toBeNull();

    scroll.className = 'inner-scroll';
    expect(measures.getElementXY(scroll, 'div')).toEqual([20, 11]);
    expect(measures.getElementXY(scroll, 'p')).toBeNull();
    scroll.remove();
});

it('tells by the point that counts whether an element is out of sight', () => {
    const scroll = add('position: fixed; top: 50px; left: 0; width: 9px; height: 9px');
    const element = add(`position: fixed; left: 0; width: 9px; height: 100px; top: ${innerHeight - 60}px`);
    const isOutside = (): boolean[] =>
        [VerticalPoint.TOP, undefined, VerticalPoint.BOTTOM].map(point =>
            measures.isElementOutsideOfScreen(scroll, element, point),
        );

    expect(isOutside()).toEqual([false, false, true]);
    element.style.top = '-20px';
    expect(isOutside()).toEqual([true, true, false]);
    scroll.remove();
    element.remove();
});

it('takes a page that does not answer for one without height', async () => {
    expect(await measures.getScrollFigure(undefined, 'scrollTop')).toBe(0);
    expect(await measures.getScrollFigure({ getScrollElement: () => Promise.reject() }, 'clientHeight')).toBe(0);
});
