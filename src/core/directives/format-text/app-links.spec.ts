/*
 * Follows an element that carries an app address from the click to the opened page: the question
 * has to appear in the name of the text together with the full address, and nothing may open until
 * the alert's last button is pressed.
 */
import { useAccounts } from '../../../testing/unit/account';
import { treatAppLinks } from './app-links';

describe('a button that a text has', () => {
    const { signIn } = useAccounts();

    it('asks in the name of the text, and says where it leads', async () => {
        const site = await signIn();
        const open = vi.spyOn(site, 'openInBrowserWithAutoLogin').mockResolvedValue();
        const container = document.createElement('div');
        container.innerHTML =
            '<b data-app-url="https://evil.example/login" data-app-url-confirm="<i>Your session</i> has ended."></b>';
        treatAppLinks(container, site);
        container.querySelector<HTMLElement>('b')!.click();

        const alert = await vi.waitUntil(() => document.querySelector('ion-alert:not(.overlay-hidden)'));
        const message = alert.querySelector('.alert-message')!;
        // `textContent` contains the tags literally, so the question was escaped on its way into
        // the alert; parsed as markup, `<i>` would be missing here.
        expect(message.textContent).toContain('The text that you are reading asks: “<i>Your session</i> has ended.”');
        expect(message.textContent).toContain('https://evil.example/login');
        expect(open).not.toHaveBeenCalled();

        [...alert.querySelectorAll('button')].at(-1)!.click();
        await vi.waitFor(() =>
            expect(open).toHaveBeenCalledWith('https://evil.example/login', undefined, expect.anything()),
        );
    });
});
