const SHOWN_TITLES = '.ion-page:not(.ion-page-hidden) ion-header h1';

/** Names the window after the page in it: people find it by that among others, and in their history. */
export function keepWindowTitle(): void {
    const appName = document.title;
    let openPage: Node | null = null;
    const update = (): void => {
        const title = [...document.querySelectorAll(SHOWN_TITLES)]
            .filter(element => element.checkVisibility() && !isLeft(element, openPage))
            .at(-1)
            ?.textContent.trim();

        document.title = title ? `${title} – ${appName}` : appName;
    };
    // Many titles come with what the page loads.
    const observer = new MutationObserver(update);

    document.addEventListener(
        'ionViewDidEnter',
        ({ target }) => {
            openPage = target as Node;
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

/** On the way back, the page before stays on the screen until the other one is there. */
function isLeft(element: Element, openPage: Node | null): boolean {
    for (let page = element.closest('.ion-page'); page; page = page.parentElement?.closest('.ion-page') ?? null) {
        if (!page.contains(openPage) && page.parentElement?.contains(openPage)) {
            return true;
        }
    }

    return false;
}
