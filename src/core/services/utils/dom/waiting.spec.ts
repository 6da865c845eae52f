/*
 * Checks the waiting helpers on real elements in the page: which element ends up focused and
 * whether the keyboard is asked for, how often an element is looked up, and what waiting for
 * pictures reports. The platform and the keyboard are mocked where Android matters.
 */
import { CoreApp } from '@core/services/app';
import { CorePlatform } from '@core/services/platform';
import { useApp } from '../../../../testing/unit/app';
import * as waiting from './waiting';

useApp();

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';

describe('focusing', () => {
    const focus = async (markup: string): Promise<Element | null> => {
        const container = document.body.appendChild(document.createElement('div'));
        container.innerHTML = markup;
        await waiting.focusElement(container.firstElementChild as HTMLElement);
        // Read before the container goes, because removing a focused element gives the focus back
        // to the body.
        const focused = document.activeElement;
        container.remove();

        return focused;
    };

    test.each([
        { markup: '<input type="email">', opens: true },
        { markup: '<textarea></textarea>', opens: true },
        { markup: '<input type="checkbox">', opens: false },
        { markup: '<button>x</button>', opens: false },
    ])('$markup opens the keyboard of Android: $opens', async ({ markup, opens }) => {
        vi.spyOn(CorePlatform.instance, 'isAndroid').mockReturnValue(true);
        const openKeyboard = vi.spyOn(CoreApp.instance, 'openKeyboard').mockReturnValue();

        expect((await focus(markup))?.outerHTML).toBe(markup);
        expect(openKeyboard).toHaveBeenCalledTimes(opens ? 1 : 0);
        vi.restoreAllMocks();
    });

    it('leaves whoever has begun to write in another field meanwhile', async () => {
        document.body.insertAdjacentHTML('beforeend', '<p><input id="name"><input id="password"></p>');
        const [name, password] = document.querySelectorAll<HTMLInputElement>('p > input');
        // The call notes what has the focus now and then pauses at its first await, so the next
        // line moves the focus while it is under way.
        const focusing = waiting.focusElement(name);
        password.focus();
        await focusing;
        expect(document.activeElement).toBe(password);

        // This time the password field already has the focus when the call starts, so it doesn't
        // count as a change and the name field gets it.
        await waiting.focusElement(name);
        expect(document.activeElement).toBe(name);
        name.parentElement!.remove();
    });

    it('fails for what has no focus, and gives up on what refuses it', async () => {
        await expect(waiting.focusElement(undefined)).rejects.toThrow('Element to focus cannot be focused');
        // A disabled button never becomes the active element. All ten attempts run, with 50 ms
        // after each, and the promise then resolves without an error.
        expect((await focus('<button disabled>x</button>'))?.tagName).toBe('BODY');
    });
});

it('waits for an element, as often as it may', async () => {
    let lookUps = 0;
    const find = (): HTMLElement | null => (++lookUps === 3 ? document.body : null);

    // Five retries allow six look-ups, and the third one succeeds.
    expect(await waiting.waitElementToExist(find, 5, 1)).toBe(document.body);
    await expect(waiting.waitElementToExist(() => null, 0)).rejects.toThrow('Element not found');
});

it('tells whether it had to wait for pictures, also for those that fail', async () => {
    const container = document.createElement('div');
    expect(await waiting.waitForImages(container)).toBe(false);

    container.innerHTML = `<img src="${PICTURE}"><img src="data:image/png,broken">`;
    expect(await waiting.waitForImages(container)).toBe(true);
    // Loaded and failed pictures both count as complete, so nothing is left to wait for.
    expect(await waiting.waitForImages(container)).toBe(false);
});
