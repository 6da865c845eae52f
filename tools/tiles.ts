import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from './files';

const SIZE = 48;
const SYMBOL_SIZE = 26;

/** Draws a white symbol of Font Awesome Free on a coloured tile, which shows on light and dark pages. */
export function drawTile(symbol: string, colour: string): string {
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
