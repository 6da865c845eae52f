// @ts-check

/**
 * The page between the app and the pages of a course. They can reach it, because it has their origin, and nothing above it.
 * Calls that a lesson makes to the page around it will be answered here.
 */
function hostPages() {
    const app = window.parent;
    const session = location.search.slice(1);
    const { port1: port, port2: appPort } = new MessageChannel();
    const frame = document.createElement('iframe');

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
    frame.allow = 'autoplay; fullscreen';
    frame.onload = () => {
        // What a screen reader calls the frame.
        frame.title = frame.contentDocument?.title || location.host;
        port.postMessage({ isLoaded: true });
    };

    // What the pages and the app have to say to each other.
    window.addEventListener('message', ({ source, data }) => {
        if (source === app) {
            frame.contentWindow?.postMessage(data, '*');
        } else {
            app.postMessage(data, '*');
        }
    });

    // The worker wants files from the app, and can't reach it by itself.
    navigator.serviceWorker.addEventListener('message', ({ ports }) =>
        port.postMessage({ isReader: true }, [...ports]),
    );
    navigator.serviceWorker.startMessages();

    const worker = navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready);
    port.onmessage = async ({ data: path }) => {
        try {
            await worker;
        } catch {
            port.postMessage({ hasFailed: true });

            return;
        }

        if (path) {
            frame.src = `/files/${session}/${path}`;
            document.body.append(frame);
        } else {
            port.postMessage({ isLoaded: true });
        }
    };
    app.postMessage({ session }, '*', [appPort]);
}

/** Runs in each page of a course, before its own scripts. */
function treatPage() {
    let host = window.parent;
    while (host !== host.parent) {
        host = host.parent;
    }

    const { openElsewhere } = /** @type {Window & { openElsewhere?: Function }} */ (host);
    const { open } = window;
    if (!openElsewhere) {
        // It has a tab of its own.
        return;
    }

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
