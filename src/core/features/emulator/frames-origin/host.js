// @ts-check

/**
 * The page between the app and the pages of a course. They can reach it, because it has their origin, and nothing above it.
 * So it can do no more than they may.
 */
function hostPages() {
    const app = window.parent;
    const session = location.search.slice(1);
    const { port1: port, port2: appPort } = new MessageChannel();
    const frame = document.createElement('iframe');
    const journal = keepJournal(session, record => port.postMessage({ record }));
    const listeners = /** @type {((message: unknown) => void)[]} */ ([]);
    const { close, ...windows } = provideWindows(frame, (open, target) => {
        // The app knows only that somebody has just tapped: perhaps on the button that led here.
        if (navigator.userActivation?.isActive !== false) {
            port.postMessage({ open, target });
        }
    });

    // Pages that look for something above them end here. The app would be an exception to them.
    Object.assign(window, { parent: window, ...windows });

    Object.assign(document.documentElement.style, { height: '100%' });
    Object.assign(document.body.style, { height: '100%', margin: 0 });
    Object.assign(frame.style, { border: 0, width: '100%', height: '100%', display: 'block' });
    frame.allow = 'autoplay; fullscreen; unload';
    frame.onload = () => {
        // What a screen reader calls the frame.
        frame.title = frame.contentDocument?.title || location.host;
        port.postMessage({ isLoaded: true, url: frame.contentDocument?.URL });
    };

    // The last words of a page may arrive when its window is gone, but its origin stands on them.
    window.addEventListener('message', ({ origin, data }) => {
        if (origin === location.origin) {
            port.postMessage({ message: data });
        }
    });

    // The worker wants files from the app, and can't reach it by itself.
    navigator.serviceWorker.addEventListener('message', ({ ports }) =>
        port.postMessage({ isReader: true }, [...ports]),
    );
    navigator.serviceWorker.startMessages();

    /** @param {{ code: string, data: unknown }} program */
    const run = ({ code, data }) => {
        const script = document.createElement('script');
        script.textContent = code;
        document.head.append(script);

        const { frameProgram } = /** @type {Window & { frameProgram?: any }} */ (window);
        const members = frameProgram.default({
            data,
            save: (/** @type {unknown} */ record) => journal.add({ data: record }),
            post: (/** @type {unknown} */ message) => port.postMessage({ message }),
            onMessage: (/** @type {(message: unknown) => void} */ listener) => listeners.push(listener),
        });
        Object.assign(window, members);
        if (members.API) {
            // Who asks `top.API` gets this window, as a frame of that name. So it is its own API.
            Object.assign(window, members.API, { API: window, name: 'API' });
        }
    };

    const worker = navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready);
    // Where the connection ends, it fails before the app has asked for anything: `show` tells of it then.
    worker.catch(() => undefined);

    /** @param {any} start What the app sends first. Without a path it only wants to know whether pages can be shown. */
    const show = async ({ files, isOther, path, program, texts, values }) => {
        await worker;
        if (isOther) {
            await clearStorage();
        }
        if (!path) {
            port.postMessage({ isLoaded: true });

            return;
        }

        Object.assign(window, {
            pageFiles: files,
            pageStorage: provideStorage(values, journal.add),
            pageTexts: texts,
        });
        if (program) {
            run(program);
        }
        frame.src = `/files/${session}/${path}`;
        document.body.append(frame);
    };

    port.onmessage = async ({ data }) => {
        if (data.saved) {
            journal.remove(data.saved);
        } else if (data.isOnline !== undefined) {
            Object.assign(window, { isOnline: data.isOnline });
            if (data.isOnline) {
                dispatchEvent(new Event('reconnect'));
            }
        } else if (data.message !== undefined) {
            listeners.forEach(listener => listener(data.message));
            frame.contentWindow?.postMessage(data.message, '*');
        } else if (data.isClosing) {
            // The pages save for the last time while they go.
            announceUnload();
            close();
            frame.remove();
            await journal.untilEmpty();
            port.postMessage({ isClosed: true });
        } else {
            await show(data).catch(error => port.postMessage({ hasFailed: String(error) }));
        }
    };
    app.postMessage({ session, records: journal.findLeftOvers() }, '*', [appPort]);
}

