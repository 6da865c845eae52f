/**
 * A sheet in a text reaches the element that it stands in, and no further. The rules are parsed and written anew, so that no
 * stray bracket ends the scope. Web views that don't know scopes leave the whole sheet out.
 */
export function isolateSheet(style: HTMLStyleElement): void {
    if (!(style instanceof HTMLStyleElement) || !('CSSScopeRule' in window)) {
        return (style as Element).remove();
    }

    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style.textContent);
    style.textContent = `@scope { ${writeRules(sheet.cssRules)} }`;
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

            return rule instanceof CSSStyleRule ? rule.cssText : '';
        })
        .join(' ');
}
