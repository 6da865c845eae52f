import { useApp } from '../../../../testing/unit/app';
import * as html from './html';

useApp();

const makeElement = (markup: string): HTMLElement => {
    const element = document.createElement('div');
    element.innerHTML = markup;

    return element;
};

it.each([
    { name: 'a lone quote', markup: '<a href="x" " title="y">z</a>', fixed: '<a href="x" title="y">z</a>' },
    { name: 'a quote in a longer name', markup: '<a b"c="1">z</a>', fixed: '<a b"c="1">z</a>' },
    { name: 'a tag that is left open', markup: '<div><b>z', fixed: '<div><b>z</b></div>' },
])('repairs $name', ({ markup, fixed }) => {
    expect(html.fixHtml(document.createElement('template'), markup)).toBe(fixed);
});

it.each([
    { css: 'a { background: url(a.png) } b { background: URL( "b c.png" ) }', urls: ['a.png', 'b c.png'] },
    { css: "url(' a.png ') url(a.png)", urls: ['a.png', 'a.png'] },
    { css: `url(data:image/png;base64,AA) url("data:image/png,A") url( 'DATA:,' )`, urls: [] },
    {
        css: `@import url("x.css");\n@font-face { src: url(f.woff2) format("woff2"), url( g.woff ) }`,
        urls: ['x.css', 'f.woff2', 'g.woff'],
    },
    { css: 'url() url("")', urls: [] },
])('finds the addresses in $css', ({ css, urls }) => {
    expect(html.extractUrlsFromCSS(css)).toEqual(urls);
});

it('replaces addresses of the site by those of local files', () => {
    const paths = {
        'https://a.b/my file.png': 'local.png',
        'https://a.b/why?.png': 'why.png',
        'https://a.b/p.png?rev=1': 'poster.png',
    };
    const anchors: string[] = [];

    const restored = html.restoreSourcesInHtml(
        [
            '<img src="https://a.b/my%20file.png?rev=2">',
            '<img src="https://a.b/why%3F.png">',
            '<video poster="https://a.b/p.png?rev=1"></video>',
            '<video poster="https://a.b/my%20file.png?rev=2"></video>',
            '<a href="https://a.b/my%20file.png">x</a>',
        ].join(''),
        paths,
        (anchor, href) => anchors.push(`${anchor.textContent} ${href}`),
    );

    expect(restored).toBe(
        [
            '<img src="local.png">',
            '<img src="why.png">',
            '<video poster="poster.png"></video>',
            '<video poster="https://a.b/my%20file.png?rev=2"></video>',
            '<a href="local.png">x</a>',
        ].join(''),
    );
    expect(anchors).toEqual(['x local.png']);
});

it.each([
    { name: 'to the end', prepend: false, markup: 'old<i>1</i>a<b>2</b>' },
    { name: 'to the start, before texts too', prepend: true, markup: 'a<b>2</b>old<i>1</i>' },
])('moves elements and texts $name', ({ prepend, markup }) => {
    const target = makeElement('old<i>1</i>');
    const moved = html.moveChildren(makeElement('a<b>2</b>'), target, prepend);

    expect(moved.map(node => node.textContent)).toEqual(['a', '2']);
    expect(target.innerHTML).toBe(markup);
});

it('removes the first match, or all', () => {
    expect(html.removeElementFromHtml('<i>1</i><b>2</b><i>3</i>', 'i')).toBe('<b>2</b><i>3</i>');
    expect(html.removeElementFromHtml('<i>1</i><b>2</b><i>3</i>', 'i', true)).toBe('<b>2</b>');
});
