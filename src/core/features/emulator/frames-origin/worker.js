// @ts-check
/// <reference lib="webworker" />

/**
 * Serves the HTML files and packages of courses on the origin that they have for themselves. The bytes come from the app, by
 * way of the page that holds the frame. Nothing is kept here: pages could change it, and the browser ends workers as it likes.
 */
importScripts('/host.js', '/windows.js', '/storage.js', '/page.js', '/file-answers.js');

const worker = /** @type {ServiceWorkerGlobalScope} */ (/** @type {unknown} */ (self));

const FILES_PATH = '/files/';
const LIBRARIES_PATH = '/lib/';

/** Milliseconds that the app has to hand over a file. */
const PATIENCE = 20_000;

const HEADERS = {
    // Gives the origin a process of its own where the browser can, so that a busy page doesn't hold up the app.
    'Origin-Agent-Cluster': '?1',
    // Old packages save in this event, which browsers are withdrawing.
    'Permissions-Policy': 'unload=(self)',
};

/** What the page between the app and those of a course is made of. */
const HOST_SCRIPT = [
    hostPages,
    provideWindows,
    announceUnload,
    keepJournal,
    clearStorage,
    clearCookies,
    emptyFolder,
    provideStorage,
    createStorage,
].join('\n');

/** These are made of this worker's own scripts, so that they are there without a network and no page can replace them. */
const OWN_PAGES = new Map([
    [
        '/host.html',
        {
            type: 'text/html',
            text: `<!doctype html><meta charset="utf-8"><body><script>${HOST_SCRIPT}\nhostPages();</script>`,
        },
    ],
    ['/treat-page.js', { type: 'text/javascript', text: `${showWhenOnline}\n(${treatPage})()` }],
    ['/show-pdf.js', { type: 'text/javascript', text: `(${showPdf})()` }],
]);

/**
 * Ways to the app, by the frame that asks. They are asked for again after each start of the worker.
 *
 * @type {Map<string, Promise<MessagePort | undefined>>}
 */
const ports = new Map();

worker.addEventListener('install', event => event.waitUntil(worker.skipWaiting()));
worker.addEventListener('activate', event => event.waitUntil(worker.clients.claim()));

worker.addEventListener('fetch', event => {
    const { origin, pathname } = new URL(event.request.url);
    const ownPage = OWN_PAGES.get(pathname);

    if (origin !== worker.location.origin) {
        return;
    }
    if (ownPage) {
        event.respondWith(new Response(ownPage.text, { headers: { 'Content-Type': ownPage.type, ...HEADERS } }));
    } else if (pathname.startsWith(FILES_PATH)) {
        event.respondWith(serveFile(pathname, event.request));
    } else if (pathname.startsWith(LIBRARIES_PATH)) {
        event.respondWith(serveLibrary(pathname, event.request));
    }
});

/**
 * Libraries come from the app, whichever frame asks.
 *
 * @param {string} pathname
 * @param {Request} request
 */
async function serveLibrary(pathname, request) {
    const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
    const host = pages.find(({ url }) => url.includes('/host.html?'));

    return serveFile(`${FILES_PATH}${host?.url.split('?')[1]}/${pathname}`, request);
}

/**
 * @param {string} pathname
 * @param {Request} request
 */
async function serveFile(pathname, request) {
    const [session, ...path] = pathname.slice(FILES_PATH.length).split('/');
    ports.set(session, ports.get(session) ?? connect(session));

    const port = await ports.get(session);
    const file = port && (await ask(port, { path: path.join('/'), isPage: request.mode === 'navigate' }));
    if (!port) {
        ports.delete(session);
    }

    return file
        ? answerWithFile(file, request, { ...HEADERS, 'Content-Type': file.type || 'application/octet-stream' })
        : new Response('Not found', { status: 404, headers: HEADERS });
}

/** @param {string} session */
async function connect(session) {
    const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
    const host = pages.find(({ url }) => url.endsWith(`/host.html?${session}`));
    const { port1, port2 } = new MessageChannel();
    host?.postMessage(undefined, [port2]);
    // The app says so when it has closed the frame.
    port1.onmessage = () => {
        ports.delete(session);
        port1.close();
    };

    return host && port1;
}

/**
 * @param {MessagePort} port
 * @param {{ path: string, isPage: boolean }} question
 * @returns {Promise<File | undefined>}
 */
function ask(port, question) {
    return new Promise(resolve => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = ({ data }) => resolve(data);
        port.postMessage(question, [port2]);
        setTimeout(resolve, PATIENCE);
    });
}
