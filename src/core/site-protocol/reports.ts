/** The site page of a custom report. Its parameter "id" names it. */
export const REPORT_PAGE = '/reportbuilder/view.php';

/** Names in a report's settings, which travel as JSON. */
export const REPORT_CARD_SETTINGS = {
    SHOW_FIRST_TITLE: 'cardview_showfirsttitle',
    VISIBLE_COLUMNS: 'cardview_visiblecolumns',
} as const;
