// @ts-check

/**
 * Runs the host page, which sits between the app and the course pages. Course pages share its origin and can access it,
 * but not the app. So the host page must have no privileges that they shouldn't have.
 */
function hostPages() {
    const app = window.parent;
    const session = location.search.slice(1);
    const { port1: port, port2: appPort } = new MessageChannel();
    const frame = document.createElement('iframe');
    const journal = keepJournal(session, record => port.postMessage({ record }));
    const listeners = /** @type {((message: unknown) => void)[]} */ ([]);
    const { close, ...windows } = provideWindows(frame, (open, target) => {
        // The app only knows that the user has tapped somewhere, perhaps on its own button that opened this frame. So
        // the tap is checked here too.
        if (navigator.userActivation?.isActive !== false) {
            port.postMessage({ open, target });
        }
    });

    /** Asks whether the app itself can show what an address leads to. */
    const canOpen = (/** @type {string} */ url) =>
        new Promise(resolve => {
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = ({ data }) => resolve(data);
            port.postMessage({ canOpen: url }, [port2]);
        });

    // Course pages that walk up the `parent` chain stop here. Accessing the app's window would throw a security error.
    Object.assign(window, { parent: window, canOpen, ...windows });

    Object.assign(document.documentElement.style, { height: '100%' });
    Object.assign(document.body.style, { height: '100%', margin: 0 });
    Object.assign(frame.style, { border: 0, width: '100%', height: '100%', display: 'block' });
    frame.allow = 'autoplay; fullscreen; unload';
    frame.onload = () => {
        // Screen readers announce the frame by its title.
        frame.title = frame.contentDocument?.title || location.host;
        port.postMessage({ isLoaded: true, url: frame.contentDocument?.URL });
    };

    // Checks the origin instead of the source: a page's last message may arrive after its window has been removed.
    window.addEventListener('message', ({ origin, data }) => {
        if (origin === location.origin) {
            port.postMessage({ message: data });
        }
    });

    // The service worker can't reach the app, so its port for file requests is forwarded.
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
            // Packages that read `top.API` get the app's child frame named "API", even across origins. So this window
            // takes that name and offers the API's methods itself.
            Object.assign(window, members.API, { API: window, name: 'API' });
        }
    };

    const worker = navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready);
    // Avoids an unhandled rejection if the connection breaks before the app's first message. `show` reports the error.
    worker.catch(() => undefined);

    /**
     * @param {any} start The app's start message. Without a path, the app is only testing whether pages can be shown.
     */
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
            // Course pages save for the last time while they unload.
            announceUnload();
            close();
            frame.remove();
            await journal.untilEmpty();
            port.postMessage({ isClosed: true });
        } else {
            await show(data).catch(error => port.postMessage({ hasFailed: String(error) }));
        }
    };
    // Whoever has the port runs any program here, so another page that frames this one must not get it.
    app.postMessage({ session, records: journal.findLeftOvers() }, APP_ORIGIN, [appPort]);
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
            // The page has another origin.
        }
    }
}

/**
 * Keeps each saved record in `localStorage` until the app acknowledges it, so that it survives if the window closes
 * first.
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
                // The storage is full. The record is still sent to the app.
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

        /** Returns the unacknowledged records that earlier windows have left, oldest first. */
        findLeftOvers() {
            return Object.keys(localStorage)
                .filter(key => key.startsWith(PREFIX))
                .flatMap(key => {
                    try {
                        return { ...JSON.parse(localStorage.getItem(key) ?? ''), id: key.slice(PREFIX.length) };
                    } catch {
                        // Not a record: a course page has written this key.
                        localStorage.removeItem(key);

                        return [];
                    }
                })
                .sort((a, b) => a.time - b.time || (a.id < b.id ? -1 : 1));
        },
    };
}

/**
 * Clears the origin's real storage, except for the journal. Each package gets its own substitutes from
 * `provideStorage`, but its pages can bypass them and leave data for another package or account.
 */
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

/**
 * Deletes the origin's cookies. A cookie is visible only to pages under its path, so a hidden frame under "/files/"
 * lists them.
 */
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
        // A cookie without an equals sign has an empty name.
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
