// @ts-check
/// <reference lib="webworker" />

/**
 * Serves the files that the app keeps on the device to pages and frames, and the app itself when there is no network.
 * On phones it also receives the clicks on the app's notifications.
 * This file is plain JavaScript because it isn't bundled: the browser loads it from the app's root under a fixed name.
 */

const worker = /** @type {ServiceWorkerGlobalScope} */ (/** @type {unknown} */ (self));

importScripts('/file-answers.js');

const FILES_PATH = '/_fs/';

/**
 * The folder in which the app marks what may be served: the files of the account that is signed in, and lists of folders for
 * developers. It is read for each request, because the browser ends the worker when it is idle.
 */
const ACCESS_FOLDER = 'access';
const FOLDERS_MARK = 'folders';

/**
 * Written by the build: lists every file of the app with its digest, so that screens never visited open offline too.
 */
const APP_FILES = '/app-files.json';

/**
 * Written by the build: lists the packs, each of which bundles many of the app's files. Requesting and caching the
 * files one by one takes minutes on a phone.
 */
const APP_PACKS = '/app-packs.json';

/** Matches the index that is cached beside each pack, which gives the position of each file in the pack. */
const PACK_INDEX = /^\/packs\/.+\.json$/;

/** Up to this many missing files are requested one by one instead of in packs. */
const MAX_SINGLE_FILES = 20;

/**
 * Each build has its own cache, named with this prefix, so that files of two builds are never mixed. The page is cached
 * last, which marks the build as complete.
 */
const BUILD_PREFIX = 'app-';
const PAGE = '/index.html';

/**
 * The cache that holds the HTML of each window's page under the window's id, and the latest page under "/". It lets
 * each window keep using its build until it is reloaded.
 */
const SHOWN_PAGES = 'shown-pages';

/**
 * Optional libraries for formulas, videos and audio recording. They are cached on first use, or in advance unless the
 * connection is cellular or saves data.
 */
const EXTRAS = '/assets/lib/';

/** These file names contain a hash, so a cached copy from any build is valid. */
const HASHED_NAME = /^\/[a-z]+-[\w-]{8}\.(js|css)$/;

/** What can do harm if somebody has changed it. To check other files would only make the start longer. */
const CODE = /\.(html|m?js|wasm)$/;

/** How long files wait for the file list if the browser doesn't have it any more, in milliseconds. */
const LIST_TIMEOUT = 1000;

/** How long to wait for the page from the network before the cached build is used, in milliseconds. */
const PAGE_TIMEOUT = 3000;

/** Files that browsers show by themselves and that can't contain a page. Everything else gets `DOCUMENT_POLICY`. */
const PLAIN_TYPES = /^(image\/(?!svg)[\w.+-]+|(audio|video)\/[\w.+-]+|application\/pdf)$/;

/**
 * Anybody's file can be stored, and it opens under the app's own address. So a stored document has neither scripts nor
 * forms, and requests nothing: even a style sheet could report what is typed into a field.
 */
const DOCUMENT_POLICY = [
    'sandbox allow-popups allow-popups-to-escape-sandbox',
    "default-src 'none'",
    'img-src data:',
    'media-src data:',
    'font-src data:',
    "style-src 'unsafe-inline'",
].join('; ');

/**
 * The page that hands a user over to an external tool lies in this folder, where only `AddonModLtiProvider` writes. It submits
 * a form by a script, but has no access to the app's origin either.
 */
const TEMPORARY_FOLDER = 'tmp';
const LAUNCHER_FOLDER = `${TEMPORARY_FOLDER}/tool-launcher`;
const LAUNCHER_POLICY = "sandbox allow-scripts allow-forms; default-src 'none'; script-src 'unsafe-inline'";

/** Destinations of requests whose response the browser runs. */
const CODE_DESTINATIONS = /(script|worker|worklet)$/;

/** @typedef {{ name: string, cache: Cache }} Build */

