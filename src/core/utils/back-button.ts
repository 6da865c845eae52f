/**
 * What closes first when the user goes back with the phone's button or gesture, or with the browser's "Back". Whatever can be closed
 * registers a handler with its number in `ionBackButton`. The highest number goes first; a handler that has nothing to do calls
 * `processNextHandler`. Ionic's own handlers are at 100 (dialogs), 99 (menus) and 0 (pages).
 */
export const BackPriority = {
    TOUR: 200,
    /** Dialogs that Ionic leaves open. */
    DIALOG: 99,
    /** A framed page that takes the whole screen. */
    FULL_SCREEN: 60,
    /** The item beside a list, on tablets. */
    SPLIT_VIEW_ITEM: 50,
    /** The tab that is open on a page. */
    TAB: 40,
    PAGE: 1,
    MAIN_MENU_TAB: -10,
    APP: -100,
} as const;
