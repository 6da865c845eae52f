/** Tab of the main menu, and path of its pages. */
export const MESSAGES_PAGE_NAME = 'messages';

/** Path of the list of conversations below the tab. */
export const CONVERSATIONS_PAGE_NAME = 'group-conversations';

/** The same on sites without conversations. */
export const DISCUSSIONS_PAGE_NAME = 'index';

export const CONTACTS_PAGE_NAME = 'contacts';

/** Contacts on sites without conversations. */
export const OLD_CONTACTS_PAGE_NAME = 'contacts-35';

export const SEARCH_PAGE_NAME = 'search';

/** By this name sites switch messaging off. */
export const MESSAGES_FEATURE = 'CoreMainMenuDelegate_AddonMessages';
