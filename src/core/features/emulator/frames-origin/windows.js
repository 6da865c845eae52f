// @ts-check

/**
 * Lets the pages of a course open others: in one of their frames, above themselves, or outside of them all.
 *
 * @param {HTMLIFrameElement} frame Holds the first page.
 * @param {(url: string, target: string) => void} openOutside
 */
function provideWindows(frame, openOutside) {
    /** By the frames of the pages above others: who has opened them. */
    const openers = /** @type {Map<Element | null, Window>} */ (new Map());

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
            openOutside(href, target);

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

    const close = () => openers.forEach((_, inner) => inner?.remove());

    return { close, openElsewhere, treatWindow };
}
