/*
 * Adds an entry for grades in two places, the user menu and the profile of somebody in a course.
 * One check judges the place and another the person, and both need the context to tell the two
 * places apart. The action makes the same split: it opens either the page for all courses or one
 * person's grades in one course.
 */
import { Injectable } from '@angular/core';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
    type ProfileUser,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { isAllowedBySite } from '@core/utils/site-refusals';
import { GRADES_PAGE_NAME } from '../../constants';

/** Leads from the user menu to the grades of all courses, and from somebody's profile to theirs in the course. */
@Injectable({ providedIn: 'root' })
export class CoreGradesUserHandlerService implements ProfileHandler {
    readonly name = 'CoreGrades';
    readonly priority = 500;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForContext(
        context: CoreUserDelegateContext,
        courseId: number,
        navOptions: CourseOptionFlags,
    ): Promise<boolean> {
        if (context === CoreUserDelegateContext.USER_MENU) {
            const { CoreGrades } = await import('../grades');

            return CoreGrades.isCourseGradesEnabled();
        }

        const { CoreGradesHelper } = await import('../grades-helper');

        // A context that is neither the menu nor a course gives false before the helper is asked.
        // A failing check hides the entry instead of rejecting.
        return (
            context === CoreUserDelegateContext.COURSE &&
            CoreGradesHelper.showGradebook(courseId, undefined, navOptions).catch(() => false)
        );
    }

    async isEnabledForUser({ id }: ProfileUser, context: CoreUserDelegateContext, courseId: number): Promise<boolean> {
        // Users who look at themselves need no permission to view others, so nothing is asked of
        // the site.
        if (context === CoreUserDelegateContext.USER_MENU || id === CoreSites.getCurrentSiteUserId()) {
            return true;
        }

        // There are two ways to a yes. The person's table is requested only when the permission to
        // view all grades is denied or its check fails, since || stops at the first true.
        const { CoreGrades } = await import('../grades');

        // An old site only tells by answering.
        return (
            (await CoreGrades.canViewAllGrades(courseId).catch(() => false)) ||
            isAllowedBySite(CoreGrades.getCourseGradesTable(courseId, id))
        );
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-chart-column',
            title: 'core.grades.grades',
            class: 'core-grades-user-handler',
            action: async (event, user, context, courseId) => {
                // The navigation below takes the place of what the click does by default, and
                // elements around the entry don't get the event.
                event.preventDefault();
                event.stopPropagation();

                // Without a course id there is no course to open, so even a profile leads to the
                // page for all courses.
                if (context === CoreUserDelegateContext.USER_MENU || !courseId) {
                    await CoreNavigator.navigateToSitePath(GRADES_PAGE_NAME);

                    return;
                }

                const { CoreGradesHelper } = await import('../grades-helper');

                await CoreGradesHelper.goToGrades(courseId, user.id);
            },
        };
    }
}

export const CoreGradesUserHandler = makeSingleton(CoreGradesUserHandlerService);