/**
 * The build that serves each window's files, or undefined for the network. It is looked up once, because a page
 * requests dozens of files.
 *
 * @type {Map<string, Promise<Build | undefined>>}
 */
const shownBuilds = new Map();

/** @typedef {Record<string, [pack: string, start: number, end: number, type: string]>} PackIndex By file path. */

/**
 * The index of each build's packed files, by the build's name.
 *
 * @type {Map<string, Promise<PackIndex>>}
 */
const packedFiles = new Map();

/**
 * The digests that the files of each build must have, by the build's name and the file's path.
 *
 * @type {Map<string, Promise<Map<string, string>>>}
 */
const expectedDigests = new Map();

/**
 * The packs that have been read from a cache, by path. A pack's path changes with its content.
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

// A new version of the worker waits until no window is open, or until the app asks it to take over. If it took over by
// itself, Chromium would lose the page that the earlier version is loading at that moment.
worker.addEventListener('activate', event => {
    event.waitUntil(claimWindows().catch(() => undefined));
});

worker.addEventListener('message', event => {
    if (event.data === 'claim') {
        event.waitUntil(claimWindows());
    } else if (event.data === 'take-over') {
        event.waitUntil(worker.skipWaiting());
    } else if (event.data === 'store-app') {
        event.waitUntil(storeApp().catch(() => undefined));
    } else if (event.data === 'reload-files') {
        event.waitUntil(reloadFiles().catch(() => undefined));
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
 * Responds with a stored file, or with the requested range of it. For a folder, responds with a list of what it holds.
 *
 * @param {URL} url
 * @param {Request} request
 */
