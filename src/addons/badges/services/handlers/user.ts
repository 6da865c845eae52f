/*
 * Adds an entry to the user menu and to profiles that opens the badges of the user shown. The
 * entry depends on badges being enabled, and in a course also on that course's navigation options.
 * Its action turns user and context into the path of the badges page.
 */
import { Injectable } from '@angular/core';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { areBadgesEnabled } from '../../enabled';
import { BADGES_OF_PAGE_NAME } from '../../constants';

/** Leads from the user menu and from profiles to somebody's badges. */
@Injectable({ providedIn: 'root' })
export class AddonBadgesUserHandlerService implements ProfileHandler {
    readonly name = 'AddonBadges';
    readonly priority = 300;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    isEnabled(): boolean {
        return areBadgesEnabled();
    }

    async isEnabledForContext(
        context: CoreUserDelegateContext,
        _contextId: number,
        navOptions?: CourseOptionFlags,
    ): Promise<boolean> {
        // Options that are missing, or that don't mention badges, leave the entry visible. It
        // takes an explicit false, and that counts in a course alone.
        return context !== CoreUserDelegateContext.COURSE || navOptions?.['badges'] !== false;
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-trophy',
            title: 'addon.badges.badges',
            class: 'addon-badges-user-handler',
            action: async (event, user, context, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                // Course 0 stands for no particular course: user 7 seen in course 12 gives 7/12,
                // and seen elsewhere 7/0.
                const badgesCourseId = context === CoreUserDelegateContext.COURSE ? courseId : 0;
                await CoreNavigator.navigateToSitePath(`${BADGES_OF_PAGE_NAME}/${user.id}/${badgesCourseId}`);
            },
        };
    }
}

export const AddonBadgesUserHandler = makeSingleton(AddonBadgesUserHandlerService);
