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

/** Written by the build: the same files by the hundred. Asking for each costs a phone minutes of work. */
const APP_PACKS = '/app-packs.json';

/** Fewer missing files than this aren't worth a pack. */
const FEW = 20;

/** Each build has a cache of its own, so that files of two builds never meet. The page is stored last: it marks a whole one. */
const BUILD = 'app-';
const PAGE = '/index.html';

/** The page that each window shows, by the window's id, and the last one under none. So each keeps its build until it is loaded anew. */
const SHOWN_PAGES = 'shown-pages';

/** What shows formulas and films, and records sounds: kept once it was used, or when that costs nothing. */
const EXTRAS = '/assets/lib/';

/** Another content has another name. */
const NAMED_BY_CONTENT = /^\/[a-z]+-[\w-]{8}\.(js|css)$/;

/** Milliseconds that a page waits for a network that may be dead, before the kept build opens. */
const PATIENCE = 3000;

const SCRIPTED_TYPES = /^text\/(html|xsl)$|[/+]xml$/;

/** @typedef {{ name: string, cache: Cache }} Build */

/**
 * Where the files of each window come from; none for the network. Looked up once for a page, which asks for dozens.
 *
 * @type {Map<string, Promise<Build | undefined>>}
 */
const shownBuilds = new Map();

worker.addEventListener('install', event => {
    event.waitUntil(worker.skipWaiting());
});

worker.addEventListener('activate', event => {
    event.waitUntil(takeWindows());
});

