const SHOWN_TITLES = '.ion-page:not(.ion-page-hidden) ion-header h1';

/** Names the window after the page in it: people find it by that among others, and in their history. */
export function keepWindowTitle(): void {
    const appName = document.title;
    const update = (): void => {
        const title = [...document.querySelectorAll(SHOWN_TITLES)]
            .filter(element => element.checkVisibility())
            .at(-1)
            ?.textContent.trim();

        document.title = title ? `${title} – ${appName}` : appName;
    };
    // Many titles come with what the page loads.
    const observer = new MutationObserver(update);

    document.addEventListener(
        'ionViewDidEnter',
        () => {
            observer.disconnect();
            // Not only its own: a page can lie within another that has the title.
            for (const header of document.querySelectorAll('.ion-page:not(.ion-page-hidden) ion-header')) {
                observer.observe(header, { childList: true, characterData: true, subtree: true });
            }
            update();
        },
        { capture: true },
    );
}
