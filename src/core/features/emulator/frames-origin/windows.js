// @ts-check

/**
 * Lets course pages open other pages: in one of their frames, in a dialog above them, or outside through the app.
 *
 * @param {HTMLIFrameElement} frame The frame of the first course page.
 * @param {(url: string, target: string) => void} openOutside
 */
function provideWindows(frame, openOutside) {
    /** Files that browsers show. They save all others. */
    const SHOWN_FILES =
        /\.(x?html?|pdf|xml|txt|json|svg|png|jpe?g|gif|webp|avif|bmp|mp4|m4[av]|webm|og[agv]|mp3|wav)$/i;

    /** The window that opened each dialog, by the dialog's iframe. */
    const openers = /** @type {Map<Element | null, Window>} */ (new Map());

    /**
     * Finds a frame by name. A sandboxed page may not navigate its siblings or ancestors, so the host page does that
     * for it.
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
            // The page has another origin.
            return undefined;
        }
    };

    /**
     * Shows a page in a full-size dialog instead of a pop-up window, which the sandbox forbids: it would outlive the
     * package.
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

    /**
     * Gives a page in a dialog the `opener` and `close()` that it would have in a pop-up window.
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
     * Handles a link or a `window.open` call of a course page. Returns the window that shows the URL, true if the URL
     * was passed to the app, or false if the browser should handle it.
     *
     * @param {URL} url
     * @param {string} target
     * @param {Window} page
     */
    const openElsewhere = ({ href, origin, protocol, pathname }, target, page) => {
        const isWindow = !!target && !/^_(self|parent|top)$/i.test(target);
        const isInline = ['blob:', 'data:', 'about:'].includes(protocol);
        if (protocol === 'javascript:' || (isInline && !isWindow)) {
            return false;
        }
        if (!isInline && origin !== location.origin) {
            openOutside(href, target);

            return true;
        }

        // For a course page, "_top" means its outermost frame inside the host page, not the app.
        let top = page;
        while (top.parent !== window) {
            top = top.parent;
        }
        const places = new Map([
            ['_top', top],
            ['_parent', page === top ? top : page.parent],
        ]);
        const other = isWindow ? findPage(target) : places.get(target.toLowerCase());
        // The opener writes the content into a blank window itself.
        const isBlank = href === 'about:blank';
        if (!other && isWindow) {
            if (isInline || SHOWN_FILES.test(pathname)) {
                return openWindow(isBlank ? '' : href, target, page);
            }
            page.location.assign(href);

            return true;
        }
        if (!isBlank) {
            other?.location.assign(href);
        }

        return other || false;
    };

    const close = () => openers.forEach((_, inner) => inner?.remove());

    return { close, openElsewhere, treatWindow };
}
