/** Path of a course's first tab, below the course's own. */
export const CONTENTS_PAGE_NAME = 'contents';
