/*
 * Registers, when imported, what completes two of the courses.
 */
import { getModuleId } from '../kit/activities';
import { defineCourseCriteria } from '../kit/course-completion';
import { COURSES } from './courses';

defineCourseCriteria(COURSES.wetlands, {
    criteria: [
        { cmid: getModuleId('page', 1) },
        { cmid: getModuleId('page', 2) },
        { cmid: getModuleId('page', 3) },
        { cmid: getModuleId('choice', 1) },
        { grade: 50 },
        'self',
    ],
});

// Either one is enough: a grade of 90 or the 'self' criterion.
defineCourseCriteria(COURSES.piano, { isAnyEnough: true, criteria: [{ grade: 90 }, 'self'] });
