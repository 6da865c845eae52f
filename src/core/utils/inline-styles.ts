/** Writes a style attribute. Numbers are pixels. The last entry comes first. */
export function renderInlineStyles(styles: Record<string, string | number>): string {
    return Object.entries(styles).reduce(
        (text, [property, value]) => `${property}:${typeof value === 'number' ? `${value}px` : value};${text}`,
        '',
    );
}
