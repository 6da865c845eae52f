import { useApp } from '../../../../testing/unit/app';
import { FileOpenerMock } from './file-opener';

describe('the file opener of a browser', () => {
    useApp();

    it.each([
        ['Open file', 2],
        ['Cancel', 1],
    ])('asks for another click when the browser blocks the tab: "%s"', async (text, calls) => {
        const open = vi.spyOn(window, 'open').mockReturnValueOnce(null).mockReturnValue(window);
        const opening = new FileOpenerMock().open('/_fs/a.pdf');

        const button = await vi.waitUntil(() =>
            [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) button.alert-button')].find(
                ({ textContent }) => textContent!.trim() === text,
            ),
        );
        button.click();
        await opening;

        expect(open).toHaveBeenCalledTimes(calls);
        open.mockRestore();
        await vi.waitUntil(() => !document.querySelector('ion-alert'));
    });
});
