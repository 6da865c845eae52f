/*
 * Checks that markup survives the round trip through `toEditable` and `toFormHtml`, and that
 * nothing in it takes effect in the page meanwhile. The samples pass through one shared element
 * attached to the document, whose `innerHTML` is what gets converted back. Other cases inspect the
 * fragment before it enters the page, force the fallback for a missed element, or give
 * `toFormHtml` edited markup directly.
 */
import { ATTACKS } from '../../../../testing/site-texts';
import { toEditable, toFormHtml } from './editable-html';

describe('Texts that are edited', () => {
    const area = document.createElement('div');

    beforeAll(() => document.body.append(area));
    afterAll(() => area.remove());

    // Each sample is written just as the browser serialises it, with `&nbsp;` and `autofocus=""`
    // for instance, because the result is compared character by character. White space counts too:
    // the line break and two spaces before the first `<li>` are kept as a piece that the `li`
    // refers to, and are written back in front of it.
    it.each([
        '<p>A &lt; B &amp; C&nbsp;</p>',
        '<p title="a &gt; b &lt;b&gt;">x</p><!-- <b> -->',
        '<img alt="x" onerror="parent.attacked = 1" src="x:y">',
        '<a title="t" href="java\tscript:attacked()" class="c">x</a>',
        '<iframe srcdoc="&lt;script&gt;parent.attacked = 1&lt;/script&gt;" title="t"></iframe>',
        '<iframe src="about:blank#1"></iframe><object data="about:blank#2"></object>',
        '<style>body { display: none }</style><p>x</p><script>window.attacked = 1</script>',
        '<svg><animate onbegin="attacked = 1" dur="1s"></animate></svg>',
        '<p>a</p><form><input name="children"><input name="children"><p><iframe src="about:blank#3"></iframe></p></form>',
        '<div><form>JavaScript: <input name="localName"><input name="outerHTML"><input name="replaceWith"></form></div>',
        '<input autofocus="" name="title" onfocus="attacked = 1">',
        'Words <mark class="a">without</mark> <del>a</del> paragraph\n<hr>\n<p></p>\n',
        '<ul class="">\n  <li>one\n<ul><li>two</li></ul></li>\n <!-- three -->\n</ul>',
        '<p><span lang="en" class="multilang">Chart</span><span lang="de" class="multilang">Karte</span> \\(x<sup>2</sup>\\)</p>',
        '<table class="t">\n<caption>c</caption><tbody>\n<tr>\n<th scope="row">a</th>\n<td></td>\n</tr></tbody></table>',
        '<p><video controls="" autoplay="" src="/a.mp4"><track src="/a.vtt"><b>No films</b></video> <math><mi>x</mi></math></p>',
        '<a href="/b"><div>Card</div></a><pre>a\n  b</pre><p>ខ្មែរ\u200Bភាសា</p>',
    ])('come back as they were, and do nothing meanwhile: %s', async html => {
        area.replaceChildren(toEditable(html));
        // Load errors, frames and animations fire their events later, so checking at once would
        // miss them.
        await new Promise(done => setTimeout(done, 20));

        expect(toFormHtml(area.innerHTML)).toBe(html);
        expect('attacked' in window).toBe(false);
        // Would be `none` if the sample's `<style>` element had reached the page.
        expect(getComputedStyle(document.body).display).toBe('block');
        expect(area.querySelector('[name], [src^="about"], [onerror], script')).toBeNull();
    });

    it('keep the words around a hostile part editable, and let none of it into the page', () => {
        for (const [name, attack] of Object.entries(ATTACKS)) {
            const content = toEditable(`<p>Before</p>${attack}`);
            const active = [...content.querySelectorAll('*')].filter(
                element =>
                    element.matches('form, iframe, object, embed, script, style, svg, [name]') ||
                    element.getAttributeNames().some(attribute => /^on[a-z]+$/.test(attribute)),
            );

            // Also shows that only the part itself was set aside: if the whole text were, the
            // first element would hold just a picture, without text. The soft checks let the loop
            // go on, so one run reports every failing name.
            expect.soft(content.firstElementChild?.textContent, name).toBe('Before');
            expect.soft(active, name).toEqual([]);
        }
    });

    it('are set aside whole when an element was overlooked', () => {
        const html = '<p>a</p><iframe src="about:blank#4"></iframe>';
        // With no children reported, `arrange` skips the frame. The final check uses
        // `querySelectorAll`, so it still finds the frame and replaces the whole text with one
        // placeholder.
        const children = vi.spyOn(DocumentFragment.prototype, 'children', 'get').mockReturnValue([] as never);
        const content = toEditable(html);
        children.mockRestore();
        area.replaceChildren(content);

        expect(area.querySelector('iframe')).toBeNull();
        expect(toFormHtml(area.innerHTML)).toBe(html);
    });

    it('are written with the tags that say what is meant, and with the addresses of the site', () => {
        area.innerHTML =
            '<p><b class="a">x</b><i>y</i></p><img src="blob:1" alt="z" data-original-src="https://a/b.png">';

        expect(toFormHtml(area.innerHTML)).toBe(
            '<p><strong class="a">x</strong><em>y</em></p><img src="https://a/b.png" alt="z">',
        );
    });
});
