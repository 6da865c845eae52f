/*
 * Adds a link to a user's blog entries wherever the app lists what can be done with a user. One
 * check answers for the blog as a whole, a second for the place where the link would appear. The
 * display data carries the action, which opens the entries page for the user it is handed.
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
import { isBlogEnabled } from '../../enabled';

/** Leads from the user menu and from profiles to what somebody has written. */
@Injectable({ providedIn: 'root' })
export class AddonBlogUserHandlerService implements ProfileHandler {
    readonly name = 'AddonBlog';
    readonly priority = 300;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    isEnabled(): boolean {
        return isBlogEnabled();
    }

    async isEnabledForContext(
        context: CoreUserDelegateContext,
        _courseId: number,
        navOptions: CourseOptionFlags,
    ): Promise<boolean> {
        // Only an explicit false hides the link, and only in a course. When 'blogs' is missing
        // from the options, undefined !== false holds and the link stays.
        return context !== CoreUserDelegateContext.COURSE || navOptions['blogs'] !== false;
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'far-newspaper',
            title: 'addon.blog.blogentries',
            class: 'addon-blog-handler',
            action: async (event, { id }) => {
                event.preventDefault();
                event.stopPropagation();
                await CoreNavigator.navigateToSitePath('blog/entries', { params: { userId: id } });
            },
        };
    }
}

export const AddonBlogUserHandler = makeSingleton(AddonBlogUserHandlerService);
