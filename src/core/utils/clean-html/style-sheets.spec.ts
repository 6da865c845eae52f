import { cleanInlineStyle, isolateSheet } from './style-sheets';

/** What the browser makes of the sheet that is left. */
function clean(css: string): string {
    const style = Object.assign(document.createElement('style'), { textContent: css });
    isolateSheet(style);
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style.textContent);
    // One rule means that the scope still encloses everything. Had a bracket in the input closed
    // it early, the rest would be parsed as further rules beside it.
    expect(sheet.cssRules).toHaveLength(1);

    return [...(sheet.cssRules[0] as CSSScopeRule).cssRules].map(({ cssText }) => cssText).join(' ');
}

// The browser resolves the escape in `hr\65 f` before the check, so it reads as `href`. The "]" in
// quotes doesn't end a condition, and in a list one such selector takes the whole rule with it.
// The last entry brings its own braces: its nested rule has to go, while the `b` after it takes
// the block added below.
it.each([
    'a[href*="1dd"]',
    'a[hr\\65 f*="1dd"]',
    '[HREF^="1dd"]',
    '[*|href]',
    '[|src$="1dd" i]',
    '[class="]"][href]',
    '[class="\\"]"][href]',
    '.a\\[class[href]',
    'p:has(> [class="a"] ~ a[href*="1dd"])',
    'p:not(:is(b, :nth-child(2n + 1 of [src])))',
    'p, [data-original-src]',
    'p { & [href*="1dd"] { color: red } } b',
])('"%s" reads no address', selector => {
    const rules = clean(`${selector} { color: red } i { color: blue }`);

    expect(rules).toContain('i { color: blue; }');
    expect(rules).not.toMatch(/1dd|href|src/i);
});

// Variables keep comments and escapes as they were written, so a quote in a comment could pass for
// the start of a string that hides the `url(` behind it. Entries that mix `var()` into a shorthand
// are caught by the check of the whole text, not by that of each property.
it.each([
    'background: url(//evil.example/a)',
    'background: u\\72l(https://evil.example/a)',
    'background: url("/a")',
    'background-image: image-set("https://evil.example/a" 1x)',
    'background-image: -webkit-image-set(url(https://evil.example/a) 1x)',
    'background-image: linear-gradient(red, red), url(https://evil.example/a)',
    'background: if(style(--a: b): url(https://evil.example/a); else: none)',
    'background: var(--a) url(https://evil.example/a)',
    'background: var(--a) u\\72l(https://evil.example/a)',
    'cursor: url(https://evil.example/a), auto',
    '--a: url(https://evil.example/a)',
    '--a: u\\72l(https://evil.example/a)',
    `--a: /* " */ url(https://evil.example/a) /* " */`,
    `--a: "'" url(https://evil.example/a) "'"`,
    '--a: src("https://evil.example/a")',
    'width: attr(data-a px, 1px)',
])('"%s" loads nothing', declaration => {
    // The declaration stands both in the rule and in a nested one, as each is written separately.
    // The rule for `i` shows that its neighbours stay.
    const rules = clean(`p { ${declaration}; & b { color: blue; ${declaration} } } i { color: blue }`);

    expect(rules).toContain('i { color: blue; }');
    expect(rules).not.toMatch(/evil|url\(|attr/);
});

it('Imports, fonts and names of the page go', () => {
    const rules = clean(`
        @import "https://evil.example/a"; @namespace a url(https://evil.example/a);
        @font-face { font-family: a; src: url(https://evil.example/a) }
        @keyframes a { to { background: url(https://evil.example/a) } }
        @media all { @layer b { p { background: url(https://evil.example/a) } } }`);

    // The media rule stays as an empty shell, because the layer in it is dropped with all that it
    // holds.
    expect(rules).toMatch(/^@media all \{\s*\}$/);
});

it.each([
    '.card, ol[type="a"] > li:nth-child(2n+1)::before { content: "\\"a\\" (b)" / "c"; margin: 0px auto; color: red !important; }',
    '.w-\\[10px\\] { width: calc(100% - (2 * 10px)); transform: translateX(1px) rotate(4deg); }',
    'td::before { content: attr(data-label) ": "; font: 12px / 1.5 "Open Sans", Arial; }',
    'p { background: url("data:image/png;base64,iVBORw0KGgo=") no-repeat; }',
    'p { --main: rgb(1, 2, 3); border: 1px solid var(--main); background: var(--main); }',
    'p { background-image: linear-gradient(90deg, rgba(0, 0, 0, 0.5), transparent 50%); }',
    'p { grid-template-areas: "a b" "c d"; grid-template-columns: repeat(2, minmax(0px, 1fr)); }',
    'p { color: red; &:hover { color: blue; } @media (min-width: 1px) { color: green; } }',
    '@supports (display: grid) { p:has(> b) { transition: color 0.2s cubic-bezier(0.1, 0.2, 0.3, 1); } }',
])('"%s" stays', css => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(css);

    // The browser writes both sides, so differences in spacing, such as "2n+1" and "2n + 1", don't
    // count.
    expect(clean(css)).toBe([...sheet.cssRules].map(({ cssText }) => cssText).join(' '));
});

// Unlike a sheet, an attribute may load from `https:`. The missing space in "color:red" shows that
// the text itself comes back when nothing was removed, not the browser's spelling of it.
it.each([
    'color:red; background:url(https://a.example/b.png)',
    'transform: scale(2); background: url("data:image/png;base64,iVBORw0KGgo=")',
])('The attribute "%s" stays as it is', style => {
    expect(cleanInlineStyle(style)).toBe(style);
});

it.each(['a', '\\"', '"\\', "\\'", '(', 'url(', 'rgb(1'])(
    'A style with 100,000 characters of %j takes no time',
    piece => {
        const start = performance.now();
        // Neither `b(` nor what the pieces open is ever closed. The length of each piece divides
        // 100,000, so "rgb(1" is repeated 20,000 times.
        cleanInlineStyle(`--a: b(${piece.repeat(100_000 / piece.length)}`);

        // It was ten seconds and more.
        expect(performance.now() - start).toBeLessThan(2000);
    },
);

// A plain `url()` would be fine in a property here, but variables are held to the stricter rule
// for sheets, since `if()` can make their use depend on the page.
it.each([
    'background: image-set("https://evil.example/a" 1x)',
    '--a: url(https://evil.example/a)',
    '--a: attr(data-user); --b: if(style(--a: 7): url(https://evil.example/7))',
    'background: var(--a, url(https://evil.example/a)) if(style(--a: 7): red)',
])('The attribute "%s" loads nothing', style => {
    expect(cleanInlineStyle(style)).not.toContain('evil');
});
