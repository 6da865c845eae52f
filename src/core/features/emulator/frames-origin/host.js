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

    /**
     * Finds a frame among the pages. Browsers don't let a page that is locked in lead others elsewhere, only this one above them.
     *
     * @param {string} name
     * @param {Window} page
     * @returns {Window | undefined}
     */
    const findPage = (name, page = window) => {
        try {
            return page !== window && page.name === name
                ? page
                : Array.from(page, inner => findPage(name, inner)).find(Boolean);
        } catch {
            // A page of another site.
            return undefined;
        }
    };

    /**
     * Shows a page above the one that opens it. Phones have no other windows for it, and browsers open none unless somebody has
     * just tapped.
     *
     * @param {string} href
     * @param {string} name
     * @param {Window} opener
     */
    const openWindow = (href, name, opener) => {
        const dialog = document.createElement('dialog');
        const button = document.createElement('button');
        const inner = document.createElement('iframe');
        button.textContent = /** @type {any} */ (window).pageTexts.close;
        button.style.cssText =
            'min-height: 44px; padding: 0 16px; border: 0; background: none; font: 600 16px system-ui';
        inner.style.cssText = 'flex: 1; width: 100%; border: 0; border-top: 1px solid #ccc';
        dialog.style.cssText = `display: flex; flex-direction: column; align-items: end; box-sizing: border-box; width: 100%;
            max-width: none; height: 100%; max-height: none; padding: 0; border: 0`;
        inner.allow = frame.allow;
        inner.name = name.startsWith('_') ? '' : name;
        inner.onload = () => (inner.title = inner.contentDocument?.title || location.host);
        button.onclick = dialog.onclose = () => dialog.remove();

        dialog.append(button, inner);
        document.body.append(dialog);
        dialog.showModal();
        openers.set(inner, opener);
        const page = /** @type {Window} */ (inner.contentWindow);
        treatWindow(page);
        if (href) {
            inner.src = href;
        }

        return page;
    };

    const openers = /** @type {Map<Element | null, Window>} */ (new Map());

    /**
     * Gives a page that was opened by another what it would have in a window.
     *
     * @param {Window} page
     */
    const treatWindow = page => {
        const opener = page.parent === window && openers.get(page.frameElement);
        if (opener) {
            const dialog = page.frameElement?.parentElement;
            Object.assign(page, { opener, close: () => void setTimeout(() => dialog?.remove()) });
        }
    };

    /**
     * Opens what a page wants to show elsewhere. Answers with the window, or with whether the browser has nothing left to do.
     *
     * @param {URL} url
     * @param {string} target
     * @param {Window} page
     */
    const openElsewhere = ({ href, origin, protocol, pathname }, target, page) => {
        const isWindow = !!target && !/^_(self|parent|top)$/i.test(target);
        if (isWindow && href === 'about:blank') {
            // The page writes into it.
            return findPage(target) ?? openWindow('', target, page);
        }
        if (['javascript:', 'blob:', 'data:', 'about:'].includes(protocol)) {
            return false;
        }
        if (origin !== location.origin) {
            port.postMessage({ open: href, target });

            return true;
        }

        // For a course the whole window is its outermost frame, not the app.
        let top = page;
        while (top.parent !== window) {
            top = top.parent;
        }
        const places = new Map([
            ['_top', top],
            ['_parent', page === top ? top : page.parent],
        ]);
        const other = isWindow ? findPage(target) : places.get(target.toLowerCase());
        if (!other && isWindow && /\.(x?html?|pdf|svg|png|jpe?g|gif|webp)$/i.test(pathname)) {
            return openWindow(href, target, page);
        }
        other?.location.assign(href);

        return other || false;
    };

    // Pages that look for something above them end here. The app would be an exception to them.
    Object.assign(window, { parent: window, openElsewhere, treatWindow });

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
            [...openers.keys(), frame].forEach(page => page?.remove());
            await journal.untilEmpty();
            port.postMessage({ isClosed: true });
        } else {
            try {
                await worker;
                if (data.isOther) {
                    await clearStorage();
                }
                if (data.path) {
                    Object.assign(window, {
                        pageFiles: data.files,
                        pageStorage: provideStorage(data.values, journal.add),
                        pageTexts: data.texts,
                    });
                    if (data.program) {
                        run(data.program);
                    }
                    frame.src = `/files/${session}/${data.path}`;
                    document.body.append(frame);
                } else {
                    port.postMessage({ isLoaded: true });
                }
            } catch (error) {
                port.postMessage({ hasFailed: String(error) });
            }
        }
    };
    app.postMessage({ session, records: journal.findLeftOvers() }, '*', [appPort]);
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
    document.cookie.split('; ').forEach(cookie => (document.cookie = `${cookie.split('=')[0]}=; max-age=0; path=/`));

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

/** @param {FileSystemDirectoryHandle} folder */
async function emptyFolder(folder) {
    for await (const name of /** @type {any} */ (folder).keys()) {
        await folder.removeEntry(name, { recursive: true }).catch(() => undefined);
    }
}
