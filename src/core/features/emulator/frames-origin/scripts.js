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
     * @param {Window | null} page
     * @returns {Window | null | undefined}
     */
    const findPage = (name, page = frame.contentWindow) => {
        try {
            return !page || page.name === name ? page : Array.from(page, inner => findPage(name, inner)).find(Boolean);
        } catch {
            // A page of another site.
            return undefined;
        }
    };

    /**
     * Opens what a page wants to show elsewhere. Answers whether the browser has nothing left to do.
     *
     * @param {URL} url
     * @param {string} target
     * @param {Window} page
     */
    const openElsewhere = ({ href, origin, protocol }, target, page) => {
        if (['javascript:', 'blob:', 'data:', 'about:'].includes(protocol)) {
            return false;
        }
        if (origin !== location.origin) {
            port.postMessage({ open: href, target });

            return true;
        }

        // For a course the whole window is the outermost frame, not the app.
        const isOutermost = target === '_top' || (target === '_parent' && page.parent === window);
        const other = isOutermost
            ? frame.contentWindow
            : target === '_parent'
              ? page.parent
              : target && findPage(target);
        if (other) {
            other.location.assign(href);
        }

        return !!other;
    };

    // Pages that look for something above them end here. The app would be an exception to them.
    Object.assign(window, { parent: window, openElsewhere });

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
        } else if (data.message !== undefined) {
            listeners.forEach(listener => listener(data.message));
            frame.contentWindow?.postMessage(data.message, '*');
        } else if (data.isClosing) {
            // The pages save for the last time while they go.
            frame.remove();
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

/**
 * Stands in for `localStorage`, `sessionStorage` and cookies. The app keeps them, for each account and package apart.
 *
 * @param {[area: string, name: string, value: string][]} values
 * @param {(change: object) => void} save
 */
function provideStorage(values, save) {
    /** @param {string} area */
    const getValues = area =>
        new Map(values.filter(([ownArea]) => ownArea === area).map(([, name, value]) => [name, value]));
    const cookies = getValues('cookie');

    return {
        local: createStorage(getValues('local'), (name, value) => save({ value: ['local', name, value] })),
        session: createStorage(getValues('session'), (name, value) => save({ value: ['session', name, value] })),
        cookies: {
            get() {
                const isFresh = (/** @type {string} */ cookie) =>
                    !(Date.parse(cookie.split('; expires=')[1]) <= Date.now());

                return [...cookies.values()]
                    .filter(isFresh)
                    .map(cookie => cookie.split('; expires=')[0])
                    .join('; ');
            },

            /** @param {unknown} text */
            set(text) {
                const [pair, ...attributes] = String(text)
                    .split(';')
                    .map(part => part.trim());
                const getAttribute = (/** @type {string} */ name) =>
                    attributes
                        .find(attribute => attribute.toLowerCase().startsWith(`${name}=`))
                        ?.slice(name.length + 1);
                const age = getAttribute('max-age');
                const end = age ? Date.now() + Number(age) * 1000 : Date.parse(getAttribute('expires') ?? '');
                const name = pair.includes('=') ? pair.slice(0, pair.indexOf('=')).trim() : '';
                const cookie = end ? `${pair}; expires=${new Date(end).toUTCString()}` : pair;

                if (end <= Date.now()) {
                    cookies.delete(name);
                    save({ value: ['cookie', name, null] });
                } else if (cookies.get(name) !== cookie) {
                    cookies.set(name, cookie);
                    save({ value: ['cookie', name, cookie] });
                }
            },
        },
    };
}

/**
 * @param {Map<string, string>} values
 * @param {(name: string, value: string | null) => void} onChange
 */
function createStorage(values, onChange) {
    /** In characters, as browsers have it. */
    const MOST = 5_000_000;
    let size = [...values].join('').length;

    const methods = {
        getItem: (/** @type {unknown} */ name) => values.get(String(name)) ?? null,
        key: (/** @type {number} */ index) => [...values.keys()][index] ?? null,
        setItem(/** @type {unknown} */ key, /** @type {unknown} */ content) {
            const [name, value] = [String(key), String(content)];
            const old = values.get(name);
            const newSize = size + value.length - (old === undefined ? -name.length : old.length);
            if (newSize > MOST) {
                throw new DOMException('The storage is full.', 'QuotaExceededError');
            }
            if (old !== value) {
                size = newSize;
                values.set(name, value);
                onChange(name, value);
            }
        },
        removeItem(/** @type {unknown} */ key) {
            const name = String(key);
            const old = values.get(name);
            if (old !== undefined) {
                size -= name.length + old.length;
                values.delete(name);
                onChange(name, null);
            }
        },
        clear: () => [...values.keys()].forEach(name => methods.removeItem(name)),
    };

    // Pages also write `localStorage.name = 'text'`, and ask for its keys.
    return new Proxy(Object.create(Storage.prototype), {
        get(target, name) {
            if (name === 'length') {
                return values.size;
            }
            if (typeof name === 'string' && values.has(name) && !(name in methods)) {
                return values.get(name);
            }

            return Reflect.get(methods, name) ?? Reflect.get(target, name);
        },
        set(_, name, value) {
            methods.setItem(name, value);

            return true;
        },
        deleteProperty(_, name) {
            methods.removeItem(name);

            return true;
        },
        has: (target, name) => values.has(String(name)) || name in target,
        ownKeys: () => [...values.keys()],
        getOwnPropertyDescriptor: (_, name) =>
            values.has(String(name))
                ? { value: values.get(String(name)), configurable: true, enumerable: true, writable: true }
                : undefined,
    });
}

/** Runs in each page of a course, before its own scripts. */
function treatPage() {
    /**
     * The page above all others: of this window, or of the one that opened it.
     *
     * @param {Window} page
     * @returns {(Window & Record<string, any>) | undefined}
     */
    const findHost = page => {
        try {
            while (page !== page.parent) {
                page = page.parent;
            }

            return 'openElsewhere' in page ? page : page.opener && findHost(page.opener);
        } catch {
            // It belongs to somebody else.
            return undefined;
        }
    };

    const host = findHost(window);
    if (!host) {
        return;
    }

    const { openElsewhere, pageFiles, pageStorage } = host;
    const { open } = window;

    Object.defineProperties(window, {
        localStorage: { value: pageStorage.local, configurable: true, enumerable: true },
        sessionStorage: { value: pageStorage.session, configurable: true, enumerable: true },
    });
    Object.defineProperty(Document.prototype, 'cookie', {
        ...pageStorage.cookies,
        configurable: true,
        enumerable: true,
    });

    // No worker answers a request that the page stands still for: some browsers pass it by, others wait for each other. But the
    // address of a blob is answered.
    const findFile = (/** @type {string} */ address) => {
        try {
            const { origin, pathname } = new URL(address, document.baseURI);
            const path = pathname.split('/').slice(3).map(decodeURIComponent).join('/');

            return origin === location.origin ? pageFiles.get(path) : undefined;
        } catch {
            // No address that anything can have.
            return undefined;
        }
    };
    const { open: openRequest } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.open = function (/** @type {any[]} */ ...parameters) {
        const [method, url, isAsync = true] = parameters;
        const file = !isAsync && /^get$/i.test(method) && findFile(url);
        if (file) {
            const address = URL.createObjectURL(file);
            parameters[1] = address;
            this.addEventListener('loadend', () => URL.revokeObjectURL(address));
        }

        return Reflect.apply(openRequest, this, parameters);
    };

    window.open = (url = '', target = '', features) =>
        url && openElsewhere(new URL(url, document.baseURI), target, window) ? null : open(url, target, features);

    // The page's own listeners come first: a click that they have handled needs nothing more.
    window.addEventListener('click', event => {
        const link = event.target instanceof Element && event.target.closest('a');
        const address = link && (link.getAttribute('href') ?? link.getAttribute('xlink:href'));

        if (
            !event.defaultPrevented &&
            address &&
            URL.canParse(address, link.baseURI) &&
            openElsewhere(new URL(address, link.baseURI), link.getAttribute('target') ?? '', window)
        ) {
            event.preventDefault();
        }
    });
}
