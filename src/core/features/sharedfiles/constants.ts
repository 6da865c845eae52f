/**
 * The page name of the shared files, kept in one place.
 */
export const SHAREDFILES_PAGE_NAME = 'sharedfiles';
