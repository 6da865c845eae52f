/** Names glossaries among stored files, work that waits and reminders. */
export const GLOSSARY_COMPONENT = 'zqaModGlossary';

/** The path of an entry that the device has and the site hasn't begins with this, and ends with the time of its creation. */
export const OFFLINE_ENTRY_PREFIX = 'new-';

/** Where a course that is nothing but a glossary has the pages of its entries, below its contents. */
export const PATH_IN_COURSE = 'mod_glossary/:cmId/';
