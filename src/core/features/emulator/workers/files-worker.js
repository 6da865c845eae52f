// @ts-check
/// <reference lib="webworker" />

/**
 * Serves the files that the app keeps on the device to pages and frames, and the app itself when there is no network.
 * On phones it also receives the clicks on the app's notifications.
 * It is plain JavaScript because the browser loads it by its own name from the app's root.
 */

const worker = /** @type {ServiceWorkerGlobalScope} */ (/** @type {unknown} */ (self));

importScripts('/file-answers.js');

const FILES_PATH = '/_fs/';

/** Written by the build: every file of the app with its digest, so that screens never visited open offline too. */
const APP_FILES = '/app-files.json';

/** Written by the build: the same files by the hundred. Asking for each, or storing each, costs a phone minutes of work. */
const APP_PACKS = '/app-packs.json';

/** Beside each stored pack: where in it which file is. */
const PLACES = /^\/packs\/.+\.json$/;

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

/** Destinations of requests whose response the browser runs. */
const CODE_DESTINATIONS = /(script|worker|worklet)$/;

/** @typedef {{ name: string, cache: Cache }} Build */

/**
 * Where the files of each window come from; none for the network. Looked up once for a page, which asks for dozens.
 *
 * @type {Map<string, Promise<Build | undefined>>}
 */
const shownBuilds = new Map();

/** @typedef {Record<string, [pack: string, start: number, end: number, type: string]>} Places By the files' paths. */

/**
 * What each build keeps in packs, by the build's name.
 *
 * @type {Map<string, Promise<Places>>}
 */
const packedFiles = new Map();

/**
 * Packs that were asked for, by their paths, which tell their contents.
 *
 * @type {Map<string, Promise<Blob>>}
 */
const openPacks = new Map();

/**
 * The notification whose click has opened the app, until the app has started and asks for it.
 *
 * @type {unknown}
 */
let clickedNotification;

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
    } else if (event.data === 'take-click' && clickedNotification) {
        event.source?.postMessage({ clickedNotification });
        clickedNotification = undefined;
    }
});