/**
 * Fires `beforeunload` in all pages, which browsers don't do when a frame is removed. Some packages save only in this event.
 *
 * @param {Window} parent
 */
function announceUnload(parent = window) {
    for (const page of Array.from(parent)) {
        try {
            // Browsers show no dialogs during the real event either. One would block the page until the app removes it.
            Object.assign(page, { alert: () => undefined, confirm: () => false, prompt: () => null });
            page.dispatchEvent(new Event('beforeunload', { cancelable: true }));
            announceUnload(page);
        } catch {
            // A page of another site.
        }
    }
}

/**
 * Writes down what is saved until the app says that it has it, should the window die on the way.
 *
 * @param {string} session
 * @param {(record: object) => void} send
 */
function keepJournal(session, send) {
    const PREFIX = 'unsaved/';
    const open = new Set();
    let count = 0;
    let onEmpty = () => {};

    return {
        /** @param {object} content */
        add(content) {
            const id = `${session}/${String(++count).padStart(9, '0')}`;
            const record = { id, ...content };
            open.add(id);
            try {
                localStorage.setItem(PREFIX + id, JSON.stringify({ time: Date.now(), ...record }));
            } catch {
                // It is full. The app gets it all the same.
            }
            send(record);
        },

        /** @param {string} id */
        remove(id) {
            localStorage.removeItem(PREFIX + id);
            open.delete(id);
            if (!open.size) {
                onEmpty();
            }
        },

        /** @returns {Promise<void>} */
        untilEmpty: () => new Promise(resolve => (open.size ? (onEmpty = resolve) : resolve())),

        /** What windows had to say that are gone, in its order. */
        findLeftOvers() {
            return Object.keys(localStorage)
                .filter(key => key.startsWith(PREFIX))
                .flatMap(key => {
                    try {
                        return { ...JSON.parse(localStorage.getItem(key) ?? ''), id: key.slice(PREFIX.length) };
                    } catch {
                        // A page has written it.
                        localStorage.removeItem(key);

                        return [];
                    }
                })
                .sort((a, b) => a.time - b.time || (a.id < b.id ? -1 : 1));
        },
    };
}

/** Empties what all pages of this origin share. The stand-ins below are theirs alone, but nobody has to use them. */
async function clearStorage() {
    sessionStorage.clear();
    Object.keys(localStorage)
        .filter(key => !key.startsWith('unsaved/'))
        .forEach(key => localStorage.removeItem(key));
    await clearCookies();

    const folder = await navigator.storage.getDirectory?.().catch(() => undefined);
    const databases = (await indexedDB.databases?.()) ?? [];
    await Promise.all([
        ...databases.map(
            ({ name = '' }) =>
                new Promise(resolve => {
                    const request = indexedDB.deleteDatabase(name);
                    request.onsuccess = request.onerror = request.onblocked = resolve;
                }),
        ),
        ...(await caches.keys()).map(name => caches.delete(name)),
        ...(folder ? [emptyFolder(folder)] : []),
    ]);
}

/** Browsers show a cookie only to pages below its path, such as those of courses. */
async function clearCookies() {
    const page = document.createElement('iframe');
    page.hidden = true;
    page.src = '/files/';
    const isLoaded = new Promise(resolve => (page.onload = resolve));
    document.body.append(page);
    await isLoaded;

    const cookies = page.contentDocument?.cookie.split('; ').filter(Boolean) ?? [];
    page.remove();
    for (const cookie of cookies) {
        // Without an equals sign it has no name.
        const name = cookie.includes('=') ? cookie.split('=')[0] : '';
        for (const path of ['/', '/files', '/files/']) {
            document.cookie = `${name}=x; max-age=0; path=${path}`;
            document.cookie = `${name}=x; max-age=0; path=${path}; secure; partitioned`;
        }
    }
}

/** @param {FileSystemDirectoryHandle} folder */
async function emptyFolder(folder) {
    for await (const name of /** @type {any} */ (folder).keys()) {
        await folder.removeEntry(name, { recursive: true }).catch(() => undefined);
    }
}
