/** The tab with the user's courses, which sites can have opened first. */
export const MY_COURSES_PAGE = 'my';

/** A page that the main menu offers. */
export interface MainMenuTab {
    /** Its path below "/main/". */
    page: string;
    /** It has no tab of its own: the "more" page lists it. */
    onlyInMore?: boolean;
}

/** What the navigator asks of the main menu, which provides it. */
export abstract class CoreMainMenuTabs {
    /** The first one is shown first. There is none until the menu has learned what the site offers. */
    abstract getTabs(): MainMenuTab[];
    /** Whether the page has a tab now. */
    abstract isMainMenuTab(page: string): Promise<boolean>;
}
