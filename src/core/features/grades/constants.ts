/** Path in the main menu of the list of courses with their grades. A course's grades are below it, under the course's id. */
export const GRADES_PAGE_NAME = 'grades';

/** By this name the grades' tab of a course is selected, and switched off by a site. */
export const COURSE_OPTION_NAME = 'CoreGrades';
