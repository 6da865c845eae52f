import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { plugins } from '../kit/plug-ins';
import type { Exchange } from './exchange';

const THEMES = join(import.meta.dirname, '../content/assets/themes');

const PERSON = '<circle cx="50" cy="38" r="18"/><path d="M14 92a36 34 0 0 1 72 0z"/>';
const SHEET = '<path d="M26 12h32l18 18v58H26z"/>';

/** Draws the theme's pictures: people without a photo of their own, and types of activities that the app has no icon for. */
export function serveThemeImage(exchange: Exchange, path: string): void {
    const shape = path.includes('/core/') && path.includes('u/') ? PERSON : SHEET;
    // Icons of activities are shapes, which whoever shows them fills with a colour.
    const background = path.includes('monologo') ? '' : '<rect width="100" height="100" fill="#e3e8ea"/>';

    exchange.send(
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="100" height="100">` +
            `${background}<g fill="#7d8c93">${shape}</g></svg>`,
        'image/svg+xml',
    );
}

/** The sheet that gives the app the site's look. */
export async function serveThemeStyles(exchange: Exchange): Promise<void> {
    const { theme } = exchange.site.settings;

    exchange.send(theme ? await readFile(join(THEMES, theme)) : '', 'text/css; charset=utf-8', theme ? 200 : 404);
}

/** The sheet that a plug-in has for the app. */
export function servePluginStyles(exchange: Exchange): void {
    const css = plugins.find(({ component }) => component === exchange.url.searchParams.get('plugin'))?.css;

    exchange.send(css ?? '', 'text/css; charset=utf-8', css ? 200 : 404);
}
