/** Path of a course's first tab, below the course's own. */
export const CONTENTS_PAGE_NAME = 'contents';

/** Tells the page with a course's tabs from the pages beside it. */
export const INDEX_ROUTE_DATA = { isCourseIndex: true };
