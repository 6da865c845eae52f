/*
 * Translates addresses of the site's competency pages into paths of the app. The name of the PHP
 * page picks the case, and the ids come from parameters that the caller has already extracted.
 * `getPlansPath` is shared with code that links to plans directly.
 */
import type { Params } from '@angular/router';
import {
    ADDON_COMPETENCY_SUMMARY_PAGE,
    COMPETENCIES_PAGE_NAME,
    COURSE_DETAILS_PAGE_NAME,
    COURSE_TAB_PAGE_NAME,
    LEARNING_PLANS_OF_PAGE_NAME,
    LEARNING_PLANS_PAGE_NAME,
} from '../../constants';

/** @param userId Nothing for the user's own. */
export const getPlansPath = (userId?: number): string =>
    userId ? `${LEARNING_PLANS_OF_PAGE_NAME}/${userId}` : LEARNING_PLANS_PAGE_NAME;

/** Where the app shows what a page of the site does. Nothing when its address lacks an id. */
export function getPathOfPage(
    url: string,
    { id, planid, courseid, competencyid, userid }: Record<string, string>,
): { path: string; params?: Params } | undefined {
    // Zero, a missing value and text that isn't a number become undefined, so `plans.php` without
    // a user leads to the reader's own plans.
    const userId = Number(userid) || undefined;
    const params = userId ? { userId } : undefined;

    // The name is captured right up to `.php`, so `user_competency_in_plan.php` isn't taken for
    // `user_competency`.
    switch (/\/(\w+)\.php/.exec(url)?.[1]) {
        case 'plans':
            return { path: getPlansPath(userId) };
        case 'plan':
            return Number(id) ? { path: `${LEARNING_PLANS_PAGE_NAME}/${Number(id)}` } : undefined;
        case 'user_competency':
            return Number(id)
                ? { path: `${LEARNING_PLANS_PAGE_NAME}/${Number(id)}/${ADDON_COMPETENCY_SUMMARY_PAGE}` }
                : undefined;
        case 'user_competency_in_plan':
            return Number(planid) && Number(competencyid)
                ? {
                      path: `${LEARNING_PLANS_PAGE_NAME}/${Number(planid)}/${COMPETENCIES_PAGE_NAME}/${Number(competencyid)}`,
                  }
                : undefined;
        case 'user_competency_in_course':
            // `userid=8` travels on as `{ userId: 8 }` here, while `user_competency_in_plan` drops
            // it.
            return Number(courseid) && Number(competencyid)
                ? {
                      path: `course/${Number(courseid)}/${COURSE_DETAILS_PAGE_NAME}/${COMPETENCIES_PAGE_NAME}/${Number(competencyid)}`,
                      params,
                  }
                : undefined;
        case 'coursecompetencies':
            return Number(courseid) ? { path: `course/${Number(courseid)}/${COURSE_TAB_PAGE_NAME}` } : undefined;
        default:
            return undefined;
    }
}
