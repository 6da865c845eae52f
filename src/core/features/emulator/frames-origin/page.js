// @ts-check

/** Runs in each course page, before the page's own scripts. */
function treatPage() {
    /**
     * Finds the host page at the top of the `parent` chain.
     *
     * @returns {(Window & Record<string, any>) | undefined}
     */
    const findHost = () => {
        /** @type {Window} */
        let page = window;
        try {
            while (page !== page.parent) {
                page = page.parent;
            }

            return 'openElsewhere' in page ? page : undefined;
        } catch {
            // An ancestor has another origin.
            return undefined;
        }
    };

    const host = findHost();
    if (!host) {
        return;
    }

    const { openElsewhere, pageFiles, pageStorage, treatWindow } = host;
    const { open } = window;
    treatWindow(window);

    // Some packages add methods to their own window's `Storage.prototype`, but the substitutes inherit from the host
    // page's.
    const adopt = (/** @type {Storage} */ storage) =>
        new Proxy(storage, {
            get: (values, name) => Reflect.get(values, name) ?? Reflect.get(Storage.prototype, name),
            getPrototypeOf: () => Storage.prototype,
        });
    Object.defineProperties(window, {
        localStorage: { value: adopt(pageStorage.local), configurable: true, enumerable: true },
        sessionStorage: { value: adopt(pageStorage.session), configurable: true, enumerable: true },
    });
    Object.defineProperty(Document.prototype, 'cookie', {
        ...pageStorage.cookies,
        configurable: true,
        enumerable: true,
    });

    // The service worker can't serve synchronous requests: some browsers bypass it, others deadlock. So these requests
    // are redirected to a blob URL of the file.
    const findFile = (/** @type {string} */ address) => {
        try {
            const { origin, pathname } = new URL(address, document.baseURI);
            const path = pathname.split('/').slice(3).map(decodeURIComponent).join('/');

            return origin === location.origin ? pageFiles.get(path) : undefined;
        } catch {
            // The URL is malformed.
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

    window.open = (url = '', target = '', features) => {
        if (/^_self$/i.test(target)) {
            return open(url, target);
        }

        const address = new URL(url || 'about:blank', document.baseURI);
        const shown = openElsewhere(address, target || '_blank', window);

        return shown === true ? null : shown || open(url, target, features);
    };

    // In an `onclick` attribute, `open` means that of the document. With three arguments, it opens a window too.
    const { open: openDocument } = Document.prototype;
    Document.prototype.open = function (/** @type {any[]} */ ...parameters) {
        return parameters.length > 2 ? window.open(...parameters) : Reflect.apply(openDocument, this, parameters);
    };

    // The page's own listeners run first, and a click that they have handled is left alone.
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

    // The sandbox forbids forms to open a window.
    window.addEventListener('submit', event => {
        const form = /** @type {HTMLFormElement} */ (event.target);
        const { submitter } = event;
        const target = submitter?.getAttribute('formtarget') ?? form.getAttribute('target') ?? '';
        const method = submitter?.getAttribute('formmethod') ?? form.getAttribute('method') ?? '';
        if (event.defaultPrevented || !target || /post|dialog/i.test(method)) {
            return;
        }

        const address = submitter?.getAttribute('formaction') ?? form.getAttribute('action') ?? '';
        const url = new URL(address, document.baseURI);
        url.search = String(new URLSearchParams(/** @type {any} */ (new FormData(form, submitter))));
        if (openElsewhere(url, target, window)) {
            event.preventDefault();
        }
    });

    // Some content calculates its layout only on a resize event.
    window.addEventListener('load', () => setTimeout(() => dispatchEvent(new Event('resize')), 1000));

    const treatFrames = () =>
        document.querySelectorAll('iframe, embed, object').forEach(element => {
            const frame = /** @type {HTMLIFrameElement} */ (element);
            const attribute = frame.hasAttribute('data') ? 'data' : 'src';
            const address = frame.getAttribute(attribute) ?? '';
            const url = URL.canParse(address, document.baseURI) ? new URL(address, document.baseURI) : undefined;

            if (!address || !url?.protocol.startsWith('http')) {
                return;
            }
            if (url.origin !== location.origin) {
                showWhenOnline(frame, url.href, host);
            } else if (frame.localName !== 'iframe' && /\.(pdf|x?html?)$/i.test(url.pathname)) {
                // Requests of `<embed>` and `<object>` bypass the service worker, so the element is replaced with an
                // iframe.
                const other = document.createElement('iframe');
                [...frame.attributes]
                    .filter(({ name }) => !['data', 'type'].includes(name))
                    .forEach(({ name, value }) => other.setAttribute(name, value));
                other.src = url.href;
                frame.replaceWith(other);
            }
        });
    new MutationObserver(treatFrames).observe(document, {
        childList: true,
        subtree: true,
        attributes: true,
        attributeFilter: ['src', 'data'],
    });
}

/**
 * Shows a notice in place of an external frame while the device is offline, or a link if the app itself can show the
 * frame's page. Reloads the frame when the device is online again.
 *
 * @param {HTMLElement} frame
 * @param {string} url
 * @param {Window & Record<string, any>} host
 */
function showWhenOnline(frame, url, host) {
    if (host.isOnline || frame.style.display === 'none') {
        return;
    }

    const { display } = frame.style;
    const note = document.createElement('p');
    note.textContent = host.pageTexts.offline;
    note.style.cssText = 'padding: 1em; text-align: center';
    frame.before(note);
    frame.style.display = 'none';
    host.canOpen(url).then((/** @type {boolean} */ isInApp) => {
        if (isInApp) {
            const link = document.createElement('a');
            link.href = url;
            link.textContent = host.pageTexts.open;
            link.style.cssText = 'display: block; padding: 1em; font-weight: 500; text-transform: uppercase';
            note.replaceChildren(link);
        }
    });

    host.addEventListener(
        'reconnect',
        () => {
            note.remove();
            frame.style.display = display;
            const attribute = frame.hasAttribute('data') ? 'data' : 'src';
            frame.setAttribute(attribute, frame.getAttribute(attribute) ?? '');
        },
        { once: true },
    );
}

/** Renders the PDF at this page's URL. The browser's own viewer doesn't work in a sandboxed frame. */
async function showPdf() {
    const LIBRARY = '/lib/pdfjs';
    const { getDocument, GlobalWorkerOptions } = await import(`${LIBRARY}/build/pdf.min.mjs`);
    GlobalWorkerOptions.workerSrc = `${LIBRARY}/build/pdf.worker.min.mjs`;

    const file = await getDocument({ url: location.href, wasmUrl: `${LIBRARY}/wasm/`, isEvalSupported: false }).promise;

    /** @param {HTMLCanvasElement} canvas */
    const draw = async canvas => {
        const page = await file.getPage(Number(canvas.dataset.page));
        const { width } = page.getViewport({ scale: 1 });
        const viewport = page.getViewport({ scale: (canvas.clientWidth * devicePixelRatio) / width });
        Object.assign(canvas, { width: viewport.width, height: viewport.height });
        await page.render({ canvas, viewport }).promise;

        const { items } = await page.getTextContent();
        canvas.setAttribute('aria-label', items.map((/** @type {{ str: string }} */ { str }) => str).join(' '));
    };

    // A PDF can have hundreds of pages, so each page is rendered only when it comes near the viewport.
    const observer = new IntersectionObserver(
        entries =>
            entries
                .filter(({ isIntersecting }) => isIntersecting)
                .forEach(({ target }) => {
                    observer.unobserve(target);
                    void draw(/** @type {HTMLCanvasElement} */ (target));
                }),
        { rootMargin: '100%' },
    );
    const { width, height } = (await file.getPage(1)).getViewport({ scale: 1 });
    for (let number = 1; number <= file.numPages; number++) {
        const canvas = document.createElement('canvas');
        canvas.dataset.page = String(number);
        canvas.role = 'img';
        canvas.style.cssText = `display: block; width: 100%; max-width: 900px; margin: 0 auto 8px; background: #fff;
            aspect-ratio: ${width} / ${height}`;
        document.body.append(canvas);
        observer.observe(canvas);
    }
}
