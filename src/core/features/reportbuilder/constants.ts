/** Path of the list of reports in the main menu. A report is below it, under its id. */
export const REPORTS_PAGE_NAME = 'reportbuilder';
