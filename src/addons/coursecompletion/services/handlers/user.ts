/*
 * Offers an entry on a user's profile that opens the completion page for that user in the course
 * being viewed. The context check comes first and asks about the course as a whole, while the user
 * check asks about the one profile. The display data carry an action that passes both ids on to
 * the page.
 */
import { Injectable } from '@angular/core';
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
import { COMPLETION_PAGE_NAME } from '../../constants';

/** Leads from somebody's profile in a course to how far they are with it. */
@Injectable({ providedIn: 'root' })
export class AddonCourseCompletionUserHandlerService implements ProfileHandler {
    readonly name = 'AddonCourseCompletion';
    readonly priority = 350;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;

    /** Where the site can't be asked, the answer is no. It must not stay. */
    readonly cacheEnabled = false;

    isEnabled(): boolean {
        return CoreSites.isLoggedIn();
    }

    async isEnabledForContext(context: CoreUserDelegateContext, courseId: number): Promise<boolean> {
        // Outside a course there is no completion to show, so the service is not even loaded.
        if (context !== CoreUserDelegateContext.COURSE) {
            return false;
        }

        const { AddonCourseCompletion } = await import('../coursecompletion');

        // A rejected check counts as a no here instead of reaching the caller.
        return AddonCourseCompletion.isPluginViewEnabledForCourse(courseId).catch(() => false);
    }

    async isEnabledForUser({ id }: ProfileUser, _: CoreUserDelegateContext, courseId: number): Promise<boolean> {
        const { AddonCourseCompletion } = await import('../coursecompletion');

        return AddonCourseCompletion.isPluginViewEnabledForUser(courseId, id);
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-list-check',
            title: 'addon.coursecompletion.coursecompletion',
            class: 'addon-coursecompletion-user-handler',
            action: async (event, user, _, courseId) => {
                // Both calls come before the await, because an event's default action and its
                // bubbling can only be stopped while the event is still being dispatched.
                event.preventDefault();
                event.stopPropagation();
                await CoreNavigator.navigateToSitePath(COMPLETION_PAGE_NAME, {
                    params: { courseId, userId: user.id },
                });
            },
        };
    }
}

export const AddonCourseCompletionUserHandler = makeSingleton(AddonCourseCompletionUserHandlerService);
