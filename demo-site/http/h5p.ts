/*
 * Serves a page that plays an H5P package, along with the scripts, styles and media that the page
 * loads. One handler covers all of it, and the first part of the path decides: `core` stands for
 * the player's own files, a number for the files of that activity's package, and nothing for the
 * page itself. The page is sent only after the sign-in and module checks. Its tags and settings
 * hold addresses that lead back to the first two branches, so the paths built in renderPlayer and
 * those read in serveH5PPlayer must change together.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { H5P_CHECKED_PACKAGES } from '../../src/core/site-protocol/h5p';
import { getPackageName, type H5PActivity, h5pActivities } from '../content/activities/h5pactivity';
import { getMimeType } from '../content/files';
import { listFiles } from '../content/h5p-packages';
import type { User } from '../content/people';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { contextId } from '../kit/contexts';
import { escapeHtml } from '../kit/html';
import type { Exchange } from './exchange';

/**
 * An ES module has no require of its own; createRequire provides one, to find the folder of the
 * installed package's main file.
 */
const PLAYER = join(dirname(createRequire(import.meta.url).resolve('h5p-standalone')), '.');
const OWN_SCRIPT = join(import.meta.dirname, '../content/assets/h5p/player.js');

/** Plays a package in a page of the site, and sends what that page is made of: `embed.php/core/…` and `embed.php/1/…`. */
export function serveH5PPlayer(exchange: Exchange, path: string): void {
    const { site, url } = exchange;
    // `core/styles/h5p.css` gives the place `core` and the name `styles/h5p.css`.
    const [place, ...rest] = decodeURIComponent(path).split('/');
    const name = rest.join('/');

    // With two dots in the name, join could climb out of the player's folder.
    if (place === 'core' && !name.includes('..')) {
        // `player.js` is the site's own script; other names are read from the installed package.
        return send(exchange, name, readFileSync(name === 'player.js' ? OWN_SCRIPT : join(PLAYER, name)));
    }
    if (place) {
        const file = listFiles(site.rows(h5pActivities).get(Number(place)).content)[name];

        return file ? send(exchange, name, file) : exchange.sendHtml('<h1>File not found</h1>', 404);
    }

    const user = site.sessions.findByBrowserSession(exchange.cookies.session);
    if (!user) {
        // The whole address travels along, so the login form can lead back to this very package.
        return exchange.redirect(`${site.url}/login/index.php?wantsurl=${encodeURIComponent(url.href)}`);
    }

    const activity = findActivity(exchange, url.searchParams.get('url') ?? '');
    if (!activity) {
        return exchange.sendHtml('<h1>There is no such package</h1>', 404);
    }
    // The result isn't needed: the call stands here so that an error it throws keeps the page from
    // being sent.
    getModuleFor(site, user, getModuleId('h5pactivity', activity.id));
    exchange.sendHtml(renderPlayer(exchange, activity, user));
}

/**
 * The address of a package names it either by the context of its module or by the path of a
 * checked package. The slashes around the context id matter: without them, 12 would also match
 * 112. An empty address matches nothing.
 */
function findActivity({ site }: Exchange, packageUrl: string): H5PActivity | undefined {
    return site
        .rows(h5pActivities)
        .all.find(
            activity =>
                packageUrl.includes(`/${contextId('module', getModuleId('h5pactivity', activity.id))}/`) ||
                packageUrl.endsWith(
                    `/${H5P_CHECKED_PACKAGES.COMPONENT}/${H5P_CHECKED_PACKAGES.AREA}/${getPackageName(activity)}`,
                ),
        );
}

function renderPlayer({ site }: Exchange, { id, content }: H5PActivity, user: User): string {
    const base = `${site.url}/h5p/embed.php`;
    const files = Object.keys(listFiles(content));
    // The position in content.libraries is the loading order: with A before B, files under
    // `A-1.0/` come before those under `B-1.0/`. Files in no listed folder get -1 and so come
    // first.
    const order = content.libraries.map(name => `${name}-1.0/`);
    const getPlace = (file: string): number => order.findIndex(folder => file.startsWith(folder));
    // Those that the others need come first.
    const find = (ending: string): string[] =>
        files
            .filter(file => !file.startsWith('content/') && file.endsWith(ending))
            .sort((one, other) => getPlace(one) - getPlace(other));
    const context = contextId('module', getModuleId('h5pactivity', id));
    // The key `cid-1` belongs to the `data-content-id="1"` in the page below; the two numbers have
    // to agree. urlLibraries and contentUrl contain the activity's id, which brings those requests
    // to the package branch of serveH5PPlayer.
    const settings = {
        url: base,
        siteUrl: site.url,
        urlLibraries: `${base}/${id}`,
        postUserStatistics: false,
        saveFreq: false,
        ajax: { contentUserData: '' },
        l10n: { H5P: {} },
        agent: { name: user.username, objectType: 'Agent', account: { name: user.id, homePage: site.url } },
        contents: {
            'cid-1': {
                library: `${content.mainLibrary} 1.0`,
                jsonContent: JSON.stringify(content.content),
                metadata: { title: content.title, license: 'U' },
                displayOptions: { frame: false, copyright: false, icon: false },
                url: `${site.url}/xapi/activity/${context}`,
                contentUrl: `${base}/${id}/content`,
                contentUserData: [{ state: '""' }],
            },
        },
    };
    const style = (address: string): string => `<link rel="stylesheet" href="${base}/${address}">`;
    const script = (address: string): string => `<script src="${base}/${address}"></script>`;

    // The settings come before the player's bundle, the package's scripts after it and `player.js`
    // last. Escaping `<` keeps a `</script>` inside the content from ending the element, and the
    // script still reads the same text.
    return `<!DOCTYPE html><html lang="en" class="h5p-iframe"><meta charset="utf-8">
        <meta name="viewport" content="width=device-width"><title>${escapeHtml(content.title)}</title>
        ${style('core/styles/h5p.css')}${find('.css')
            .map(file => style(`${id}/${file}`))
            .join('')}
        <script>H5PIntegration = ${JSON.stringify(settings).replaceAll('<', '\\u003c')}</script>
        ${script('core/frame.bundle.js')}${find('.js')
            .map(file => script(`${id}/${file}`))
            .join('')}
        ${script('core/player.js')}<body><div class="h5p-content" data-content-id="1"></div></body></html>`;
}

/**
 * With `no-cache` a browser may store the file but must ask again before using it.
 */
function send({ response }: Exchange, name: string, content: Buffer): void {
    response.writeHead(200, { 'Content-Type': getMimeType(name), 'Cache-Control': 'no-cache' }).end(content);
}
