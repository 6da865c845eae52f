/**
 * Runs in every frame of the web view on iOS, also in those of other sites, which the app can't reach. It tells the app
 * about new windows, and about links that lead out of the frame.
 */
(() => {
    if (window === window.top) {
        // This is the app itself.
        return;
    }

    const post = message => window.top.postMessage({ environment: 'orvelaapp', context: 'iframe', ...message }, '*');
    const complete = url => new URL(url, document.baseURI).href;

    window.open = (url = '', name = '') => {
        if (name === '_self') {
            location.assign(url);

            return window;
        }

        post({ action: 'window_open', url: complete(url), name });

        return null;
    };

    // The page's own listeners come first: a click that they have handled needs nothing more.
    window.addEventListener('click', event => {
        const link = event.target instanceof Element && event.target.closest('a[href]');
        const target = link && link.getAttribute('target');
        const leadsOut =
            target === '_blank' || target === '_top' || (target === '_parent' && window.parent === window.top);

        if (event.defaultPrevented || !leadsOut || /^\s*javascript:/i.test(link.getAttribute('href'))) {
            return;
        }

        event.preventDefault();
        post({ action: 'link_clicked', link: { href: complete(link.getAttribute('href')), target } });
    });
})();
