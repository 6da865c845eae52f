// @ts-check
/// <reference lib="webworker" />

/**
 * Serves the files that the app keeps on the device to pages and frames, and the app itself when there is no network.
 * It is plain JavaScript because the browser loads it by its own name from the app's root.
 */

const worker = /** @type {ServiceWorkerGlobalScope} */ (/** @type {unknown} */ (self));

const FILES_PATH = '/_fs/';
const APP_CACHE = 'app';

/** Written by the build: every file of the app, so that screens never visited open offline too. */
const APP_FILES = '/app-files.json';

const TEXT_TYPES = /^(text\/(?!html)|application\/(json|javascript))/;
const SCRIPTED_TYPES = /^text\/html$|[/+]xml$/;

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

    const type = file.type || 'application/octet-stream';
    const headers = new Headers({
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'no-cache',
        'Content-Type': TEXT_TYPES.test(type) ? `${type}; charset=utf-8` : type,
    });

    // A file in a tab of its own may come from any user: its scripts must not reach the app's storage.
    if (request.destination === 'document' && SCRIPTED_TYPES.test(type)) {
        headers.set('Content-Security-Policy', 'sandbox allow-scripts allow-forms allow-popups');
    }

    const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.get('Range') ?? '');
    if (!range || (!range[1] && !range[2])) {
        headers.set('Content-Length', String(file.size));

        return new Response(request.method === 'HEAD' ? null : file, { headers });
    }

    // Without a start the range counts from the end.
    const start = range[1] ? Number(range[1]) : Math.max(0, file.size - Number(range[2]));
    const end = range[1] && range[2] ? Math.min(Number(range[2]), file.size - 1) : file.size - 1;
    if (start > end) {
        return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${file.size}` } });
    }

    headers.set('Content-Range', `bytes ${start}-${end}/${file.size}`);
    headers.set('Content-Length', String(end - start + 1));

    return new Response(file.slice(start, end + 1, type), { status: 206, headers });
}

/**
 * The app's own file: from the network, and from the device when there is none. Every address that is no file is the page.
 *
 * @param {Request} request
 */
async function serveApp(request) {
    try {
        return await fetch(request);
    } catch (error) {
        const cache = await caches.open(APP_CACHE);
        const stored = await cache.match(request.mode === 'navigate' ? '/index.html' : request, { ignoreSearch: true });
        if (stored) {
            return stored;
        }

        throw error;
    }
}

/** Keeps the files of the running build and forgets those of older ones. */
async function storeApp() {
    const answer = await fetch(APP_FILES, { cache: 'no-cache' });
    if (!answer.ok) {
        return;
    }

    /** @type {string[]} */
    const files = await answer.json();
    const cache = await caches.open(APP_CACHE);
    const stored = new Set((await cache.keys()).map(request => new URL(request.url).pathname));

    // The page names the newest files, so it is renewed last: an interrupted run leaves the older build whole.
    const missing = files.filter(file => !stored.has(file) && file !== '/index.html');
    for (let i = 0; i < missing.length; i += 20) {
        await cache.addAll(missing.slice(i, i + 20));
    }
    await cache.add(new Request('/index.html', { cache: 'no-cache' }));

    const current = new Set(files);
    await Promise.all([...stored].filter(path => !current.has(path)).map(path => cache.delete(path)));
}
