type Color = [red: number, green: number, blue: number];

/** What texts and signs need to be read by everybody. */
const CONTRAST = 4.5;

const BLACK: Color = [0, 0, 0];
const WHITE: Color = [255, 255, 255];

/**
 * The style sheet that gives the app a school's own colour, such as "#a11d33", in light and dark. A colour that would be hard
 * to read is used a little darker or lighter.
 *
 * @param light What it has to stand out from, of the app's own colours.
 */
export function makeAccentStyle(color: string, light: string, dark: string): string {
    const own = parse(color);
    const onLight = standOut(own, BLACK, parse(light));
    const softOnDark = mix(own, parse(dark), 0.75);
    const onDark = standOut(mix(own, WHITE, 0.3), WHITE, softOnDark, parse(dark));

    return [
        toRule(':root', {
            accent: onLight,
            'accent-strong': mix(onLight, BLACK, 0.2),
            'accent-soft': standOut(mix(onLight, WHITE, 0.88), WHITE, onLight),
            'on-accent': WHITE,
        }),
        toRule(':root:is(.dark, .starts-dark)', {
            accent: onDark,
            'accent-strong': mix(onDark, WHITE, 0.3),
            'accent-soft': softOnDark,
            'on-accent': standOut(mix(own, BLACK, 0.7), BLACK, onDark),
        }),
    ].join('');
}

export function getContrast(first: string, second: string): number {
    return contrast(parse(first), parse(second));
}

/** Moves a colour towards another until it can be read on each background. */
function standOut(color: Color, towards: Color, ...backgrounds: Color[]): Color {
    let share = 0;

    while (share < 1 && backgrounds.some(background => contrast(mix(color, towards, share), background) < CONTRAST)) {
        share += 0.02;
    }

    return mix(color, towards, share);
}

function mix(color: Color, other: Color, share: number): Color {
    return color.map((part, index) => Math.round(part + (other[index] - part) * Math.min(share, 1))) as Color;
}

function contrast(first: Color, second: Color): number {
    const [dark, light] = [first, second].map(getLuminance).sort((one, two) => one - two);

    return (light + 0.05) / (dark + 0.05);
}

function getLuminance(color: Color): number {
    const [red, green, blue] = color.map(part =>
        part / 255 <= 0.04045 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4,
    );

    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function parse(color: string): Color {
    const [, digits] = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(color) ?? [];
    if (!digits) {
        throw new Error(`"${color}" is no colour such as "#a11d33".`);
    }

    const size = digits.length / 3;

    return [0, 1, 2].map(index =>
        parseInt(digits.slice(index * size, (index + 1) * size).repeat(3 - size), 16),
    ) as Color;
}

function toRule(selector: string, colors: Record<string, Color>): string {
    const lines = Object.entries({ ...colors }).map(([name, color]) => `--core-${name}:${toHex(color)};`);

    return `${selector}{${lines.join('')}--core-accent-rgb:${colors['accent'].join()}}`;
}

function toHex(color: Color): string {
    return `#${color.map(part => part.toString(16).padStart(2, '0')).join('')}`;
}
