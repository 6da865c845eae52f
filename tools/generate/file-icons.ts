import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { GeneratedFiles } from '../generate';
import { ROOT } from '../files';

/** The symbol and the colour of each kind of file. */
const ICONS: Record<string, [symbol: string, colour: string]> = {
    archive: ['box-archive', '#795548'],
    audio: ['music', '#ad1457'],
    code: ['code', '#455a64'],
    document: ['file-lines', '#1565c0'],
    folder: ['folder', '#a85b00'],
    html: ['globe', '#00796b'],
    image: ['image', '#00788a'],
    pdf: ['file-pdf', '#c62828'],
    presentation: ['chalkboard-user', '#c2410c'],
    spreadsheet: ['table-cells', '#2e7d32'],
    text: ['align-left', '#546e7a'],
    unknown: ['file', '#616161'],
    video: ['film', '#6a1b9a'],
};

const SIZE = 48;
const SYMBOL_SIZE = 26;

/** Draws the icons of files: white symbols of Font Awesome Free on coloured tiles, which show on light and dark pages. */
export default function generateFileIcons(): GeneratedFiles {
    return Object.fromEntries(
        Object.entries(ICONS).map(([name, icon]) => [`assets/img/files/${name}.svg`, draw(...icon)]),
    );
}

function draw(symbol: string, colour: string): string {
    const path = join(ROOT, `node_modules/@fortawesome/fontawesome-free/svgs/solid/${symbol}.svg`);
    const [, width, height, content] = /viewBox="0 0 (\d+) (\d+)">(.*)<\/svg>/s.exec(readFileSync(path, 'utf8'))!;
    const scale = SYMBOL_SIZE / Math.max(Number(width), Number(height));
    const [x, y] = [width, height].map(side => (SIZE - Number(side) * scale) / 2);

    return (
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${SIZE} ${SIZE}">` +
        `<rect width="${SIZE}" height="${SIZE}" rx="10" fill="${colour}"/>` +
        `<g color="#fff" transform="translate(${x} ${y}) scale(${scale})">${content}</g></svg>`
    );
}
