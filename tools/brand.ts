import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { initWasm, Resvg } from '@resvg/resvg-wasm';
import { makeAccentStyle } from './accent';
import type { PackagedConfiguration } from './configuration';
import { ROOT } from './files';

const MANIFEST = 'app.webmanifest';
const LOGO = 'assets/img/logo.svg';
const ICONS = 'assets/img/app-icons';

/** Phones cut icons to a shape of their own. This much of a logo without a ground is safe from that. */
const SAFE_SHARE = 0.62;

/** The app's own colours that other programs have to know, in light and dark. */
const COLORS = readColors('page', 'surface', 'surface-sunken');

/**
 * Makes the built app the school's own: name, colour and logo, also where a phone or a browser shows them. With this, people
 * can keep the app on their home screen.
 */
export async function brandApp(folder: string, config: PackagedConfiguration): Promise<void> {
    await drawIcons(folder);

    const name = config.appname.trim();
    writeFileSync(join(folder, MANIFEST), JSON.stringify(makeManifest(name, config.default_lang)));

    const page = join(folder, 'index.html');
    const tags = [
        `<link rel="manifest" href="${MANIFEST}">`,
        `<link rel="apple-touch-icon" href="${ICONS}/apple.png">`,
        `<meta name="apple-mobile-web-app-title" content="${escape(name)}">`,
        config.accentcolor
            ? `<style>${makeAccentStyle(config.accentcolor, COLORS['surface-sunken'][0], COLORS['surface'][1])}</style>`
            : '',
    ];

    writeFileSync(
        page,
        readFileSync(page, 'utf8')
            .replace(/<title>[^<]*/, () => `<title>${escape(name)}`)
            .replace('</head>', () => `${tags.join('')}</head>`),
    );
}

function makeManifest(name: string, lang: string): object {
    return {
        id: '/',
        name,
        short_name: name.replace(/ App$/, ''),
        lang,
        start_url: '/',
        scope: '/',
        display: 'standalone',
        background_color: COLORS['page'][0],
        theme_color: COLORS['surface'][0],
        icons: [
            { src: `/${ICONS}/small.png`, sizes: '192x192', type: 'image/png' },
            { src: `/${ICONS}/large.png`, sizes: '512x512', type: 'image/png' },
            { src: `/${ICONS}/round.png`, sizes: '512x512', type: 'image/png', purpose: 'maskable' },
        ],
    };
}

/** Draws the logo in the sizes and shapes that phones ask for. */
export async function drawIcons(folder: string): Promise<void> {
    await initWasm(readFileSync(join(ROOT, 'node_modules/@resvg/resvg-wasm/index_bg.wasm'))).catch(ignoreSecondStart);
    mkdirSync(join(folder, ICONS), { recursive: true });

    const logo = readFileSync(join(folder, LOGO), 'utf8');
    const square = placeInSquare(logo);
    const onGround = placeOnGround(logo);

    for (const [name, picture, width] of [
        ['small', square, 192],
        ['large', square, 512],
        ['round', onGround, 512],
        ['apple', onGround, 180],
        ['../login_logo', logo, 512],
    ] as const) {
        const icon = new Resvg(picture, { fitTo: { mode: 'width', value: width } }).render().asPng();
        writeFileSync(join(folder, ICONS, `${name}.png`), icon);
    }
}

/** The logo on a whole square of its ground's colour, so that a round cut takes nothing from it. */
function placeOnGround(logo: string): string {
    const ground = /<rect[^>]*\sfill="(#[^"]+)"/.exec(logo)?.[1];

    return placeInSquare(logo, ground ? 100 : 100 * SAFE_SHARE, ground ?? COLORS['surface'][0]);
}

/**
 * Centres a logo of any proportions in a square, which is the shape that the manifest declares for icons.
 *
 * @param size The logo's longer side, in per cent of the square's side.
 */
function placeInSquare(logo: string, size = 100, background = 'none'): string {
    const place = (100 - size) / 2;
    const image = `data:image/svg+xml;base64,${Buffer.from(logo).toString('base64')}`;

    return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
        <rect width="100" height="100" fill="${background}"/>
        <image href="${image}" x="${place}" y="${place}" width="${size}" height="${size}"/>
    </svg>`;
}

/** The first value of a token is that of the light theme, the second that of the dark one. */
function readColors(...names: string[]): Record<string, string[]> {
    const tokens = readFileSync(join(ROOT, 'src/theme/_tokens.scss'), 'utf8');

    return Object.fromEntries(
        names.map(name => [
            name,
            [...tokens.matchAll(new RegExp(`--core-${name}: (#\\w+);`, 'g'))].map(([, color]) => color),
        ]),
    );
}

function ignoreSecondStart(error: Error): void {
    if (!error.message.includes('Already initialized')) {
        throw error;
    }
}

function escape(text: string): string {
    return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`);
}