worker.addEventListener('message', event => {
    if (event.data === 'claim') {
        event.waitUntil(takeWindows());
    } else if (event.data === 'store-app') {
        event.waitUntil(storeApp().catch(() => undefined));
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
        event.respondWith(event.request.destination === 'document' ? servePage(event) : serveAppFile(event));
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
 * The app's own file, from the build that the window shows.
 *
 * @param {FetchEvent} event
 */
async function serveAppFile(event) {
    const { request, clientId } = event;
    const path = new URL(request.url).pathname;
    const build = await getShownBuild(clientId);
    const file = await build?.cache.match(path);
    if (file) {
        return file;
    }

    if (NAMED_BY_CONTENT.test(path)) {
        return (await caches.match(path)) ?? fetch(request);
    }
    if (build && path.startsWith(EXTRAS)) {
        event.waitUntil(storeExtras(build.cache, [path]).catch(() => undefined));
    }

    // Texts that the browser has kept by itself may be older than the page.
    return fetch(request, { cache: 'no-cache' });
}

/** @param {string} windowId */
function getShownBuild(windowId) {
    const build = shownBuilds.get(windowId) ?? findShownBuild(windowId).catch(() => undefined);
    shownBuilds.set(windowId, build);

    return build;
}

/**
 * The newest of the kept builds that have the window's page. A worker of the app, which has an id of its own, starts with the
 * page that was opened last.
 *
 * @param {string} windowId
 * @returns {Promise<Build | undefined>}
 */
async function findShownBuild(windowId) {
    const pages = await caches.open(SHOWN_PAGES);
    const page = await ((await pages.match(`/${windowId}`)) ?? (await pages.match('/')))?.text();

    for (const build of (await findBuilds()).reverse()) {
        if (page === undefined || page === (await (await build.cache.match(PAGE))?.text())) {
            return build;
        }
    }
}

/**
 * @param {string} windowId
 * @param {string} page
 */
async function rememberPage(windowId, page) {
    const pages = await caches.open(SHOWN_PAGES);
    await Promise.all([`/${windowId}`, '/'].map(key => pages.put(key, new Response(page))));
}

/** Takes the windows that were opened without this worker, a moment ago or before its last version. */
async function takeWindows() {
    await worker.clients.claim();

    const pages = await caches.open(SHOWN_PAGES);
    const windows = await worker.clients.matchAll({ type: 'window' });
    const kept = await (await findBuilds()).at(-1)?.cache.match(PAGE);
    const page = await (kept ?? (await fetch(PAGE))).text();

    for (const { id } of windows) {
        if (!(await pages.match(`/${id}`))) {
            await rememberPage(id, page);
        }
    }
    shownBuilds.clear();
}

/**
 * Every address of the app is the same page. The network has the newest one, but nobody waits long for it when a build is
 * kept.
 *
 * @param {FetchEvent} event
 */
async function servePage(event) {
    const kept = (await findBuilds()).at(-1);
    const page = await kept?.cache.match(PAGE);
    const keptText = await page?.clone().text();
    /** @type {(text: string, build?: Build) => void} */
    const remember = (text, build) => {
        for (const id of [event.resultingClientId, '']) {
            shownBuilds.set(id, Promise.resolve(build));
        }
        event.waitUntil(rememberPage(event.resultingClientId, text));
    };

    try {
        // Servers let browsers keep pages for days. It is read to its end: a connection can die in the middle.
        const signal = page && AbortSignal.timeout(PATIENCE);
        const answer = await fetch(event.request, { cache: 'no-cache', signal });
        const text = await answer.clone().text();

        if (!page || ((answer.ok || answer.type === 'opaqueredirect') && text !== keptText)) {
            remember(text);

            return answer;
        }
    } catch (error) {
        // No network, or as good as none.
        if (!page) {
            throw error;
        }
    }

    remember(keptText ?? '', kept);

    return page;
}

/** The builds that are kept whole, oldest first. Older ones stay as long as a window shows them. */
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
        const olderPaths = new Set((await older?.keys())?.map(({ url }) => new URL(url).pathname));
        const needed = files.filter(file => !file.startsWith(EXTRAS) || olderPaths.has(file.split('?')[0]));
        const isPage = (/** @type {string} */ file) => file.split('?')[0] === PAGE;

        await storeFiles(
            cache,
            needed.filter(file => !isPage(file)),
            older,
        );
        await cache.put(APP_FILES, new Response(list));
        await storeFiles(cache, files.filter(isPage));
    }

    await deleteUnused(ownName);

    const { connection } = /** @type {{ connection?: { type?: string, saveData?: boolean } }} */ (worker.navigator);
    if (connection?.type !== 'cellular' && !connection?.saveData) {
        await storeExtras(cache);
    }
}

/**
 * @param {Cache} cache A build that is kept whole.
 * @param {string[]} [paths] All without it.
 */
async function storeExtras(cache, paths) {
    /** @type {string[]} */
    const files = await (await cache.match(APP_FILES))?.json();

    await storeFiles(
        cache,
        files.filter(file => (paths ? paths.includes(file.split('?')[0]) : file.startsWith(EXTRAS))),
    );
}

/**
 * Stores what isn't there yet.
 *
 * @param {Cache} cache
 * @param {string[]} files With their digests.
 * @param {Cache} [older] Another build, which has most of them.
 */
async function storeFiles(cache, files, older) {
    const olderList = await older?.match(APP_FILES);
    const olderFiles = new Set(olderList ? await olderList.json() : []);
    const findMissing = async () => {
        const stored = new Set((await cache.keys()).map(request => new URL(request.url).pathname));

        return files.filter(file => !stored.has(file.split('?')[0]));
    };

    const unknown = (await findMissing()).filter(file => !olderFiles.has(file));
    if (unknown.length > FEW) {
        // Whatever goes wrong: each can be had by itself.
        await storePacked(cache, new Set(unknown)).catch(() => undefined);
    }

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

    const missing = await findMissing();
    for (let i = 0; i < missing.length; i += 20) {
        await Promise.all(missing.slice(i, i + 20).map(store));
    }
}

/**
 * Stores those of the files that come in packs, unless most of a pack is there already.
 *
 * @param {Cache} cache
 * @param {Set<string>} files With their digests, so that none of another build is taken.
 */
async function storePacked(cache, files) {
    /** @type {{ file: string, contents: [file: string, size: number, type: string][] }[]} */
    const packs = await (await fetch(APP_PACKS, { cache: 'no-cache' })).json();

    for (const { file, contents } of packs) {
        if (contents.filter(([name]) => files.has(name)).length * 2 < contents.length) {
            continue;
        }

        const [path, integrity] = file.split('?');
        const { body } = await fetch(path, { integrity, cache: 'no-cache' });
        const bytes = await new Response(body?.pipeThrough(new DecompressionStream('gzip'))).arrayBuffer();
        let end = 0;
        const parts = contents.map(([name, size, type]) => {
            end += size;

            return { name, type, part: bytes.slice(end - size, end) };
        });
        await Promise.all(
            parts
                .filter(({ name }) => files.has(name))
                .map(({ name, type, part }) =>
                    cache.put(name.split('?')[0], new Response(part, { headers: { 'Content-Type': type } })),
                ),
        );
    }
}

/**
 * Deletes builds that no window shows, and halves.
 *
 * @param {string} newest
 */
async function deleteUnused(newest) {
    shownBuilds.clear();

    const windows = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
    const shown = await Promise.all(windows.map(({ id }) => getShownBuild(id)));
    const needed = [newest, SHOWN_PAGES, ...shown.map(build => build?.name)];
    const others = (await caches.keys()).filter(name => !needed.includes(name));
    await Promise.all(others.map(name => caches.delete(name)));

    const pages = await caches.open(SHOWN_PAGES);
    const keys = new Set(['/', ...windows.map(({ id }) => `/${id}`)]);
    const closed = (await pages.keys()).filter(({ url }) => !keys.has(new URL(url).pathname));
    await Promise.all(closed.map(request => pages.delete(request)));
}
