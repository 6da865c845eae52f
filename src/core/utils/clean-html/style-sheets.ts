/**
 * A sheet in a text reaches the element that it stands in, and no further. The rules are parsed and written anew, so that no
 * stray bracket ends the scope. Web views that don't know scopes leave the whole sheet out.
 *
 * A rule that looks for a part of an address and then loads a picture would tell a stranger that part. So rules can neither
 * read addresses nor load anything: either alone would do.
 */
export function isolateSheet(style: HTMLStyleElement): void {
    if (!(style instanceof HTMLStyleElement) || !('CSSScopeRule' in window)) {
        return (style as Element).remove();
    }

    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style.textContent);
    style.textContent = `@scope { ${writeRules(sheet.cssRules)} }`;
}

/** What may stay of a `style` attribute. It can load pictures as an `img` can, but not depending on what is in the page. */
export function cleanInlineStyle(text: string): string {
    const { style } = document.createElement('i');
    style.cssText = text;
    const before = style.cssText;
    const after = writeDeclarations(style, ANYWHERE);

    return after === before ? text : after;
}

/** Names of animations, fonts and properties hold for the whole page, so such rules go. */
function writeRules(rules: CSSRuleList): string {
    return [...rules]
        .map(rule => {
            if (rule instanceof CSSMediaRule) {
                return `@media ${rule.media.mediaText} { ${writeRules(rule.cssRules)} }`;
            }
            if (rule instanceof CSSSupportsRule) {
                return `@supports ${rule.conditionText} { ${writeRules(rule.cssRules)} }`;
            }
            if (rule instanceof CSSStyleRule) {
                return readsNoAddress(rule.selectorText)
                    ? `${rule.selectorText} { ${writeDeclarations(rule.style)} ${writeRules(rule.cssRules)} }`
                    : '';
            }

            // Declarations that follow a nested rule.
            return 'CSSNestedDeclarations' in window && rule instanceof CSSNestedDeclarations
                ? writeDeclarations(rule.style)
                : '';
        })
        .join(' ');
}

/** Those that never hold an address. */
const HARMLESS_ATTRIBUTES =
    'align|class|colspan|dir|height|id|lang|open|rel|role|rowspan|scope|start|target|type|valign|width';

/** An escaped character, or a condition on such an attribute. */
const HARMLESS_PARTS = new RegExp(
    String.raw`\\[^]|\[(?:${HARMLESS_ATTRIBUTES})(?:[~|^$*]?="(?:[^"\\]|\\[^])*"(?: [is])?)?\]`,
    'gi',
);

/** @param selector As the browser writes it: without comments, and escaped only where it must be. */
function readsNoAddress(selector: string): boolean {
    return !/[["]/.test(selector.replace(HARMLESS_PARTS, ''));
}

/** Functions that compute a value. Any other, such as `image-set()` or one that browsers learn tomorrow, could load something. */
const HARMLESS_FUNCTIONS = new RegExp(
    `^(?:-webkit-|-moz-)?(?:${[
        ...['', 'var', 'env', 'calc', 'min', 'max', 'clamp', 'counters?', 'cubic-bezier', 'steps', 'linear'],
        ...['rgba?', 'hsla?', 'hwb', '(?:ok)?lab', '(?:ok)?lch', 'color', 'color-mix', 'light-dark'],
        ...['(?:repeating-)?(?:linear|radial|conic)-gradient', 'gradient', 'from', 'to', 'color-stop'],
        ...['matrix(?:3d)?', '(?:translate|scale|rotate)(?:3d|[xyz])?', 'skew[xy]?', 'perspective'],
        ...[
            'blur',
            'brightness',
            'contrast',
            'drop-shadow',
            'grayscale',
            'hue-rotate',
            'invert',
            'opacity',
            'saturate',
        ],
        ...['sepia', 'minmax', 'repeat', 'fit-content', 'circle', 'ellipse', 'inset', 'polygon', 'path', 'rect'],
    ].join('|')})$`,
    'i',
);

// These match wherever a string or a word begins, also if its end is missing. Otherwise the search would begin again at each
// of its characters, which takes minutes for a long one.
const STRINGS = /"[^"\\\n]*(?:\\[^][^"\\\n]*)*("?)|'[^'\\\n]*(?:\\[^][^'\\\n]*)*('?)/g;
const WORDS = /[^\s"(),:;/*+]+\(?|\(/g;

/** Tables on narrow screens show the names of their columns so. */
const SHOWN_WORDS = /\battr\((?:data-[\w-]+|title|alt|aria-label)\)/g;

const ON_DEVICE = /^(?:data:|#)/i;
const ANYWHERE = /^(?:data:|#|https?:)/i;

/** @param source Where pictures may come from. */
function writeDeclarations(style: CSSStyleDeclaration, source = ON_DEVICE): string {
    for (const name of [...style]) {
        // The value of a variable can be loaded by a rule, which applies or not.
        if (!loadsOnly(name.startsWith('--') ? ON_DEVICE : source, style.getPropertyValue(name))) {
            style.removeProperty(name);
        }
    }

    // A variable in a shorthand hides what its parts hold.
    return loadsOnly(source, style.cssText) ? style.cssText : '';
}

function loadsOnly(source: RegExp, declarations: string): boolean {
    const rest = declarations
        .replace(STRINGS, (string, end1, end2) => {
            if (!end1 && !end2) {
                return string;
            }

            return source.test(string.slice(1)) ? '"loaded"' : '""';
        })
        .replace(/\burl\("loaded"\)/g, ' ')
        .replace(SHOWN_WORDS, ' ');
    const functions = (rest.match(WORDS) ?? []).filter(word => word.endsWith('('));

    // The browser leaves variables as they were written. With a comment or an escape, they may mean something else than it seems.
    return !/\\|'|\/\*/.test(rest) && functions.every(name => HARMLESS_FUNCTIONS.test(name.slice(0, -1)));
}
