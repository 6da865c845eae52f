/** Kinds of grades. */
export const GRADE_TYPES = { NONE: 0, VALUE: 1, SCALE: 2, TEXT: 3 } as const;

/** Columns of a grade report, by the site's names, in the order in which they are shown. */
export const GRADE_COLUMNS = [
    'itemname',
    'weight',
    'grade',
    'range',
    'percentage',
    'lettergrade',
    'rank',
    'average',
    'feedback',
    'contributiontocoursetotal',
] as const;

export type SiteGradesColumn = (typeof GRADE_COLUMNS)[number];

/** The site page with everybody's own grades in all courses. */
export const GRADES_OVERVIEW_PATH = '/grade/report/overview/';

/** The site page with somebody's grades in one course. */
export const GRADES_USER_REPORT_PATH = '/grade/report/user/';

/** The element of an item's cell that holds the name alone, beside icons and kinds. */
export const GRADE_ITEM_NAME_CLASS = 'gradeitemheader';
