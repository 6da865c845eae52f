/** Path of the learning plans in the main menu. A plan is below it, under its id. */
export const LEARNING_PLANS_PAGE_NAME = 'competency';

/** Of another person. The router would take lists under the same path for one page. */
export const LEARNING_PLANS_OF_PAGE_NAME = 'competency-of';

/** Path of the tab of a course. */
export const COURSE_TAB_PAGE_NAME = 'competencies';

/** Path below a course of one competency, and of somebody else's. */
export const COURSE_DETAILS_PAGE_NAME = 'competency';

/** Below a plan or a course: its competencies, each under its id. */
export const COMPETENCIES_PAGE_NAME = 'competencies';

/** Behind the id of a competency: what it is about, without a plan or a course. */
export const ADDON_COMPETENCY_SUMMARY_PAGE = 'summary';