worker.addEventListener('notificationclick', event => {
    event.notification.close();
    event.waitUntil(passOnClick(event.notification.data));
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
 * Brings the app to the front, or opens it, and tells it which notification was clicked.
 *
 * @param {unknown} notification
 */
async function passOnClick(notification) {
    const windows = await worker.clients.matchAll({ type: 'window' });
    const app = windows.find(
        ({ frameType, url }) => frameType !== 'nested' && !new URL(url).pathname.startsWith(FILES_PATH),
    );

    if (app) {
        app.postMessage({ clickedNotification: notification });
        await app.focus();
    } else {
        clickedNotification = notification;
        await worker.clients.openWindow('/');
    }
}

/**
 * A stored file, or the part of it that the request names.
 *
 * @param {URL} url
 * @param {Request} request
 */
async function serveFile(url, request) {
    // Any text can have a stranger's file stored here, where the page's policy takes it for one of the app's own.
    if (CODE_DESTINATIONS.test(request.destination)) {
        return new Response('Forbidden', { status: 403 });
    }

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
    const file = build && (await findFile(build, path));
    if (file) {
        return file;
    }

    if (NAMED_BY_CONTENT.test(path)) {
        // Also from a build that isn't whole yet.
        for (const other of await openCaches()) {
            const same = await findFile(other, path);
            if (same) {
                return same;
            }
        }

        return fetch(request);
    }
    if (build && path.startsWith(EXTRAS)) {
        event.waitUntil(storeExtras(build.cache, [path]).catch(() => undefined));
    }

    // Texts that the browser has kept by itself may be older than the page.
    return fetch(request, { cache: 'no-cache' });
}

/**
 * A file that a build keeps, in a pack or by itself.
 *
 * @param {Build} build
 * @param {string} path
 * @returns {Promise<Response | undefined>}
 */
async function findFile({ name, cache }, path) {
    const places = await loadOnce(packedFiles, name, () => readPlaces(cache));
    if (!Object.hasOwn(places, path)) {
        return cache.match(path);
    }

    const [pack, start, end, type] = places[path];
    const content = await loadOnce(openPacks, pack, async () => {
        const answer = await cache.match(pack);
        if (!answer) {
            throw new Error(`${pack} is missing.`);
        }

        return answer.blob();
    }).catch(() => undefined);

    return content && new Response(content.slice(start, end, type));
}

/**
 * Remembers what was loaded, but no failure.
 *
 * @template Value
 * @param {Map<string, Promise<Value>>} loaded
 * @param {string} key
 * @param {() => Promise<Value>} load
 */
function loadOnce(loaded, key, load) {
    const value =
        loaded.get(key) ??
        load().catch(error => {
            loaded.delete(key);
            throw error;
        });
    loaded.set(key, value);

    return value;
}

/**
 * @param {Cache} cache
 * @returns {Promise<Places>}
 */
async function readPlaces(cache) {
    const lists = (await cache.keys()).filter(({ url }) => PLACES.test(new URL(url).pathname));

    return Object.assign({}, ...(await Promise.all(lists.map(async list => (await cache.match(list))?.json()))));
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
    for (const build of await openCaches()) {
        if (await build.cache.match(PAGE)) {
            builds.push(build);
        }
    }

    return builds;
}

/** At once: to open one that was deleted meanwhile makes a new one. */
async function openCaches() {
    const names = await caches.keys();

    return Promise.all(names.map(async name => ({ name, cache: await caches.open(name) })));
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
        const older = builds.at(-1);
        const olderPaths = await listStored(older?.cache);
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
 * @param {Build} [older] Another one, which has most of them.
 */
async function storeFiles(cache, files, older) {
    const olderList = await older?.cache.match(APP_FILES);
    const olderFiles = new Set(olderList ? await olderList.json() : []);
    const findMissing = async () => {
        const stored = await listStored(cache);

        return files.filter(file => !stored.has(file.split('?')[0]));
    };

    const wanted = await findMissing();
    if (wanted.length > FEW) {
        // Whatever goes wrong: each can be had by itself.
        await storePacks(cache, new Set(wanted), olderFiles, older?.cache).catch(() => undefined);
    }

    /** @param {string} file */
    const store = async file => {
        const [path, integrity] = file.split('?');
        const known = older && olderFiles.has(file) ? await findFile(older, path) : undefined;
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
 * The paths of all files that a build keeps, in packs too.
 *
 * @param {Cache} [cache]
 */
async function listStored(cache) {
    const paths = ((await cache?.keys()) ?? []).map(({ url }) => new URL(url).pathname);

    return new Set([...paths, ...Object.keys(cache ? await readPlaces(cache) : {})]);
}

/**
 * Stores the packs with most of the files that neither this build nor the older one has in packs.
 *
 * @param {Cache} cache
 * @param {Set<string>} files With their digests, so that none of another build is taken.
 * @param {Set<string>} olderFiles
 * @param {Cache} [older]
 */
async function storePacks(cache, files, olderFiles, older) {
    /** @type {{ file: string, contents: [file: string, size: number, type: string][] }[]} */
    const packs = await (await fetch(APP_PACKS, { cache: 'no-cache' })).json();
    // What an older version kept by itself would go on costing a phone minutes with each update.
    const olderPlaces = older ? await readPlaces(older) : {};
    /** @param {string} file */
    const isPacked = file => olderFiles.has(file) && Object.hasOwn(olderPlaces, file.split('?')[0]);

    for (const { file, contents } of packs) {
        const [path, integrity] = file.split('?');
        const known = await older?.match(path);
        const needed = contents.filter(([name]) => files.has(name));
        const isMissing = needed.filter(([name]) => !isPacked(name)).length * 2 >= contents.length;
        if (!needed.length || !(known || isMissing)) {
            continue;
        }

        const fetchPack = async () => {
            const { body } = await fetch(path, { integrity, cache: 'no-cache' });

            return new Response(body?.pipeThrough(new DecompressionStream('gzip')));
        };
        /** @type {Places} */
        const places = {};
        let end = 0;
        for (const [name, size, type] of contents) {
            end += size;
            if (files.has(name)) {
                places[name.split('?')[0]] = [path, end - size, end, type];
            }
        }

        await cache.put(path, known ?? (await fetchPack()));
        await cache.put(path.replace('.pack', '.json'), new Response(JSON.stringify(places)));
        // At once: the connection may be lost before the next one.
        packedFiles.clear();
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
