// @ts-check
/// <reference lib="webworker" />

/**
 * Serves the files that the app keeps on the device to pages and frames, and the app itself when there is no network.
 * It is plain JavaScript because the browser loads it by its own name from the app's root.
 */

const worker = /** @type {ServiceWorkerGlobalScope} */ (/** @type {unknown} */ (self));

importScripts('/file-answers.js');

const FILES_PATH = '/_fs/';

/** Written by the build: every file of the app with its digest, so that screens never visited open offline too. */
const APP_FILES = '/app-files.json';

/** Each build has a cache of its own, so that files of two builds never meet. The page is stored last: it marks a whole one. */
const BUILD = 'app-';
const PAGE = '/index.html';

/** This cache exists while the page that is shown is newer than the build that is kept. */
const NEWER_PAGE = 'newer-page';

/** Milliseconds that a page waits for a network that may be dead, before the kept build opens. */
const PATIENCE = 3000;

const SCRIPTED_TYPES = /^text\/(html|xsl)$|[/+]xml$/;

/**
 * Where the files of the shown page come from; none for the network. Looked up once for a page, which asks for dozens.
 *
 * @type {Promise<Cache | undefined> | undefined}
 */
let shownBuild;

worker.addEventListener('install', event => {
    event.waitUntil(worker.skipWaiting());
});

worker.addEventListener('activate', event => {
    event.waitUntil(worker.clients.claim());
});

worker.addEventListener('message', event => {
    if (event.data === 'claim') {
        event.waitUntil(worker.clients.claim());
    } else if (event.data === 'store-app') {
        event.waitUntil(
            storeApp()
                .catch(() => undefined)
                .then(() => (shownBuild = undefined)),
        );
    }
});

worker.addEventListener('fetch', event => {
    const url = new URL(event.request.url);

    if (url.origin !== worker.location.origin) {
        return;
    }

    if (url.pathname.startsWith(FILES_PATH)) {
        event.respondWith(serveFile(url, event.request));
    } else if (event.request.method === 'GET') {
        event.respondWith(serveApp(event.request));
    }
});

/**
 * A stored file, or the part of it that the request names.
 *
 * @param {URL} url
 * @param {Request} request
 */
async function serveFile(url, request) {
    const segments = url.pathname.substring(FILES_PATH.length).split('/').filter(Boolean).map(decodeURIComponent);
    const name = segments.pop();

    // The browser's storage also holds the databases, which no page may read this way.
    if (!name || !segments[0]?.startsWith('files')) {
        return new Response('Not found', { status: 404 });
    }

    /** @type {File} */
    let file;
    try {
        let folder = await worker.navigator.storage.getDirectory();
        for (const segment of segments) {
            folder = await folder.getDirectoryHandle(segment);
        }
        file = await (await folder.getFileHandle(name)).getFile();
    } catch {
        return new Response('Not found', { status: 404 });
    }

    // Whoever opens it, and wherever: what others have written must not run as a part of the app.
    return answerWithFile(
        file,
        request,
        SCRIPTED_TYPES.test(file.type)
            ? { 'Content-Security-Policy': 'sandbox allow-scripts allow-forms allow-popups' }
            : {},
    );
}

/**
 * The app's own file, from the build that the page is from.
 *
 * @param {Request} request
 */
async function serveApp(request) {
    if (request.destination === 'document') {
        return servePage(request).finally(() => (shownBuild = undefined));
    }

    shownBuild ??= findShownBuild().catch(() => undefined);
    const build = await shownBuild;

    return (await build?.match(new URL(request.url).pathname)) ?? fetch(request);
}

async function findShownBuild() {
    const [build] = (await caches.has(NEWER_PAGE)) ? [] : await findBuilds();

    return build?.cache;
}

/**
 * Every address of the app is the same page. The network has the newest one, but nobody waits long for it when a build is
 * kept.
 *
 * @param {Request} request
 */
async function servePage(request) {
    const builds = await findBuilds();
    const page = await builds.at(-1)?.cache.match(PAGE);
    if (!page) {
        return fetch(request);
    }

    try {
        // It is read to its end: a connection can die in the middle.
        const answer = await fetch(request, { signal: AbortSignal.timeout(PATIENCE) });
        const text = await answer.clone().text();

        if ((answer.ok || answer.type === 'opaqueredirect') && text !== (await page.clone().text())) {
            await caches.open(NEWER_PAGE);

            return answer;
        }
    } catch {
        // No network, or as good as none.
    }

    await caches.delete(NEWER_PAGE);
    await Promise.all(builds.slice(0, -1).map(({ name }) => caches.delete(name)));

    return page;
}

/** The builds that are kept whole, oldest first. There is a second one from the time it is stored to the next page. */
async function findBuilds() {
    const builds = [];
    for (const name of await caches.keys()) {
        const cache = await caches.open(name);
        if (await cache.match(PAGE)) {
            builds.push({ name, cache });
        }
    }

    return builds;
}

/** Keeps the newest build. What is broken off goes on with the next page. */
async function storeApp() {
    const list = await (await fetch(APP_FILES, { cache: 'no-cache' })).text();
    /** @type {string[]} */
    const files = JSON.parse(list);
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(list));
    const ownName = BUILD + btoa(String.fromCharCode(...new Uint8Array(digest)));
    const cache = await caches.open(ownName);
    const builds = await findBuilds();

    if (!builds.some(({ name }) => name === ownName)) {
        const older = builds.at(-1)?.cache;
        const olderList = await older?.match(APP_FILES);
        const olderFiles = new Set(olderList ? await olderList.json() : []);
        const stored = new Set((await cache.keys()).map(request => new URL(request.url).pathname));

        /** @param {string} file */
        const store = async file => {
            const [path, integrity] = file.split('?');
            const known = olderFiles.has(file) ? await older?.match(path) : undefined;
            // With its digest the browser refuses a file that is cut off, or from another build.
            const answer = known ?? (await fetch(path, { integrity, cache: 'no-cache' }));
            if (!answer.ok) {
                throw new Error(`${path} is missing.`);
            }

            await cache.put(path, answer);
        };

        const isPage = (/** @type {string} */ file) => file.split('?')[0] === PAGE;
        const missing = files.filter(file => !isPage(file) && !stored.has(file.split('?')[0]));
        for (let i = 0; i < missing.length; i += 20) {
            await Promise.all(missing.slice(i, i + 20).map(store));
        }
        await cache.put(APP_FILES, new Response(list));
        await Promise.all(files.filter(isPage).map(store));
    }

    // A newer page is of this build. An older one still needs its own, but nobody needs halves.
    const isShown = await caches.delete(NEWER_PAGE);
    const needed = isShown ? [ownName] : [ownName, ...builds.map(({ name }) => name)];
    const others = (await caches.keys()).filter(name => !needed.includes(name));
    await Promise.all(others.map(name => caches.delete(name)));
}
