/*
 * Checks the prefixing of style rules and the component that puts them into the page. Results are
 * mostly parsed by the browser first, so the tests compare the rules that take effect and not
 * their spacing.
 */
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { prefixCSS } from './prefix-css';
import { CoreStyleComponent } from './style';

const app = useApp();

/** The rules as the browser reads them. */
function readRules(css: string): string[] {
    const sheet = new CSSStyleSheet();
    // The parser drops broken rules without an error, so damaged CSS shows up as missing entries.
    // It also rewrites values, such as 0 to 0px.
    sheet.replaceSync(css);

    return [...sheet.cssRules].map(({ cssText }) => cssText);
}

it('puts the prefix before each selector', () => {
    expect(readRules(prefixCSS('h1, .note > p { margin: 0 } a { color: red }', '.block'))).toEqual([
        '.block h1, .block .note > p { margin: 0px; }',
        '.block a { color: red; }',
    ]);
});

it.each([
    ['a block comment', 'a { color: red } /* b, c {\n } */ i { top: 0 }'],
    ['a line comment', 'a { color: red }// b, c { }\ni { top: 0 }'],
    ['an apostrophe in a comment', "// don't\na { color: red } /* it's */ i { top: 0 }"],
])('leaves out %s', (_, css) => {
    expect(readRules(prefixCSS(css, '#x'))).toEqual(['#x a { color: red; }', '#x i { top: 0px; }']);
});

// Slashes and comment signs inside an address must not be cut out as comments.
it.each(['url(//host/x.png)', 'url("https://host/x.png")', 'url(https://host/a//b.png)', "url('a/*b*/c.png')"])(
    'keeps the address %s, and the rules after it',
    address => {
        const css = prefixCSS(`a { background: ${address} } i { top: 0 }`, '#x');

        expect(css).toContain(address);
        // A cut address would swallow the second rule and leave fewer than two.
        expect(readRules(css)).toHaveLength(2);
    },
);

it('changes nothing without a prefix', () => {
    const css = 'a { color: red } /* note */';

    // Even the comment stays, as the text is returned before any replacing.
    expect(prefixCSS(css, '')).toBe(css);
    expect(prefixCSS('', '#x')).toBe('');
});

it('holds one style element with the newest rules', () => {
    const component = render(app, CoreStyleComponent);
    const element = component.location.nativeElement;

    // Two changes in a row: the second must replace the first style element, not add another.
    component.setInput('css', 'a { color: red }');
    component.changeDetectorRef.detectChanges();
    component.setInput('prefix', '#x');
    component.changeDetectorRef.detectChanges();

    expect(element.children).toHaveLength(1);
    expect(element.firstChild.sheet.cssRules[0].selectorText).toBe('#x a');
    component.destroy();
});
