/**
 * First part of the address, shared by route and menu entry.
 */
export const PRIVATE_FILES_PAGE_NAME = 'private';