async function serveFile(url, request) {
    // Any user's text can make the app download a file to here. The content security policy would allow that file as a
    // script, because it has the app's origin.
    if (CODE_DESTINATIONS.test(request.destination)) {
        return new Response('Forbidden', { status: 403 });
    }

    const segments = url.pathname.substring(FILES_PATH.length).split('/').filter(Boolean).map(decodeURIComponent);
    const [root, ...path] = segments;
    const notFound = new Response('Not found', { status: 404 });

    // The browser's storage also holds the databases, which no page may read this way.
    if (!root?.startsWith('files')) {
        return notFound;
    }

    const name = /** @type {string} */ (segments.pop());
    const marks = await readAccessMarks(root);

    /** @type {File} */
    let file;
    let folder = await worker.navigator.storage.getDirectory();
    try {
        for (const segment of segments) {
            folder = await folder.getDirectoryHandle(segment);
        }
        file = await (await folder.getFileHandle(name)).getFile();
    } catch (error) {
        const isFolder = error instanceof DOMException && error.name === 'TypeMismatchError';

        return isFolder && marks?.has(FOLDERS_MARK) && (path.length < 2 || marks.has(path[1]))
            ? listFolder(await folder.getDirectoryHandle(name), url.pathname.replace(/\/$/, ''))
            : notFound;
    }

    if (marks && !isReadable(path, file, marks)) {
        return notFound;
    }

    // What users save gets the file's own name. The app has added a digest to it.
    const ownName = encodeURIComponent(name.replace(/_[0-9a-f]{32}(?=\.\w+$|$)/, '')).replace(
        /['()*]/g,
        character => `%${character.charCodeAt(0).toString(16)}`,
    );

    const policy = segments.slice(1).join('/') === LAUNCHER_FOLDER ? LAUNCHER_POLICY : DOCUMENT_POLICY;

    return answerWithFile(file, request, {
        'Content-Disposition': `inline; filename*=UTF-8''${ownName}`,
        ...(PLAIN_TYPES.test(file.type) ? {} : { 'Content-Security-Policy': policy }),
    });
}

/**
 * Returns the times at which access was given, by the marks' names. Returns undefined if the open page is of an earlier
 * version, which leaves no marks.
 *
 * @param {string} root
 * @returns {Promise<Map<string, number> | undefined>}
 */
async function readAccessMarks(root) {
    const storage = await worker.navigator.storage.getDirectory();
    /** @type {FileSystemDirectoryHandle} */
    let folder;
    try {
        folder = await (await storage.getDirectoryHandle(root)).getDirectoryHandle(ACCESS_FOLDER);
    } catch (error) {
        if (error instanceof DOMException && error.name === 'NotFoundError') {
            return undefined;
        }
        throw error;
    }

    const marks = new Map();
    for await (const mark of /** @type {AsyncIterable<FileSystemFileHandle>} */ (
        /** @type {any} */ (folder).values()
    )) {
        // A mark that is removed in this moment counts no longer.
        const file = await mark.getFile().catch(() => undefined);
        if (file) {
            marks.set(mark.name, file.lastModified);
        }
    }

    return marks;
}

/**
 * Each account has folders of its own, such as "sites/ID". The temporary folder is shared, so only files that are newer than
 * the account's mark belong to it.
 *
 * @param {string[]} path
 * @param {File} file
 * @param {Map<string, number>} marks
 */
function isReadable([folder, account], file, marks) {
    return folder === TEMPORARY_FOLDER
        ? [...marks].some(([name, time]) => name !== FOLDERS_MARK && file.lastModified >= time)
        : marks.has(account);
}

/** Reloads the windows that show a stored file. After a sign-out, the next person would find it there. */
async function reloadFiles() {
    const windows = await worker.clients.matchAll({ type: 'window' });
    const files = windows.filter(({ url }) => new URL(url).pathname.startsWith(FILES_PATH));
    await Promise.allSettled(files.map(window => window.navigate(window.url)));
}

/**
 * Lists a folder for people who look for the cause of a fault.
 *
 * @param {FileSystemDirectoryHandle} folder
 * @param {string} path
 */
async function listFolder(folder, path) {
    let list = '';
    for await (const name of /** @type {AsyncIterable<string>} */ (/** @type {any} */ (folder).keys())) {
        const text = name.replace(/[&<]/g, character => `&#${character.charCodeAt(0)};`);
        list += `<li><a href="${path}/${encodeURIComponent(name)}">${text}</a></li>`;
    }

    return new Response(`<!doctype html><meta charset="utf-8"><ul>${list}</ul>`, {
        headers: { 'Content-Type': 'text/html', 'Content-Security-Policy': DOCUMENT_POLICY },
    });
}

/**
 * Responds with one of the app's own files, from the build that the window shows.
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

    if (HASHED_NAME.test(path)) {
        // Searches all builds, including incomplete ones.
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

    // Revalidates, because files in the HTTP cache, such as translations, may be older than the page.
    return fetch(request, { cache: 'no-cache' });
}

/**
 * Finds a file in a build's cache, unless somebody has changed it there: the scripts of a site's plug-ins can write to the
 * caches, and must not run any more once the site is gone.
 *
 * @param {Build} build
 * @param {string} path
 * @returns {Promise<Response | undefined>}
 */
async function findFile(build, path) {
    const file = await readFile(build, path);
    if (!file || !CODE.test(path)) {
        return file;
    }

    const digests = await loadOnce(expectedDigests, build.name, () => readDigests(build));
    const digest = digests.get(path);
    if (!digest) {
        return file;
    }

    const content = await file.arrayBuffer();
    if (`sha256-${await makeDigest(content)}` === digest) {
        return new Response(content, file);
    }
    if (digests.has(PAGE)) {
        // The whole build is stored again after the next page load.
        await caches.delete(build.name);
        shownBuilds.clear();
    }
}

/**
 * Finds out which digests a build's files must have. They come from the server's file list, which the browser has in its HTTP
 * cache: no script can write to that.
 *
 * @param {Build} build
 * @returns {Promise<Map<string, string>>} Without the page, if the server has another build.
 */
async function readDigests({ cache }) {
    try {
        const list = await fetch(APP_FILES, { cache: 'force-cache', signal: AbortSignal.timeout(LIST_TIMEOUT) });
        /** @type {[path: string, digest: string][]} */
        const files = (await list.json()).map((/** @type {string} */ file) => file.split('?'));
        const page = await (await cache.match(PAGE))?.arrayBuffer();
        const isSame = !!page && new Map(files).get(PAGE) === `sha256-${await makeDigest(page)}`;

        return new Map(files.filter(([path]) => isSame || HASHED_NAME.test(path)));
    } catch {
        // Without a connection, the app has to start all the same.
        return new Map();
    }
}

/** @param {BufferSource} content */
async function makeDigest(content) {
    const digest = await crypto.subtle.digest('SHA-256', content);

    return btoa(String.fromCharCode(...new Uint8Array(digest)));
}

/**
 * Reads a file from a build's cache, either from a pack or from an entry of its own.
 *
 * @param {Build} build
 * @param {string} path
 * @returns {Promise<Response | undefined>}
 */
async function readFile({ name, cache }, path) {
    const index = await loadOnce(packedFiles, name, () => readPackIndex(cache));
    if (!Object.hasOwn(index, path)) {
        return cache.match(path);
    }

    const [pack, start, end, type] = index[path];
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
 * Memoises `load` by key. A failed load is forgotten, so that the next call tries again.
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
 * @returns {Promise<PackIndex>}
 */
async function readPackIndex(cache) {
    const lists = (await cache.keys()).filter(({ url }) => PACK_INDEX.test(new URL(url).pathname));

    return Object.assign({}, ...(await Promise.all(lists.map(async list => (await cache.match(list))?.json()))));
}

/** @param {string} windowId */
function getShownBuild(windowId) {
    const build = shownBuilds.get(windowId) ?? findShownBuild(windowId).catch(() => undefined);
    shownBuilds.set(windowId, build);

    return build;
}

/**
 * Finds the newest cached build whose page is the one that the window shows. The app's workers have client ids of their
 * own, so they use the page that was opened last.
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

/**
 * Takes control of the windows that were opened before this version of the worker was active, and records their page.
 */
async function claimWindows() {
    await worker.clients.claim();

    const pages = await caches.open(SHOWN_PAGES);
    const windows = await worker.clients.matchAll({ type: 'window' });
    const kept = await (await findBuilds()).at(-1)?.cache.match(PAGE);
    // Page loads wait for this.
    const page = await (kept ?? (await fetch(PAGE, { signal: AbortSignal.timeout(PAGE_TIMEOUT) }))).text();

    for (const { id } of windows) {
        if (!(await pages.match(`/${id}`))) {
            await rememberPage(id, page);
        }
    }
    shownBuilds.clear();
}

/**
 * Responds with the app's page, which is the same for every URL. The network is tried first, because it has the newest
 * build. If a build is cached, the request has a short timeout.
 *
 * @param {FetchEvent} event
 */
async function servePage(event) {
    const kept = (await findBuilds()).at(-1);
    const page = await kept?.cache.match(PAGE);
    const keptText = await page?.clone().text();
    expectedDigests.clear();
    if (kept) {
        void loadOnce(expectedDigests, kept.name, () => readDigests(kept));
    }
    /** @type {(text: string, build?: Build) => void} */
    const remember = (text, build) => {
        for (const id of [event.resultingClientId, '']) {
            shownBuilds.set(id, Promise.resolve(build));
        }
        event.waitUntil(rememberPage(event.resultingClientId, text));
    };

    try {
        // Revalidates, because servers may let browsers cache the page for days. Reads the whole body, because the
        // connection can break in the middle of it.
        const signal = page && AbortSignal.timeout(PAGE_TIMEOUT);
        const answer = await fetch(event.request, { cache: 'no-cache', signal });
        const text = await answer.clone().text();

        if (!page || ((answer.ok || answer.type === 'opaqueredirect') && text !== keptText)) {
            remember(text);

            return answer;
        }
    } catch (error) {
        // The device is offline, or the request has timed out.
        if (!page) {
            throw error;
        }
    }

    remember(keptText ?? '', kept);

    return page;
}

/** Returns the completely cached builds, oldest first. An older build is kept for as long as a window shows it. */
async function findBuilds() {
    const builds = [];
    for (const build of await openCaches()) {
        if (await build.cache.match(PAGE)) {
            builds.push(build);
        }
    }

    return builds;
}

/**
 * Opens all caches right after listing them, because opening a cache that was deleted in the meantime creates it again.
 */
async function openCaches() {
    const names = await caches.keys();

    return Promise.all(names.map(async name => ({ name, cache: await caches.open(name) })));
}

/** Caches the newest build. If this is interrupted, it continues after the next page load. */
async function storeApp() {
    const list = await (await fetch(APP_FILES, { cache: 'no-cache' })).text();
    /** @type {string[]} */
    const files = JSON.parse(list);
    const ownName = BUILD_PREFIX + (await makeDigest(new TextEncoder().encode(list)));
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
 * Caches optional libraries.
 *
 * @param {Cache} cache The cache of a complete build.
 * @param {string[]} [paths] The files to cache. Defaults to all optional libraries.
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
 * Caches the files that aren't cached yet.
 *
 * @param {Cache} cache
 * @param {string[]} files Paths with their digests, as "path?digest".
 * @param {Build} [older] An earlier build, from which unchanged files are copied.
 */
async function storeFiles(cache, files, older) {
    const olderList = await older?.cache.match(APP_FILES);
    const olderFiles = new Set(olderList ? await olderList.json() : []);
    const findMissing = async () => {
        const stored = await listStored(cache);

        return files.filter(file => !stored.has(file.split('?')[0]));
    };

    const wanted = await findMissing();
    if (wanted.length > MAX_SINGLE_FILES) {
        // Errors are ignored, because the files that are still missing are requested one by one below.
        await storePacks(cache, new Set(wanted), olderFiles, older?.cache).catch(() => undefined);
    }

    /** @param {string} file */
    const store = async file => {
        const [path, integrity] = file.split('?');
        const known = older && olderFiles.has(file) ? await findFile(older, path) : undefined;
        // The integrity check rejects a file that is truncated or belongs to another build.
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
 * Returns the paths of all files in a build's cache, including those in packs.
 *
 * @param {Cache} [cache]
 */
async function listStored(cache) {
    const paths = ((await cache?.keys()) ?? []).map(({ url }) => new URL(url).pathname);

    return new Set([...paths, ...Object.keys(cache ? await readPackIndex(cache) : {})]);
}

/**
 * Caches the packs that contain needed files. A pack is copied if the older build has it. Otherwise it is downloaded if
 * at least half of its files are needed and not in the older build's packs.
 *
 * @param {Cache} cache
 * @param {Set<string>} files The needed files with their digests, so that no file of another build is used.
 * @param {Set<string>} olderFiles
 * @param {Cache} [older]
 */
async function storePacks(cache, files, olderFiles, older) {
    /** @type {{ file: string, contents: [file: string, size: number, type: string][] }[]} */
    const packs = await (await fetch(APP_PACKS, { cache: 'no-cache' })).json();
    // Files that the older build cached one by one count as missing. Otherwise each update would copy them one by one
    // again, which takes minutes on a phone.
    const olderIndex = older ? await readPackIndex(older) : {};
    /** @param {string} file */
    const isPacked = file => olderFiles.has(file) && Object.hasOwn(olderIndex, file.split('?')[0]);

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
        /** @type {PackIndex} */
        const index = {};
        let end = 0;
        for (const [name, size, type] of contents) {
            end += size;
            if (files.has(name)) {
                index[name.split('?')[0]] = [path, end - size, end, type];
            }
        }

        await cache.put(path, known ?? (await fetchPack()));
        openPacks.delete(path);
        await cache.put(path.replace('.pack', '.json'), new Response(JSON.stringify(index)));
        // Makes the pack available immediately, because the connection may be lost before the next pack arrives.
        packedFiles.clear();
    }
}

/**
 * Deletes incomplete builds, older builds that no window shows, and the recorded pages of closed windows.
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
