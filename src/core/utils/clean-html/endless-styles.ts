/** Levels of functions. Chromium takes twice as long with each level of some of them: ten seconds for 24. */
const MAX_DEPTH = 7;

/** Some thousand rules inside each other crash Chromium. Texts have fewer in all. */
const MAX_RULES = 2000;

/** Style sheets, and attributes that browsers read like one. */
const STYLES =
    /<style\b[^]*?(?:<\/style|$)|\b(?:style|fill|stroke|color)\s*=\s*(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^\s"'>]+)/gi;

const COMMENTS = /\/\*[^]*?(?:\*\/|$)/g;

/** Brackets, slashes and asterisks that are written as entities, which nobody does in a style. */
const DISGUISED =
    /&(?:#0*(?:4[0127]|12[35]|92)(?!\d)|#x0*(?:2[89af]|7[bd]|5c)(?![\da-f])|[lr]par|[lr]cub|[lr]brace|(?:mid)?ast|b?sol)/i;

/**
 * Takes the effect from styles that freeze or crash the browser as soon as it parses them. So it comes before anything that turns
 * a text of the site into elements, even if they are never shown.
 */
export function stopEndlessStyles(html: string): string {
    return html.replace(STYLES, style => {
        if (!isEndless(style)) {
            return style;
        }

        return style.startsWith('<') ? '<style></style' : `data-${style}`;
    });
}

function isEndless(style: string): boolean {
    return (
        DISGUISED.test(style) ||
        (style.match(/\{/g)?.length ?? 0) > MAX_RULES ||
        // Brackets in comments don't count. But what looks like a comment can also be a part of an address.
        [style, style.replace(COMMENTS, '')].some(text => getDepth(text) > MAX_DEPTH)
    );
}

function getDepth(text: string): number {
    let depth = 0;
    let deepest = 0;
    for (const bracket of text.match(/[()]/g) ?? []) {
        depth = bracket === '(' ? depth + 1 : Math.max(0, depth - 1);
        deepest = Math.max(deepest, depth);
    }

    return deepest;
}
