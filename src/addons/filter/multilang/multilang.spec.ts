/*
 * Runs both multilang handlers over the same texts, written once as spans and once as mlang marks,
 * and expects the same result from both. The user's language and its parent are mocked, so each
 * case decides what there is to choose from. The last two tests concern the span form alone:
 * separate rows, line breaks and nested markup.
 */
import { CoreLang } from '@core/services/lang';
import { useApp } from '../../../testing/unit/app';
import { AddonFilterMultilang2Handler } from '../multilang2/services/handlers/multilang2';
import { AddonFilterMultilangHandler } from './services/handlers/multilang';

describe('Texts in several languages', () => {
    useApp();

    const span = (language: string, text: string) => `<span lang="${language}" class="multilang">${text}</span>`;
    const mlang = (language: string, text: string) => `{mlang ${language}}${text}{mlang}`;

    // Each row has a title, the user's language, the blocks in order and the text expected. In the
    // first three the wanted block comes second, so falling back on the first would fail.
    it.each([
        [
            'the exact language',
            'es',
            [
                ['en', 'Hello'],
                ['es', 'Hola'],
            ],
            'Hola',
        ],
        [
            'a site code for a language of the app',
            'pt-br',
            [
                ['en', 'Hello'],
                ['pt_br', 'Oi'],
            ],
            'Oi',
        ],
        [
            'the parent of a language',
            'es-mx',
            [
                ['en', 'Hello'],
                ['es', 'Hola'],
            ],
            'Hola',
        ],
        [
            'the first when there is none',
            'de',
            [
                ['fr', 'Bonjour'],
                ['es', 'Hola'],
            ],
            'Bonjour',
        ],
    ] as const)('show %s', async (_, language, blocks, expected) => {
        vi.spyOn(CoreLang.instance, 'getCurrentLanguage').mockResolvedValue(language);
        // Only es-mx has a parent here, so pt-br can't reach its text through pt: pt_br itself has
        // to match.
        vi.spyOn(CoreLang.instance, 'getParentLanguage').mockReturnValue(language === 'es-mx' ? 'es' : undefined);

        // The blank between the blocks belongs to the row and goes with it: one word and " world"
        // remain.
        const texts = (write: typeof span) =>
            `<p>${blocks.map(block => write(block[0], block[1])).join(' ')} world</p>`;

        expect(await AddonFilterMultilangHandler.filter(texts(span))).toBe(`<p>${expected} world</p>`);
        expect(await AddonFilterMultilang2Handler.filter(texts(mlang))).toBe(`<p>${expected} world</p>`);
    });

    it('choose in each row for itself, over several lines, and leave other text alone', async () => {
        vi.spyOn(CoreLang.instance, 'getCurrentLanguage').mockResolvedValue('es');

        const text = `a ${span('en', 'one\ntwo')}${span('es', 'uno\ndos')} b <span class="x">c</span> ${span('en', 'end')}`;

        // The plain span stays and parts two rows. The second has English only, so its first block
        // is shown although the user reads Spanish.
        expect(await AddonFilterMultilangHandler.filter(text)).toBe('a uno\ndos b <span class="x">c</span> end');
    });

    it('keep their colours and marks', async () => {
        vi.spyOn(CoreLang.instance, 'getCurrentLanguage').mockResolvedValue('en');
        const red = (text: string) => `<span style="color: red">${text}</span>`;

        // A match that stopped at the first closing tag would cut the block after "red" and leave
        // the hat outside.
        const text = `<p>${span('en', `A ${red('red')} <b>hat</b>`)} ${span('es', `Un sombrero ${red('rojo')}`)}.</p>`;

        expect(await AddonFilterMultilangHandler.filter(text)).toBe(`<p>A ${red('red')} <b>hat</b>.</p>`);
    });
});
