/*
 * Checks the formula filter from marking to drawing. The first tests compare strings: which parts
 * of a text get marked, and for which sites. The drawing test uses the real typesetter on elements
 * attached to the document, as widths and letter shapes can only be checked there. The last one
 * covers the choice of a language pack.
 */
import { useAccounts } from '../../../testing/unit/account';
import { AddonFilterMathJaxLoaderHandler } from './services/handlers/mathjaxloader';

describe('Formulas in texts', () => {
    const { server, signIn } = useAccounts();

    beforeAll(() => signIn());

    const equation = (text: string) => `<span class="filter_mathjaxloader_equation">${text}</span>`;
    const nolink = (text: string) => `<span class="nolink">${text}</span>`;

    // Each formula gets its own nolink span, and the whole text gets one equation span around it.
    // Inside an open display formula, \( is ignored, so only the outer one is marked. In $$$ the
    // second and third dollar already close what the first two opened, so all three are wrapped. A
    // formula that never closes leaves the text as it was.
    it.each([
        [
            'inline',
            String.raw`So \(a\) and \(b\).`,
            equation(String.raw`So ${nolink('\\(a\\)')} and ${nolink('\\(b\\)')}.`),
        ],
        ['on a line of its own', String.raw`\[a\]$$b$$`, equation(nolink(String.raw`\[a\]`) + nolink('$$b$$'))],
        ['inside another', String.raw`$$a \(b\)$$`, equation(nolink(String.raw`$$a \(b\)$$`))],
        ['between three dollars', '$$$ x', equation(`${nolink('$$$')} x`)],
        ['that never ends', String.raw`\[a \(b`, String.raw`\[a \(b`],
        ['between single dollars, which may be prices', '$5 or $6', '$5 or $6'],
        ['that the site has marked', equation(String.raw`\(a\)`), equation(String.raw`\(a\)`)],
    ])('are marked when the site has not done it: %s', async (_, text, marked) => {
        expect(await AddonFilterMathJaxLoaderHandler.filter(text, undefined, { wsNotFiltered: true })).toBe(marked);
        // Without the option, marking is left to the site and the text comes back untouched.
        expect(await AddonFilterMathJaxLoaderHandler.filter(text)).toBe(text);
    });

    it('are marked for sites that are too old to do it', async () => {
        // Set before the sign-in, so that the new account meets the old version. 3.6 is below the
        // 3.7 from which marking is left to the site, so the text is marked even without
        // wsNotFiltered.
        Object.assign(server.info, { version: '2018120300', release: '3.6' });
        await signIn('bo');

        expect(await AddonFilterMathJaxLoaderHandler.filter('$$a$$')).toBe(equation(nolink('$$a$$')));
    });

    it('are drawn once each, with letters that are found from any page', async () => {
        const base = document.createElement('base');
        base.href = '/';
        const page = document.createElement('div');
        // Three formulas are to be drawn: two marked ones and the script, which handleHtml marks
        // itself. $$5$$ stands outside any mark and has to stay as text.
        page.innerHTML = `<p>${equation(String.raw`\(a^2\)`)} and ${equation('$$b$$')}, for $$5$$</p>
            <script type="math/tex; mode=display">c</script>`;
        document.head.append(base);
        document.body.append(page);

        // Two calls at once on the same page must not draw a formula twice.
        await Promise.all([
            AddonFilterMathJaxLoaderHandler.handleHtml(page),
            AddonFilterMathJaxLoaderHandler.handleHtml(page),
        ]);
        // handleHtml does not wait for the drawing. The queue runs in order, so this callback
        // comes after the work queued before it.
        await new Promise<void>(resolve => window.MathJax!.Hub.Queue(resolve));

        const letters = [...page.querySelectorAll('use')].map(use => use.href.baseVal);
        expect(page.querySelectorAll('.MathJax_SVG svg')).toHaveLength(3);
        // One use element for each of a, 2, b and c.
        expect(letters).toHaveLength(4);
        // Each address serves as a selector here, so it has to be a bare fragment such as #id that
        // names an element of this document.
        expect(letters.filter(address => !document.querySelector(address))).toEqual([]);
        expect(page.textContent).toContain('for $$5$$');

        // Wider than the page, a formula in a line scrolls.
        page.style.width = '100px';
        page.innerHTML = `<p>So ${equation(String.raw`\(a + b + c + d + e + f + g + h\)`)}</p>`;
        await AddonFilterMathJaxLoaderHandler.handleHtml(page);
        await new Promise<void>(resolve => window.MathJax!.Hub.Queue(resolve));
        // A scroll width equal to the page's own 100 pixels means that the formula does not stick
        // out.
        expect(page.scrollWidth).toBe(100);

        base.remove();
        page.remove();
    });

    // A language may have a pack under another code, as zh-tw does, or under its own. es-mx falls
    // back to es, and xx, which has no pack, ends at the app's default language.
    it.each([
        ['zh-tw', 'zh-hant'],
        ['pt-br', 'pt-br'],
        ['es-mx', 'es'],
        ['xx', 'en'],
    ])('speak the language of the app: %s', (language, pack) => {
        expect(AddonFilterMathJaxLoaderHandler.mapLanguageCode(language)).toBe(pack);
    });
});
