/*
 * Checks the page of general settings by calling its methods directly, without drawing its
 * template. Services are replaced by spies where a test needs a certain language, a failed write
 * or no real navigation. The alerts are real ones, so the tests look for them in the document and
 * press their buttons.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreConfig } from '@core/services/config';
import { CoreLang } from '@core/services/lang';
import { CoreNavigator } from '@core/services/navigator';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../../testing/unit/account';
import { CoreSettingsGeneralPage } from './general';

useAccounts();

/**
 * Looks in the document anew at each call, so an empty array means that no alert with buttons is
 * there at that moment.
 */
const getButtons = () => [...document.querySelectorAll<HTMLElement>('ion-alert button')];

it.each([
    ['en', ['en', 'en-us', 'de']],
    ['szl', ['en', 'en-us', 'de', 'szl']],
])('offers languages that have texts, beside the one in use: %s', async (language, offered) => {
    vi.spyOn(CoreLang.instance, 'getCurrentLanguage').mockResolvedValue(language);
    const page = new CoreSettingsGeneralPage();
    await page.ngOnInit();
    vi.restoreAllMocks();

    const codes = page.languages.map(({ code }) => code);

    // Filtering this fixed list makes the result independent of how the page sorts by name and of
    // further languages it offers.
    expect(['en', 'en-us', 'de', 'szl'].filter(code => codes.includes(code))).toEqual(offered);
});

it('says that a choice is not kept when the disk is full', async () => {
    vi.spyOn(CoreConfig.instance, 'set').mockRejectedValue(new CoreError('There is not enough space.'));
    new CoreSettingsGeneralPage().richTextEditorChanged(new Event('ionChange'));

    const alert = await vi.waitUntil(() => document.querySelector('ion-alert'));
    expect(alert.textContent).toContain('not enough space');
    await alert.dismiss();
    vi.restoreAllMocks();
});

it('changes the language for good after ten seconds, unless the user goes back', async () => {
    const restart = vi.spyOn(CoreNavigator.instance, 'navigate').mockResolvedValue(true);
    const told: string[] = [];
    const listener = CoreEvents.on(CoreEvents.LANGUAGE_CHANGED, language => told.push(language));
    const page = new CoreSettingsGeneralPage();
    const choose = async (language: string) => {
        page.selectedLanguage = language;
        await page.languageChanged(new Event('ionChange'));
    };
    const before = await CoreLang.getCurrentLanguage();

    // The language in use already: the page returns before it asks anything.
    await choose(before);
    expect(getButtons()).toEqual([]);

    // Just these two are faked, and the faked clock also moves on with real time, so waiting for
    // alerts still works.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    await choose('de');
    expect(await CoreLang.getCurrentLanguage()).toBe('de');
    // The first button is the one that cancels.
    getButtons()[0].click();
    await vi.waitFor(() => expect(getButtons()).toEqual([]));
    // Past the ten seconds the timer does fire, but it finds the question answered and must not
    // restart.
    await vi.advanceTimersByTimeAsync(11_000);
    expect(await CoreLang.getCurrentLanguage()).toBe(before);
    expect(page.selectedLanguage).toBe(before);
    expect(restart).not.toHaveBeenCalled();

    // Closed without an answer, and chosen anew before the time is over: only the new choice counts.
    await choose('de');
    await document.querySelector('ion-alert')?.dismiss();
    await vi.advanceTimersByTimeAsync(5000);
    await choose('fr');
    // Now 11 seconds after 'de' but 6 after 'fr'. A timer left over from 'de' would have restarted
    // by now.
    await vi.advanceTimersByTimeAsync(6000);
    expect(restart).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(5000);
    vi.useRealTimers();
    await vi.waitFor(() => expect(restart).toHaveBeenCalledExactlyOnceWith('/reload', { reset: true }));
    // Neither the cancelled choice nor the replaced one was announced.
    expect(told).toEqual(['fr']);
    expect(getButtons()).toEqual([]);
    listener.off();
});
