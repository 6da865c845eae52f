/** Path of the report in the main menu. Blocks of courses lead there too. */
export const COMPLETION_PAGE_NAME = 'coursecompletion';
