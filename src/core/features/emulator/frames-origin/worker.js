// @ts-check
/// <reference lib="webworker" />

/**
 * The service worker of the separate origin for course content, such as HTML files and packages. It requests each file
 * from the app, through a port that the host page forwards. It stores nothing, because course pages could modify its
 * caches, and the browser can stop the worker at any time.
 */
importScripts('/app-origin.js', '/host.js', '/windows.js', '/storage.js', '/page.js', '/file-answers.js');

const worker = /** @type {ServiceWorkerGlobalScope} */ (/** @type {unknown} */ (self));

const FILES_PATH = '/files/';
const LIBRARIES_PATH = '/lib/';

/** How long to wait for a file from the app, in milliseconds. */
const FILE_TIMEOUT = 20_000;

const { origin: ORIGIN } = worker.location;

/** The server's headers never arrive, because this worker answers in its place. */
const HEADERS = {
    // Only the app may frame a course page, and the host page between them. A worker is a file of the course: a service
    // worker made of one of this origin's own scripts would stay and answer for the next course.
    'Content-Security-Policy': `frame-ancestors 'self' ${APP_ORIGIN}; worker-src ${ORIGIN}${FILES_PATH} ${ORIGIN}${LIBRARIES_PATH} blob: data:`,
    // Gives the origin its own process where the browser supports that, so that a busy page doesn't block the app.
    'Origin-Agent-Cluster': '?1',
    // Old packages save in the `unload` event, which browsers are disabling by default.
    'Permissions-Policy': 'unload=(self)',
};

/** A course page must not frame the host page of another one. */
const HOST_POLICY = `frame-ancestors ${APP_ORIGIN}; worker-src ${ORIGIN}/worker.js`;

/** The script of the host page. */
const HOST_SCRIPT = [
    `const APP_ORIGIN = ${JSON.stringify(APP_ORIGIN)};`,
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

/**
 * Responses that are built from this worker's own scripts, so that they work offline and no course page can replace
 * them.
 */
const OWN_PAGES = new Map([
    [
        '/host.html',
        {
            type: 'text/html',
            text: `<!doctype html><meta charset="utf-8"><body><script>${HOST_SCRIPT}\nhostPages();</script>`,
            policy: HOST_POLICY,
        },
    ],
    ['/treat-page.js', { type: 'text/javascript', text: `${showWhenOnline}\n(${treatPage})()` }],
    ['/show-pdf.js', { type: 'text/javascript', text: `(${showPdf})()` }],
]);

/**
 * The message ports to the app, by the host page's session. After each restart, the worker connects again.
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
    if (event.request.destination === 'document') {
        // In a window of its own, a course page would outlive its frame.
        event.respondWith(new Response('Not found', { status: 404, headers: HEADERS }));
    } else if (ownPage) {
        const { text, type, policy } = ownPage;
        const headers = { ...HEADERS, 'Content-Type': type, ...(policy && { 'Content-Security-Policy': policy }) };
        event.respondWith(new Response(text, { headers }));
    } else if (pathname.startsWith(FILES_PATH)) {
        event.respondWith(serveFile(pathname, event.request));
    } else if (pathname.startsWith(LIBRARIES_PATH)) {
        event.respondWith(serveLibrary(pathname, event.request));
    }
});

/**
 * Serves a library from the app. Libraries are the same for all sessions, so any host page can forward the request.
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
    const file = port && (await requestFile(port, { path: path.join('/'), isPage: request.mode === 'navigate' }));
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
    // The app sends a message on this port only when it has closed the frame.
    port1.onmessage = () => {
        ports.delete(session);
        port1.close();
    };

    return host && port1;
}

/**
 * @param {MessagePort} port
 * @param {{ path: string, isPage: boolean }} request
 * @returns {Promise<File | undefined>}
 */
function requestFile(port, request) {
    return new Promise(resolve => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = ({ data }) => resolve(data);
        port.postMessage(request, [port2]);
        setTimeout(resolve, FILE_TIMEOUT);
    });
}
