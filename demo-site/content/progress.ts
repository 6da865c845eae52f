import { getModuleId, getModules } from '../kit/activities';
import { daysAgo } from '../kit/clock';
import type { Site } from '../site';
import { COURSES, courses } from './courses';
import { STUDENT_ID } from './people';

/** What the student has done before anybody starts to play: a little here, everything in the course that is over. */
export function getFormerProgress(site: Site): { cmid: number; user: number; timecompleted: number }[] {
    const started = [getModuleId('page', 1), getModuleId('page', 2), getModuleId('url', 1), getModuleId('page', 11)];
    const finished = site.rows(courses).find(COURSES.statistics) ? getModules(site, COURSES.statistics) : [];

    return [...started, ...finished.map(({ id }) => id)].map(cmid => ({
        cmid,
        user: STUDENT_ID,
        timecompleted: daysAgo(10),
    }));
}
