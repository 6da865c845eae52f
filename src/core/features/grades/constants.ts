/** Path in the main menu of the list of courses with their grades. A course's grades are below it, under the course's id. */
export const GRADES_PAGE_NAME = 'grades';

/** Path of the user's own grades below a course. */
export const COURSE_PAGE_NAME = 'grades';

/** Path of the list of participants with their grades, below a course. */
export const PARTICIPANTS_PAGE_NAME = 'participants-grades';

/** By this name the grades' tab of a course is selected, and switched off by a site. */
export const COURSE_OPTION_NAME = 'CoreGrades';
export const PARTICIPANTS_OPTION_NAME = 'CoreGradesCourseParticipants';

/** Under which the files in feedback are kept, by course. */
export const GRADES_COMPONENT = 'CoreGrades';
