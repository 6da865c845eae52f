import { CoreContentLinksHelper } from '../features/contentlinks/services/contentlinks-helper';
import { CoreApp } from '../services/app';
import { CoreConfig } from '../services/config';
import { CoreUtils } from '../services/utils/utils';
import { useApp } from '../../testing/unit/app';
import { CoreWindow } from './window';

describe('CoreWindow', () => {
    useApp();

    beforeAll(async () => {
        const databases = Promise.all([CoreApp.initializeDatabase(), CoreConfig.initializeDatabase()]);
        await CoreConfig.initialize();
        await databases;
    });

    /** Answers the question in the dialog, and gives its text. */
    const answer = async (button: string, dontAskAgain = false): Promise<string> => {
        const control = await vi.waitUntil(
            () =>
                [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) .alert-button')].find(
                    ({ textContent }) => textContent?.trim() === button,
                ),
            5000,
        );
        const alert = control.closest('ion-alert') as HTMLIonAlertElement;
        const message = alert.querySelector('.alert-message')?.textContent ?? '';
        if (dontAskAgain) {
            alert.querySelector<HTMLElement>('.alert-checkbox')?.click();
        }
        control.click();
        await vi.waitUntil(() => !document.querySelector('ion-alert'));

        return message;
    };

    it.each([
        { name: '_blank', hasScreen: true, opensBrowser: false },
        { name: '_blank', hasScreen: false, opensBrowser: true },
        { name: '_system', hasScreen: true, opensBrowser: true },
    ])('prefers a screen of the app to the browser: %o', async ({ name, hasScreen, opensBrowser }) => {
        vi.spyOn(CoreContentLinksHelper.instance, 'handleLink').mockResolvedValue(hasScreen);
        const openInBrowser = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
        await CoreWindow.open('https://school.example/course/view.php?id=2', name);

        expect(openInBrowser).toHaveBeenCalledTimes(opensBrowser ? 1 : 0);
        vi.restoreAllMocks();
    });

    it('asks before the browser opens, until the user has heard enough', async () => {
        const url = 'https://example.org/?a=1&b=<i>2</i>';

        const refused = vi.fn();
        const asked = CoreWindow.confirmOpenBrowserIfNeeded(url).catch(refused);
        expect(await answer('Cancel')).toContain(url);
        await asked;
        expect(refused).toHaveBeenCalledOnce();

        const confirmed = CoreWindow.confirmOpenBrowserIfNeeded(url);
        await answer('Open in browser', true);
        await confirmed;
        await CoreWindow.confirmOpenBrowserIfNeeded(url);
    });
});
