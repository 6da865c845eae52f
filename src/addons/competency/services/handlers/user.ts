/*
 * Decides in three checks, on the site, the context and the person shown, whether a profile gets
 * this entry, then describes it and navigates on a click. The course context switches the
 * condition, icon, title and destination together; in other contexts the entry stands for learning
 * plans.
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
import { COURSE_DETAILS_PAGE_NAME } from '../../constants';
import { getPlansPath } from './site-pages';

/** Leads from the user menu and from profiles to learning plans, and in a course to somebody's competencies there. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyUserHandlerService implements ProfileHandler {
    readonly name = 'AddonCompetency';
    readonly priority = 400;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    async isEnabled(): Promise<boolean> {
        // Without a current site the result is undefined, which `!!` turns into false.
        return !!CoreSites.getCurrentSite()?.canUseAdvancedFeature('enablecompetencies');
    }

    async isEnabledForContext(
        context: CoreUserDelegateContext,
        _courseId: number,
        navOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        // A course hides the entry when its options say `false` explicitly; missing options or a
        // missing flag leave it enabled.
        return context !== CoreUserDelegateContext.COURSE || navOptions?.['competencies'] !== false;
    }

    async isEnabledForUser({ id }: ProfileUser, context: CoreUserDelegateContext, courseId: number): Promise<boolean> {
        const { AddonCompetency } = await import('../competency');

        if (context === CoreUserDelegateContext.COURSE) {
            return AddonCompetency.canViewUserCompetenciesInCourse(courseId, id);
        }

        // One promise serves both awaits below, so the plans are asked for once. A user without
        // plans gets no entry, and the length isn't read unless the first check passes.
        const plans = AddonCompetency.getLearningPlans(id);

        return (await isAllowedBySite(plans)) && (await plans).length > 0;
    }

    getDisplayData({ id }: ProfileUser, context: CoreUserDelegateContext): ProfileHandlerData {
        // Decides between the title for one's own plans and the one for somebody else's, and
        // whether the destination names the user.
        const isOwn = id === CoreSites.getCurrentSiteUserId();
        const inCourse = context === CoreUserDelegateContext.COURSE;

        return {
            icon: inCourse ? 'fas-award' : 'fas-route',
            title: inCourse
                ? 'addon.competency.competencies'
                : isOwn
                  ? 'addon.competency.myplans'
                  : 'addon.competency.learningplans',
            class: 'addon-competency-handler',
            action: async (event, user, _, courseId) => {
                // Keeps the click from also triggering the element's default action and handlers
                // further up.
                event.preventDefault();
                event.stopPropagation();
                await (inCourse
                    ? CoreNavigator.navigateToSitePath(`course/${courseId}/${COURSE_DETAILS_PAGE_NAME}`, {
                          params: isOwn ? undefined : { userId: user.id },
                      })
                    : CoreNavigator.navigateToSitePath(getPlansPath(isOwn ? undefined : user.id)));
            },
        };
    }
}

export const AddonCompetencyUserHandler = makeSingleton(AddonCompetencyUserHandlerService);
