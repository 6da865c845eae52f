/*
 * Checks where a popover of fixed size ends up for targets near each edge of the page, for
 * right-to-left reading and without a target. Places are functions of the page's size, because
 * that is known only when a case runs.
 */
import { fixMDPopoverPosition } from './popovers';

type Place = (width: number, height: number) => [left: number, top: number];

/** Size of the popover, and of its target. */
const SIZE = 200;
const TARGET = 40;

describe('a popover on a zoomed page', () => {
    afterEach(() => (document.dir = ''));

    test.each<{ name: string; target?: Place; place: Place; origin: string; isAbove?: boolean; dir?: string }>([
        { name: 'below its target', target: () => [50, 100], place: () => [50, 140], origin: 'left top' },
        {
            name: 'above a low target',
            // The target ends 20 above the page's bottom, so 200 more don't fit below it. The
            // popover's top becomes (height - 20) - 200 - 40, which is height - 260.
            target: (_, height) => [50, height - 60],
            place: (_, height) => [50, height - 60 - SIZE],
            origin: 'left bottom',
            isAbove: true,
        },
        {
            name: 'inside of the right edge',
            target: width => [width - TARGET, 100],
            place: width => [width - SIZE - 12, 140],
            origin: 'right top',
        },
        { name: 'inside of the left edge', target: () => [2, 100], place: () => [12, 140], origin: 'left top' },
        {
            name: 'at the right of its target, where reading begins there',
            // The right edges are aligned: 250 + 40 - 200 puts the left edge at 90, well inside
            // the padding of 12.
            target: () => [250, 100],
            place: () => [250 + TARGET - SIZE, 140],
            origin: 'right top',
            dir: 'rtl',
        },
        {
            name: 'in the middle without a target',
            place: (width, height) => [(width - SIZE) / 2, (height - SIZE) / 2],
            origin: 'left top',
        },
    ])('stands $name', ({ target, place, origin, isAbove = false, dir = '' }) => {
        document.dir = dir;
        const popover = document.body.appendChild(document.createElement('div'));
        popover.innerHTML = `
            <button style="position: fixed; padding: 0; border: 0; width: ${TARGET}px; height: ${TARGET}px"></button>
            <div class="popover-content" style="position: fixed; width: ${SIZE}px; height: ${SIZE}px"></div>`;
        const [button, content] = popover.children as unknown as HTMLElement[];
        const { clientWidth, clientHeight } = document.body;
        const event = new MouseEvent('click');

        if (target) {
            const [left, top] = target(clientWidth, clientHeight);
            Object.assign(button.style, { left: `${left}px`, top: `${top}px` });
            // Only a dispatched event has a target, and the position is worked out from that
            // target's box.
            button.dispatchEvent(event);
        }
        fixMDPopoverPosition(popover, target && event);

        // The origin is set with the vertical word first, but the browser gives it back with the
        // horizontal one first, as in "left top".
        const { left, top, transformOrigin } = content.style;
        expect([parseFloat(left), parseFloat(top), transformOrigin]).toEqual([
            ...place(clientWidth, clientHeight),
            origin,
        ]);
        expect(popover.classList.contains('popover-bottom')).toBe(isAbove);
        popover.remove();
    });
});
