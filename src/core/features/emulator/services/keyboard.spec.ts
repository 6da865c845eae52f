/*
 * Plays a phone's keyboard by changing the window's height and moving the focus, and records in
 * one list what the service tells, so that the order of showing and hiding is checked too.
 */
import { KeyboardMock } from './keyboard';

describe('the keyboard of a browser', () => {
    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
        document.body.replaceChildren();
    });

    it('is there while somebody types in a window that has got lower', () => {
        vi.useFakeTimers();
        const touch = matchMedia('(pointer: coarse)');
        // The service made its own query when it was imported, so the getter is replaced on the
        // prototype that both share.
        vi.spyOn(Object.getPrototypeOf(touch) as MediaQueryList, 'matches', 'get').mockReturnValue(true);
        const resize = (height: number): void => {
            vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(height);
            window.dispatchEvent(new Event('resize'));
        };
        const field = document.body.appendChild(document.createElement('input'));
        const keyboard = new KeyboardMock();
        const heard: (number | string)[] = [];
        keyboard.onShow.subscribe(height => heard.push(height));
        keyboard.onHide.subscribe(() => heard.push('hidden'));

        resize(800);
        resize(500);
        resize(800);
        field.focus();
        // 800 - 740 = 60 pixels is below the limit of 150, so it counts as no keyboard.
        resize(740);
        expect(heard).toEqual([]);

        resize(460);
        expect(heard).toEqual([340]);
        // A tap on a button takes the focus before the keyboard goes.
        field.blur();
        expect(heard).toEqual([340]);
        resize(800);
        expect(heard).toEqual([340, 'hidden']);

        field.focus();
        resize(460);
        // No resize follows this time, so only the delayed `focusout` can tell that the keyboard
        // is gone.
        field.blur();
        vi.runAllTimers();
        expect(heard).toEqual([340, 'hidden', 340, 'hidden']);
    });
});
