/*
 * Drives CoreLang through whole starts of the app: a start restarts it, sets the configuration and
 * the saved language, fakes the language of the device, and waits until the texts are there. The
 * checks read the results where they show: in Translate, the attributes of the root element, the
 * locale of dayjs and the stored setting. The last group puts texts of the site and of plug-ins
 * over those of the app, and records in `announced` which changes listeners hear of.
 */
import { type AppConfiguration, CoreConstants } from '@core/constants';
import { Translate } from '@core/singletons/translate';
import { dayjs } from '@core/utils/dates';
import { useApp } from '../../testing/unit/app';
import { CoreApp } from './app';
import { CoreConfig } from './config';
import { CoreLang } from './lang';

describe('CoreLang', () => {
    const app = useApp();
    const root = document.documentElement;

    async function initializeDatabase(): Promise<void> {
        await Promise.all([CoreApp.initializeDatabase(), CoreConfig.initialize(), CoreConfig.initializeDatabase()]);
    }

    /** Starts the app anew and waits until it speaks its language. */
    async function start(
        deviceLanguage: string,
        chosen?: string,
        config: Partial<AppConfiguration> = {},
    ): Promise<void> {
        await app.restart();
        Object.assign(CoreConstants.CONFIG, config);
        await initializeDatabase();
        // A language saved by an earlier start would win over that of the device.
        await (chosen ? CoreConfig.set('current_language', chosen) : CoreConfig.delete('current_language'));
        vi.spyOn(navigator, 'language', 'get').mockReturnValue(deviceLanguage);

        await CoreLang.initialize();
        // The end of initialize() is not taken as the end of the start: the language also has to
        // be saved and set on the page.
        await vi.waitUntil(async () => (await CoreConfig.get<string>('current_language', '')) && root.lang);
        await vi.waitUntil(async () => Translate.getCurrentLang() === (await CoreLang.getCurrentLanguage()));
    }

    beforeAll(initializeDatabase);
    afterEach(() => {
        vi.restoreAllMocks();
        // Left in place, it would turn each later start to English.
        Reflect.deleteProperty(window, 'automatedApp');
    });
    afterAll(() => {
        root.lang = 'en';
        root.dir = 'ltr';
    });

    describe('chooses its language', () => {
        // A region is dropped where there is no language for it, as en-GB gives en, while some
        // codes lead to another name, as nb-NO gives no. Without a match it is English, and a
        // saved choice beats the device.
        it.each([
            ['pt-BR', undefined, 'pt-br'],
            ['en-GB', undefined, 'en'],
            ['nb-NO', undefined, 'no'],
            ['sr-RS', undefined, 'sr-cr'],
            ['zh-HK', undefined, 'zh-tw'],
            ['xx-YY', undefined, 'en'],
            ['pt-BR', 'sv', 'sv'],
        ])('on a device that speaks "%s" when the user chose "%s"', async (deviceLanguage, chosen, language) => {
            await start(deviceLanguage, chosen);

            expect(await CoreLang.getCurrentLanguage()).toBe(language);
            // The other format has an underscore, so pt-br becomes pt_br. Replacing one hyphen is
            // enough for the codes in this table.
            expect(await CoreLang.getCurrentLanguage('lms')).toBe(language.replace('-', '_'));
            expect(await CoreConfig.get('current_language')).toBe(language);
        });

        it('as it was chosen last, also while it is found out', async () => {
            // Saves sv, so that the second start has a language to find while another one is
            // chosen.
            await start('sv');
            await app.restart();
            await initializeDatabase();

            // Both run at once, and the lookup of the saved sv must not overwrite the fr that is
            // chosen meanwhile.
            await Promise.all([CoreLang.getCurrentLanguage(), CoreLang.changeCurrentLanguage('fr')]);
            expect(await CoreLang.getCurrentLanguage()).toBe('fr');
        });

        it('as the configuration forces it on the first start', async () => {
            await start('sv', undefined, { default_lang: 'fr', forcedefaultlanguage: true });

            expect(await CoreLang.getCurrentLanguage()).toBe('fr');
        });

        it('always as English when a test drives it', async () => {
            // Set before the start, as the language is chosen there. Even the saved fr loses to
            // it.
            Object.assign(window, { automatedApp: true });
            await start('sv', 'fr');

            expect(await CoreLang.getCurrentLanguage()).toBe('en');
        });
    });

    it.each([
        ['en', 'Cancel'],
        // Its own file lacks this text.
        ['de-du', 'Abbrechen'],
    ])('has its texts before the first page asks for one, in "%s"', async (language, text) => {
        // Does without start(), whose waiting would hide texts that arrive too late.
        await app.restart();
        Object.assign(CoreConstants.CONFIG, { default_lang: language });
        await initializeDatabase();
        await CoreConfig.set('current_language', language);
        await CoreLang.initialize();

        expect(Translate.instant('core.cancel')).toBe(text);
    });

    it('turns the page and the dates to the language of the texts that are shown', async () => {
        await start('en');
        expect([root.dir, dayjs().locale()]).toEqual(['ltr', 'en-gb']);

        // Nobody has translated them yet.
        await CoreLang.changeCurrentLanguage('szl');
        // The texts shown are still English, so the page and the dates must stay with English as
        // well.
        expect([root.lang, root.dir, dayjs().locale()]).toEqual(['en', 'ltr', 'en-gb']);

        await CoreLang.changeCurrentLanguage('ar');
        expect([root.lang, root.dir, dayjs().locale()]).toEqual(['ar', 'rtl', 'ar']);

        await CoreLang.changeCurrentLanguage('en-us');
        expect([root.lang, root.dir, dayjs().locale()]).toEqual(['en-us', 'ltr', 'en-us']);
    });

    it('completes a language with its parent, and does not change the parent', async () => {
        await start('en');
        // A copy, since a table that was changed in place would still equal itself below.
        const english = { ...(await CoreLang.getTranslationTable('en')) };

        await CoreLang.changeCurrentLanguage('en-us');
        const american = await CoreLang.getTranslationTable('en-us');

        expect(CoreLang.getParentLanguage()).toBe('en');
        expect(american).toMatchObject({ 'core.parentlanguage': 'en', 'core.cancel': english['core.cancel'] });
        expect([english['core.strftimedayshort'], american['core.strftimedayshort']]).toEqual([
            '%A, %d %B',
            '%A, %B %d',
        ]);
        expect(await CoreLang.getTranslationTable('en')).toEqual(english);
        await expect(CoreLang.getTranslationTable('nothing')).rejects.toThrow();
    });

    it('chooses the form of a text by its number, as each language counts', async () => {
        await start('en');
        const write = (): string[] =>
            [1, 2, 5].map(count => Translate.instant('core.fileuploader.maxfiles', { $a: count }));
        expect(write()).toEqual(['At most 1 file', 'At most 2 files', 'At most 5 files']);

        // Nobody has translated them yet.
        await CoreLang.changeCurrentLanguage('hsb');
        // Upper Sorbian has a form of its own for 2, but the text shown is English and has to be
        // counted the English way.
        expect(write()).toEqual(['At most 1 file', 'At most 2 files', 'At most 5 files']);

        await CoreLang.changeCurrentLanguage('pl');
        // Polish needs three forms here, for 1, for 2 and for 5, and the last word is the one that
        // changes.
        expect(write().map(text => text.split(' ').at(-1))).toEqual(['plik', 'pliki', 'plików']);
    });

    it("keeps the user's part of a text in several languages", async () => {
        await start('sv');

        // The text marks its languages in two ways, with spans and with mlang tags, and both have
        // to keep just the Swedish part.
        expect(
            await CoreLang.filterMultilang(
                '<span lang="en" class="multilang">Yes</span><span lang="sv" class="multilang">Ja</span>, ' +
                    '{mlang en}thanks{mlang}{mlang sv}tack{mlang}',
            ),
        ).toBe('Ja, tack');
    });

    it('reports a language that can not be read', async () => {
        await start('en');

        await expect(CoreLang.changeCurrentLanguage('nothing')).rejects.toThrow();
    });

    describe("shows the site's own texts", () => {
        let announced: string[];

        beforeEach(async () => {
            await start('en');
            announced = [];
            // Subscribes after the start, so that the language changes of the start itself are not
            // recorded.
            Translate.onLangChange.subscribe(({ lang }) => announced.push(lang));
        });

        it('at once, and gives the app its own back', () => {
            const shown = Translate.translate('core.ok');
            const text = Translate.instant('core.ok');
            expect(shown()).toBe(text);

            // Mixes blanks around the parts, both kinds of line ends, an empty line and a line
            // without a language, which must not replace Great. The key zqa.grades.own turns up as
            // core.grades.own.
            const customStrings =
                ' zq.core.ok | Fine | en \r\ncore.ok|Great|en\ncore.ok|no language\n\nzqa.grades.own|Own|en';
            CoreLang.loadCustomStrings(customStrings);
            expect(shown()).toBe('Great');
            expect(Translate.instant('core.grades.own')).toBe('Own');
            expect(announced).toEqual(['en']);

            // The same strings again change nothing, so listeners hear nothing.
            CoreLang.loadCustomStrings(customStrings);
            expect(announced).toEqual(['en']);

            CoreLang.loadCustomStrings('');
            expect(shown()).toBe(text);
            // The app has no text of its own here, so the key itself comes back.
            expect(Translate.instant('core.grades.own')).toBe('core.grades.own');
            expect(announced).toEqual(['en']);
        });

        it('in a language that is loaded later', async () => {
            // The text for fr_CA must not show up in fr, even though it comes first.
            CoreLang.loadCustomStrings('core.ok|Parfait|fr_CA\ncore.ok|Bien|fr');
            // Non loses to the site's Bien, while Nom stays, as the site has no text for it.
            CoreLang.addSitePluginsStrings('fr', { ok: 'Non', name: 'Nom' }, 'core.');
            expect(announced).toEqual([]);

            await CoreLang.changeCurrentLanguage('fr');
            expect(Translate.instant(['core.ok', 'core.name'])).toEqual({ 'core.ok': 'Bien', 'core.name': 'Nom' });
            expect(announced).toContain('fr');
        });

        it('also in a language that lacks them, as long as they are there', async () => {
            const getTexts = () => Object.values(Translate.instant(['core.ok', 'core.strftimedayshort', 'plugin.x.a']));
            const strings = 'core.ok|Fine|en\ncore.strftimedayshort|%d|en';
            CoreLang.loadCustomStrings(strings);
            await CoreLang.changeCurrentLanguage('en-us');
            // Fine comes from en, as en-us has no core.ok. Its own date format wins over the
            // custom one of en, and the plug-in's text isn't known yet.
            expect(getTexts()).toEqual(['Fine', '%A, %B %d', 'plugin.x.a']);

            CoreLang.addSitePluginsStrings('en', { a: 'A' }, 'plugin.x.');
            CoreLang.loadCustomStrings('core.ok|Great|en');
            // en-us is already shown here, so changes to its parent have to reach it at once.
            expect(getTexts()).toEqual(['Great', '%A, %B %d', 'A']);
            CoreLang.loadCustomStrings('core.ok|Great|en\ncore.ok|Awesome|en_us');
            // A custom text for en_us itself goes before the one for en.
            expect(getTexts()[0]).toBe('Awesome');

            CoreLang.clearCustomStrings();
            expect(getTexts()[0]).toBe('OK');
        });

        it('of plug-ins, with their placeholders', () => {
            // Comes before the plug-in's own strings and must still win over them.
            CoreLang.loadCustomStrings('plugin.x.title|Custom|en');
            CoreLang.addSitePluginsStrings(
                'en',
                {
                    title: 'Title',
                    of: '{$a->done}/{$a->all}, {$a}',
                    own: '{{$a.done}} and {{$a}}',
                    plain: '{ $a } {}',
                },
                'plugin.x.',
            );
            const getText = (name: string, $a: unknown): string => Translate.instant(`plugin.x.${name}`, { $a });

            expect(getText('title', 1)).toBe('Custom');
            // {$a->done} reads a property, while a bare {$a} takes the whole value as a string,
            // here x from its toString().
            expect(getText('of', { done: 1, all: 2, toString: () => 'x' })).toBe('1/2, x');
            expect(getText('own', { done: 1, toString: () => 'x' })).toBe('1 and x');
            // Braces with blanks or nothing inside are plain text, not placeholders.
            expect(getText('plain', 1)).toBe('{ $a } {}');
            expect(announced.at(-1)).toBe('en');
        });
    });
});
